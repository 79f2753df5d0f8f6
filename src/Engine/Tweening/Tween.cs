namespace Engine;

public enum LoopKind
{
    /// <summary>Jumps back to the start.</summary>
    Restart,
    /// <summary>Runs back and forth.</summary>
    Yoyo
}

/// <summary>
/// Leads something from how it is to how it should be. It begins by itself with the next frame, unless it is put into a <see cref="Sequence"/>, and
/// is forgotten when it is done, unless it is kept. Where it starts is read when it begins, not when it is made.
/// </summary>
/// <example><code>lamp.Transform.MoveTo(ceiling, 0.5f).Ease(Ease.OutBack).OnComplete(Shine);</code></example>
public abstract class Tween : IWait
{
    private Ease ease = Engine.Ease.OutQuad;
    private Action? started, updated, completed;
    private float delay;
    private int loops = 1;
    private int? lastLoop;                                  // an endless one that was told to complete ends with this loop
    private LoopKind loopKind;
    private bool isKept, hasStart, hasBegun, isAtEnd, isUnscaled;
    private readonly bool madeOnReal = Clock.IsReal;

    private protected Tween(object? target, float seconds)
    {
        Length = Math.Max(0, seconds);
        Aim(target);
        Tweens.Add(this);
    }

    // ---- Settings ----

    public Tween Ease(Ease shape)
    {
        ease = shape;
        return this;
    }

    public Tween Delay(float seconds)
    {
        delay = Math.Max(0, seconds);
        return this;
    }

    /// <param name="count">-1 for no end.</param>
    public Tween Loops(int count, LoopKind kind = LoopKind.Restart)
    {
        (loops, loopKind) = (count == 0 ? 1 : count, kind);
        return this;
    }

    /// <summary>The seconds that it was given are units a second in truth.</summary>
    public Tween SpeedBased()
    {
        IsSpeedBased = true;
        return this;
    }

    /// <summary>The end counts from where it starts.</summary>
    public Tween Relative()
    {
        IsRelative = true;
        return this;
    }

    /// <summary>Goes on while the world's time stands still, whatever it moves.</summary>
    public Tween Unscaled()
    {
        isUnscaled = true;
        return this;
    }

    /// <summary>Writes after all updates, over what they have written.</summary>
    public Tween Late()
    {
        IsLate = true;
        return this;
    }

    /// <summary>By which it can be found; texts count by their letters.</summary>
    public Tween Id(object id)
    {
        GivenId = id;
        return this;
    }

    /// <summary>By which it can be found, too, and with which it ends. Without this it is what the tween writes.</summary>
    public Tween Target(object target)
    {
        Aim(target);
        return this;
    }

    /// <summary>Can be played again after its end, until it is killed.</summary>
    public Tween KeepWhenDone(bool on = true)
    {
        isKept = on;
        return this;
    }

    public Tween OnStart(Action call)
    {
        started += call;
        return this;
    }

    public Tween OnUpdate(Action call)
    {
        updated += call;
        return this;
    }

    public Tween OnComplete(Action call)
    {
        completed += call;
        return this;
    }

    // ---- Steering ----

    public void Play() => IsPlaying = IsAlive && !IsComplete;
    public void Resume() => Play();
    public void Pause() => IsPlaying = false;

    /// <summary>From the values that it started with at first.</summary>
    public void Restart()
    {
        Rewind();
        Play();
    }

    /// <summary>Back to the start, where it waits.</summary>
    public void Rewind()
    {
        if (!IsAlive) return;
        BeginAgain();
        Time = 0;
        lastLoop = null;
        IsPlaying = false;
    }

    /// <summary>As it was before its turn, for one more round.</summary>
    internal void BeginAgain()
    {
        if (!hasBegun || !IsAlive || HasLostTarget) return;
        ShowStart();
        hasBegun = isAtEnd = false;
    }

    /// <summary>It stays where it stands, what swings comes to rest, and nobody is told.</summary>
    /// <param name="complete">Goes to its end first, and tells.</param>
    public void Kill(bool complete = false)
    {
        if (complete) Complete();
        if (IsAlive && hasBegun && !isAtEnd) LetGo();
        IsAlive = IsPlaying = false;
    }

    /// <summary>Jumps to its end; an endless one to that of its present loop.</summary>
    public void Complete()
    {
        if (!IsAlive || IsComplete) return;
        if (IsEndless) lastLoop = Length > 0 ? (int)(Math.Max(0, Time - delay) / Length) : 0;
        Time = Whole;
        MoveTo(Time);
        if (IsComplete) End();
    }

    /// <summary>False once it is done or killed, unless it is kept.</summary>
    public bool IsAlive { get; private set; } = true;
    public bool IsPlaying { get; private set; } = true;
    public bool IsComplete => isAtEnd;

