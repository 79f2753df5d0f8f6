namespace Engine;

public enum LoopKind
{
    /// <summary>Jumps back to the start.</summary>
    Restart,
    /// <summary>Plays every second loop backwards.</summary>
    Yoyo
}

/// <summary>
/// Animates a value over time. A tween starts by itself in the next update, unless it is added to a
/// <see cref="Sequence"/>.
/// </summary>
/// <remarks>
/// The start value is read when the tween starts, after its delay. A tween is discarded when it has ended, unless
/// <see cref="KeepWhenDone"/> is set.
/// </remarks>
/// <example><code>lamp.Transform.MoveTo(ceiling, 0.5f).Ease(Ease.OutBack).OnComplete(Shine);</code></example>
public abstract class Tween : IWait
{
    private Ease _ease = Engine.Ease.OutQuad;
    private Action? _started, _updated, _completed;
    private float _delay;
    private int _loops = 1;
    // The last loop of an endless tween, set when Complete is called.
    private int? _finalLoop;
    private LoopKind _loopKind;
    private bool _isKept, _hasStartValue, _isAtEnd, _isUnscaled;
    private readonly bool _isCreatorUnscaled = Clock.UsesUnscaledTime;
    private EngineObject? _destroyableTarget;

    private protected Tween(object? target, float seconds)
    {
        LoopDuration = Math.Max(0, seconds);
        SetTarget(target);
        Tweens.Add(this);
    }

    // ---- Settings ----

    public Tween Ease(Ease curve)
    {
        _ease = curve;
        return this;
    }

    public Tween Delay(float seconds)
    {
        _delay = Math.Max(0, seconds);
        return this;
    }

    /// <param name="count">-1 repeats the tween endlessly.</param>
    public Tween Loops(int count, LoopKind kind = LoopKind.Restart)
    {
        (_loops, _loopKind) = (count == 0 ? 1 : count, kind);
        return this;
    }

    /// <summary>Treats the duration as a speed, in units per second.</summary>
    /// <remarks>Has no effect on rotations, jumps, <c>MoveBy</c>, punches, shakes and sequences.</remarks>
    public Tween SpeedBased()
    {
        IsSpeedBased = true;
        return this;
    }

    /// <summary>Treats the end value as an offset from the start value.</summary>
    public Tween Relative()
    {
        IsRelative = true;
        return this;
    }

    /// <summary>
    /// Uses unscaled time whatever the target is, so the tween keeps running while the game is paused.
    /// </summary>
    public Tween Unscaled()
    {
        _isUnscaled = true;
        return this;
    }

    /// <summary>
    /// Updates the tween after all <c>LateUpdate</c> callbacks, so that it overrides what they have written.
    /// </summary>
    public Tween Late()
    {
        IsLate = true;
        return this;
    }

    /// <summary>Sets an ID by which <see cref="Tweens"/> finds the tween.</summary>
    /// <remarks>Strings and value types are compared by value, other objects by reference.</remarks>
    public Tween Id(object id)
    {
        GivenId = id;
        return this;
    }

    /// <summary>
    /// Sets the object that the tween belongs to. By default, this is the object that the tween changes.
    /// </summary>
    /// <remarks>
    /// The tween uses the clock of its target, and ends when the target is destroyed. <see cref="Tweens"/> finds tweens
    /// by their target.
    /// </remarks>
    public Tween Target(object target)
    {
        SetTarget(target);
        return this;
    }

    /// <summary>
    /// Keeps the tween after its end until it is killed, so that <see cref="Restart"/> can play it again.
    /// </summary>
    public Tween KeepWhenDone(bool on = true)
    {
        _isKept = on;
        return this;
    }

    public Tween OnStart(Action callback)
    {
        _started += callback;
        return this;
    }

    public Tween OnUpdate(Action callback)
    {
        _updated += callback;
        return this;
    }

    public Tween OnComplete(Action callback)
    {
        _completed += callback;
        return this;
    }

