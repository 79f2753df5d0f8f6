namespace Kestry.Sprites;

/// <summary>Decides which frame comes next. Its time counts frames.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public abstract class KestrySpriteAnimationBehaviour(string name)
{
    private float _clipTime;
    private int _turn;                                      // another one as soon as a listener stops the clip or plays one

    public KestryAnimatedSprite? AnimatedSprite { get; set; }
    public KestrySpriteAnimationClip? CurrentClip { get; protected set; }
    /// <summary>-1 before the first.</summary>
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
            int turn = _turn;
            if (CurrentClip is not null) SetFrame((int)Math.Clamp(value, 0, FrameCount - 1));
            if (turn == _turn) _clipTime = value;
        }
    }

    public virtual void Play(int frame, bool playInReverse)
    {
        _turn++;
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
        int turn = _turn;
        _clipTime += Clock.Delta * CurrentClip.FPS;
        int next = GetNextFrame(out bool isComplete);
        if (turn == _turn) SetFrame(next);
        if (!isComplete || turn != _turn) return;
        Stop();
        AnimatedSprite!.OnAnimationCompleted();
    }

    public void Stop()
    {
        _turn++;
        CurrentClip = null;
        IsPaused = true;
        PreviousFrame = -1;
    }

    protected abstract int GetNextFrame(out bool animCompleted);

    /// <summary>Events are looked for forwards, whatever the direction of play.</summary>
    protected virtual void SetFrame(int nextFrame)
    {
        if (nextFrame == PreviousFrame || CurrentClip is not { } clip || clip.ClipFrames.Count == 0) return;
        int count = clip.ClipFrames.Count, from = PreviousFrame;
        var frame = clip.ClipFrames[nextFrame];
        AnimatedSprite!.SwitchCollection(frame.SpriteAtlas);
        AnimatedSprite.SpriteId = frame.SpriteId;
        PreviousFrame = nextFrame;
        int steps = nextFrame - from + (nextFrame < from ? count : 0), turn = _turn;
        for (int i = 1; i <= steps && turn == _turn; i++)
            if ((from + i) % count is >= 0 and var passed && clip.ClipFrames[passed].TriggerEvent) AnimatedSprite.TriggerFrameEvent(passed);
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

public sealed class KestrySpriteAnimationBehaviourPingPong(bool looping) : KestrySpriteAnimationBehaviour(looping ? "PingPong" : "PingPongOnce")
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
