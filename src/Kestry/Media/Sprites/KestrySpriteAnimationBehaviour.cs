namespace Kestry.Sprites;

/// <summary>Decides which frame comes next. Its time counts frames.</summary>
public abstract class KestrySpriteAnimationBehaviour(string name)
{
    private float _clipTime;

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
            if (CurrentClip is not null) SetFrame((int)Math.Clamp(value, 0, FrameCount - 1));
            _clipTime = value;
        }
    }

    public virtual void Play(int frame, bool playInReverse)
    {
        CurrentClip = AnimatedSprite!.CurrentClip;
        IsReversed = playInReverse;
        _clipTime = Math.Max(0, frame);
        PreviousFrame = frame < 0 ? -1 : frame - 1;
        if (frame >= 0) SetFrame(frame);
        IsPaused = false;
    }

    public virtual void Update()
    {
        if (IsPaused || CurrentClip is null) return;
        _clipTime += Clock.Delta * CurrentClip.FPS;
        int next = GetNextFrame(out bool isComplete);
        SetFrame(next);
        if (!isComplete) return;
        Stop();
        AnimatedSprite!.OnAnimationCompleted();
    }

    public void Stop()
    {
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
        int steps = nextFrame - from + (nextFrame < from ? count : 0);
        for (int i = 1; i <= steps; i++)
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
        base.Play(frame, playInReverse);
        _isGoingForward = !playInReverse;
        _hasChangedDirection = false;
    }

    protected override int GetNextFrame(out bool animCompleted)
    {
        animCompleted = false;
        if (ClipTime >= FrameCount)
        {
            _isGoingForward = !_isGoingForward;
            if (!looping && _hasChangedDirection) animCompleted = true;
            else ClipTime = ClipTime - FrameCount + 1;
            _hasChangedDirection = true;
        }
        int frame = (int)ClipTime % FrameCount;
        return _isGoingForward ? frame : FrameCount - 1 - frame;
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