    // ---- Playback control ----

    public void Play() => IsPlaying = IsAlive && !IsComplete;
    public void Resume() => Play();
    public void Pause() => IsPlaying = false;

    /// <summary>Plays again from the beginning, with the start value that was read the first time.</summary>
    public void Restart()
    {
        Rewind();
        Play();
    }

    /// <summary>Undoes what the tween has changed, and pauses the tween at its start.</summary>
    public void Rewind()
    {
        if (!IsAlive) return;
        ResetToStart();
        Time = 0;
        _finalLoop = null;
        IsPlaying = false;
    }

    /// <summary>Undoes what the tween has changed, so that it can be played again from the start.</summary>
    internal void ResetToStart()
    {
        if (!HasStarted || !IsAlive || HasLostTarget) return;
        ApplyStart();
        HasStarted = _isAtEnd = false;
    }

    /// <summary>
    /// Stops the tween. By default, the animated value stays as it is, and <c>OnComplete</c> is not called. Visual
    /// offsets, such as those of punches and shakes, are reset.
    /// </summary>
    /// <param name="complete">If true, jumps to the end first, and calls <c>OnComplete</c>.</param>
    public void Kill(bool complete = false)
    {
        if (complete) Complete();
        if (IsAlive && !_isAtEnd) OnKilled();
        IsAlive = IsPlaying = false;
    }

    /// <summary>Jumps to the end, or to the end of the current loop if the tween is endless.</summary>
    public void Complete()
    {
        if (!IsAlive || IsComplete) return;
        if (IsEndless) _finalLoop = LoopDuration > 0 ? (int)(Math.Max(0, Time - _delay) / LoopDuration) : 0;
        Time = TotalDuration;
        Seek(Time);
        if (IsComplete) End();
    }

    /// <summary>False after the tween was killed, or has ended without <see cref="KeepWhenDone"/>.</summary>
    public bool IsAlive { get; private set; } = true;
    public bool IsPlaying { get; private set; } = true;
    public bool IsComplete => _isAtEnd;

    /// <summary>Seconds played so far in all loops, without the delay. Stays 0 for a tween in a sequence.</summary>
    public float Elapsed => (float)Math.Clamp(Time - _delay, 0, TotalDuration - _delay);

    /// <summary>The total length of all loops in seconds, without the delay. Infinite for an endless tween.</summary>
    public float Duration => (float)(TotalDuration - _delay);

    bool IWait.KeepsWaiting => IsAlive && !IsComplete;

    // ---- Implemented by the kinds of tweens ----

    /// <summary>Seconds of one loop.</summary>
    internal double LoopDuration { get; private protected set; }
    private protected bool IsSpeedBased { get; private set; }
    private protected bool IsRelative { get; private set; }
    /// <summary>False during the delay, and after the tween was rewound.</summary>
    private protected bool HasStarted { get; private set; }

    /// <summary>Reads the start value.</summary>
    /// <remarks>Called only once: a tween that is played again starts from the same value.</remarks>
    private protected virtual void ReadStart() { }
    /// <summary>
    /// Sets the animated value for a certain progress through the loop. The easing is already applied to the progress,
    /// so it can be below 0 or above 1.
    /// </summary>
    private protected abstract void Apply(float progress);
    private protected virtual void ApplyStart() => Apply(0);
    /// <summary>Called when the tween is killed before its end, even if it has not started yet.</summary>
    private protected virtual void OnKilled() { }
    /// <summary>Computes the duration of a speed-based tween.</summary>
    /// <remarks>In a sequence this happens when the tween is added, not when it starts.</remarks>
    private protected virtual void Measure() { }

    /// <param name="seconds">Time since the start of the loop.</param>
    private protected virtual void SeekInLoop(int loop, double seconds)
    {
        float progress = LoopDuration == 0 ? 1 : (float)(seconds / LoopDuration);
        Apply(ApplyEase(IsBackward(loop) ? 1 - progress : progress));
    }