    /// <summary>Seconds played so far, with all loops.</summary>
    public float Elapsed => (float)Math.Clamp(Time - delay, 0, Whole - delay);

    /// <summary>Seconds, with all loops: without end for an endless one.</summary>
    public float Duration => (float)(Whole - delay);

    bool IWait.KeepsWaiting => IsAlive && !IsComplete;

    // ---- What kinds of tweens do ----

    /// <summary>Seconds of one loop.</summary>
    internal double Length { get; private protected set; }
    private protected bool IsSpeedBased { get; private set; }
    private protected bool IsRelative { get; private set; }

    /// <summary>Notes where it starts. Only the first time: played again, it starts from there.</summary>
    private protected virtual void ReadStart() { }
    /// <summary>How it is after a part of a loop; eases may lead beyond 0 and 1.</summary>
    private protected abstract void Show(float part);
    private protected virtual void ShowStart() => Show(0);
    /// <summary>It is killed on its way.</summary>
    private protected virtual void LetGo() { }
    /// <summary>How long it takes at its speed. In a sequence this is settled when it is put there.</summary>
    private protected virtual void Measure() { }

    /// <param name="seconds">Into the loop.</param>
    private protected virtual void Move(int loop, double seconds)
    {
        float part = Length == 0 ? 1 : (float)(seconds / Length);
        Show(Shaped(IsBackward(loop) ? 1 - part : part));
    }

    private protected bool IsBackward(int loop) => loopKind == LoopKind.Yoyo && (loop & 1) == 1;
    private protected bool IsYoyo => loopKind == LoopKind.Yoyo;
    private protected float Shaped(float part) => ease.At(part);

    // ---- What moves it ----

    internal object? GivenId { get; private set; }
    internal object? Aimed { get; private set; }
    /// <summary>It lives on the time of what it moves, or else of who has made it.</summary>
    internal bool IsReal => isUnscaled || (Clock.IsRealFor(Moved) ?? madeOnReal);
    internal virtual object? Moved => Aimed;
    internal bool IsLate { get; private set; }
    /// <summary>Part of a sequence, which moves it.</summary>
    internal bool IsPart { get; private set; }
    internal virtual bool HasLostTarget => aimedObject is { IsGone: true };
    internal double Time { get; private set; }
    private bool IsEndless => loops < 0 && lastLoop is null;
    /// <summary>With delay and loops.</summary>
    internal double Whole => delay + (Length == 0 ? 0 : IsEndless ? double.PositiveInfinity : Length * LoopCount);
    private int LoopCount => lastLoop + 1 ?? Math.Max(1, loops);
    private EngineObject? aimedObject;

    private void Aim(object? target) => (Aimed, aimedObject) = (target, target as EngineObject);

    /// <summary>From now on a sequence moves it.</summary>
    internal void BecomePart()
    {
        if (IsPart) throw new InvalidOperationException("a tween can be part of one sequence only");
        if (IsSpeedBased) Measure();
        IsPart = true;
    }

    internal void Advance(float delta)
    {
        if (HasLostTarget)
        {
            Kill();
            return;
        }
        if (!IsPlaying) return;
        Time += delta;
        Run(Time, isBackward: false);
        if (isAtEnd) End();
    }

    private void End()
    {
        IsPlaying = false;
        if (!isKept) IsAlive = false;
    }

    /// <summary>Shows it as it is that many seconds after its turn came, and calls whom that concerns.</summary>
    internal void MoveTo(double time, bool isBackward = false)
    {
        if (HasLostTarget) Kill();
        else if (IsAlive) Run(time, isBackward);
    }

    private void Run(double time, bool isBackward)
    {
        double run = time - delay;
        if (!hasBegun && run < 0) return;
        try
        {
            if (!hasBegun)
            {
                hasBegun = true;
                if (!hasStart) ReadStart();
                hasStart = true;
                Guard.Tell(started);
                if (!IsAlive || !hasBegun) return;
            }
            if (run < 0) run = 0;
            bool ends = run >= Length && run >= Whole - delay;
            int loop = ends ? LoopCount - 1 : run < Length ? 0 : (int)(run / Length);
            Move(loop, ends ? Length : run - (loop == 0 ? 0 : loop * Length));
            if (!IsAlive || !hasBegun) return;
            if (updated is { } step) step();                 // one that fails would fail in each frame: it ends its tween
            if (!IsAlive || !hasBegun) return;
            bool ended = ends && !isAtEnd;
            isAtEnd = ends;
            if (ended && !isBackward) Guard.Tell(completed);
        }
        catch (Exception e)
        {
            Log.Exception(e, Aimed);
            Kill();
        }
    }
}
