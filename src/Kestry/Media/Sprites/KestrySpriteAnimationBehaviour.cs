namespace Kestry.Sprites;

/// <summary>Decides which frame of a sprite animation is shown next. Times are measured in frames.</summary>
/// <remarks>Not used by this app.</remarks>
public abstract class KestrySpriteAnimationBehaviour(string name)
{
    private float _clipTime;
    // Changes each time that a clip is started or stopped. Shows whether an event handler has changed the clip.
    private int _playbackId;

    public KestryAnimatedSprite? AnimatedSprite { get; set; }
    public KestrySpriteAnimationClip? CurrentClip { get; protected set; }
    /// <summary>-1 before the first frame.</summary>
    public int PreviousFrame { get; protected set; } = -1;
    public bool IsPaused { get; set; } = true;
    public bool IsReversed { get; protected set; }
    public string BehaviourName { get; } = name;

    protected int FrameCount => CurrentClip!.ClipFrames.Count;

    public float ClipTime
    {
        get => _clipTime;
        set
        {
            int playbackId = _playbackId;
            if (CurrentClip is not null) SetFrame((int)Math.Clamp(value, 0, FrameCount - 1));
            if (playbackId == _playbackId) _clipTime = value;
        }
    }

    public virtual void Play(int frame, bool playInReverse)
    {
        _playbackId++;
        CurrentClip = AnimatedSprite!.CurrentClip;
        IsReversed = playInReverse;
        _clipTime = Math.Max(0, frame);
        PreviousFrame = frame < 0 ? -1 : frame - 1;
        IsPaused = false;
        if (frame >= 0) SetFrame(frame);
    }

    public virtual void Update()
    {
        if (IsPaused || CurrentClip is null) return;
        int playbackId = _playbackId;
        _clipTime += Clock.Delta * CurrentClip.FPS;
        int next = GetNextFrame(out bool isComplete);
        if (playbackId == _playbackId) SetFrame(next);
        if (!isComplete || playbackId != _playbackId) return;
        Stop();
        AnimatedSprite!.OnAnimationCompleted();
    }

    public void Stop()
    {
        _playbackId++;
        CurrentClip = null;
        IsPaused = true;
        PreviousFrame = -1;
    }

    protected abstract int GetNextFrame(out bool animCompleted);

    /// <summary>Shows a frame and raises its event.</summary>
    /// <remarks>Also raises the events of the frames that were skipped since the previous frame.</remarks>
    protected virtual void SetFrame(int nextFrame)
    {
        if (nextFrame == PreviousFrame || CurrentClip is not { } clip || clip.ClipFrames.Count == 0) return;
        int count = clip.ClipFrames.Count, from = PreviousFrame;
        var frame = clip.ClipFrames[nextFrame];
        AnimatedSprite!.SwitchCollection(frame.SpriteAtlas);
        AnimatedSprite.SpriteId = frame.SpriteId;
        PreviousFrame = nextFrame;
        // Count forwards, even if the clip is played in reverse. So a step back from frame 5 to frame 4 raises the
        // events of all frames except frame 5.
        int steps = nextFrame - from + (nextFrame < from ? count : 0), playbackId = _playbackId;
        for (int i = 1; i <= steps && playbackId == _playbackId; i++)
            if ((from + i) % count is >= 0 and var index && clip.ClipFrames[index].TriggerEvent)
                AnimatedSprite.TriggerFrameEvent(index);
    }
}

public sealed class KestrySpriteAnimationBehaviourPlayLoop() : KestrySpriteAnimationBehaviour("Loop")
{
    protected override int GetNextFrame(out bool animCompleted)
    {
        animCompleted = false;
        int frame = (int)ClipTime % FrameCount;
        return IsReversed ? FrameCount - 1 - frame : frame;
    }
}

public sealed class KestrySpriteAnimationBehaviourPlayOnce() : KestrySpriteAnimationBehaviour("Once")
{
    protected override int GetNextFrame(out bool animCompleted)
    {
        int frame = (int)ClipTime, last = FrameCount - 1;
        animCompleted = IsReversed ? last - frame <= 0 : frame > last;
        return IsReversed ? Math.Max(0, last - frame) : Math.Min(frame, last);
    }
}

public sealed class KestrySpriteAnimationBehaviourPingPong(bool looping)
    : KestrySpriteAnimationBehaviour(looping ? "PingPong" : "PingPongOnce")
{
    private bool _isGoingForward = true, _hasChangedDirection;

    public override void Play(int frame, bool playInReverse)
    {
        (_isGoingForward, _hasChangedDirection) = (!playInReverse, false);
        base.Play(frame, playInReverse);
    }

    protected override int GetNextFrame(out bool animCompleted)
    {
        animCompleted = false;
        int count = FrameCount;
        if (ClipTime >= count)
        {
            animCompleted = !looping && _hasChangedDirection;
            (_isGoingForward, _hasChangedDirection) = (!_isGoingForward, true);
            if (!animCompleted) ClipTime = ClipTime - count + 1;
        }
        int frame = (int)ClipTime % count;
        return _isGoingForward ? frame : count - 1 - frame;
    }
}

public sealed class KestrySpriteAnimationBehaviourSingleFrame() : KestrySpriteAnimationBehaviour("Single")
{
    protected override int GetNextFrame(out bool animCompleted)
    {
        animCompleted = true;
        return 0;
    }
}