    private protected bool IsBackward(int loop) => _loopKind == LoopKind.Yoyo && (loop & 1) == 1;
    private protected bool IsYoyo => _loopKind == LoopKind.Yoyo;
    private protected float ApplyEase(float progress) => _ease.At(progress);

    // ---- Update ----

    internal object? GivenId { get; private set; }
    internal object? TargetObject { get; private set; }
    /// <summary>True if <see cref="Unscaled"/> was called or the target uses unscaled time.</summary>
    /// <remarks>
    /// A target that belongs to no scene, such as a material, has no clock. The tween then uses the clock of the code
    /// that created it.
    /// </remarks>
    internal bool UsesUnscaledTime => _isUnscaled || (Clock.UsesUnscaledTimeFor(ClockOwner) ?? _isCreatorUnscaled);
    internal virtual object? ClockOwner => TargetObject;
    internal bool IsLate { get; private set; }
    /// <summary>True if a sequence updates the tween.</summary>
    internal bool IsInSequence { get; private set; }
    internal virtual bool HasLostTarget => _destroyableTarget is { IsGone: true };
    internal double Time { get; private set; }
    private bool IsEndless => _loops < 0 && _finalLoop is null;
    /// <summary>Total duration in seconds, including the delay and all loops.</summary>
    internal double TotalDuration =>
        _delay + (LoopDuration == 0 ? 0 : IsEndless ? double.PositiveInfinity : LoopDuration * LoopCount);
    private int LoopCount => _finalLoop + 1 ?? Math.Max(1, _loops);

    private void SetTarget(object? target) => (TargetObject, _destroyableTarget) = (target, target as EngineObject);

    /// <summary>Called when the tween is added to a sequence.</summary>
    /// <remarks>From then on, only the sequence updates the tween.</remarks>
    internal void AttachToSequence()
    {
        if (IsInSequence)
            throw new InvalidOperationException("This tween is already part of a sequence. Create a new tween for each sequence.");
        if (IsSpeedBased) Measure();
        IsInSequence = true;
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
        if (_isAtEnd) End();
    }

    private void End()
    {
        IsPlaying = false;
        if (!_isKept) IsAlive = false;
    }

    /// <summary>Moves the tween to a point in time, and calls the callbacks that are due.</summary>
    /// <param name="time">Seconds since the beginning of the delay.</param>
    internal void Seek(double time, bool isBackward = false)
    {
        if (HasLostTarget) Kill();
        else if (IsAlive) Run(time, isBackward);
    }

    private void Run(double time, bool isBackward)
    {
        double elapsed = time - _delay;
        if (!HasStarted && elapsed < 0) return;
        try
        {
            if (!HasStarted)
            {
                HasStarted = true;
                if (!_hasStartValue) ReadStart();
                _hasStartValue = true;
                Guard.Raise(_started);
                if (!IsAlive || !HasStarted) return;
            }
            if (elapsed < 0) elapsed = 0;
            bool isEnd = elapsed >= LoopDuration && elapsed >= TotalDuration - _delay;
            int loop = isEnd ? LoopCount - 1 : elapsed < LoopDuration ? 0 : (int)(elapsed / LoopDuration);
            SeekInLoop(loop, isEnd ? LoopDuration : elapsed - (loop == 0 ? 0 : loop * LoopDuration));
            if (!IsAlive || !HasStarted) return;
            // An exception in the callback ends the tween; otherwise it would be thrown again in every frame.
            if (_updated is { } callback) callback();
            if (!IsAlive || !HasStarted) return;
            bool hasJustEnded = isEnd && !_isAtEnd;
            _isAtEnd = isEnd;
            if (hasJustEnded && !isBackward) Guard.Raise(_completed);
        }
        catch (Exception e)
        {
            Log.Exception(e, TargetObject);
            Kill();
        }
    }
}
