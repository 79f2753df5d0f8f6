using Kestry.Pausing;

namespace Kestry.Timing;

public interface ITimer
{
    event Action<ITimer>? Completed;
    float Duration { set; }
    bool IsStarted { get; }
    float TimeRemaining { get; }
    void Reset();
    void Start();
    void Stop();
}

/// <summary>A countdown in seconds. It can be set to pause with the whole game.</summary>
public abstract class BaseTimer(float startTime) : ITimer, IDisposable
{
    public event Action<ITimer>? Completed;
    /// <summary>Raised on each update, except on the one that completes the timer.</summary>
    public event Action<ITimer>? Updated;

    protected bool Disposed { get; private set; }
    public bool IsCompleted { get; protected set; }
    /// <summary>True after <see cref="Pause"/>.</summary>
    /// <remarks>If <see cref="IsHandlingPauseManager"/> is set, also true while the whole game is paused.</remarks>
    public bool IsPaused { get => field || IsHandlingPauseManager && PauseManager.Instance.IsPaused; protected set; }
    public bool IsStarted { get; protected set; }
    /// <summary>In seconds. If changed while the timer is running, the new value is used from the next start.</summary>
    public float Duration { get; set; } = startTime;
    /// <summary>In seconds. Negative after completion if the last update was longer than the remaining time.</summary>
    public float TimeRemaining { get; protected set; } = startTime;

    public float CompletionRatio => Duration == 0 || IsCompleted ? 1 : Math.Clamp(1 - TimeRemaining / Duration, 0, 1);

    public bool IsHandlingPauseManager { private get; set; }

    public virtual void Start()
    {
        IsCompleted = IsPaused = false;
        IsStarted = true;
        TimeRemaining = Duration;
    }

    public virtual void Stop() => IsStarted = IsCompleted = false;

    public void Reset()
    {
        IsCompleted = IsPaused = IsStarted = false;
        TimeRemaining = Duration;
    }

    public void Pause() => IsPaused = true;

    /// <summary>Also starts the timer if it is not running.</summary>
    public void Resume()
    {
        IsPaused = false;
        if (!IsStarted) Start();
    }

    public virtual void UpdateTime() => UpdateTime(Clock.Delta);

    protected void UpdateTime(float deltaTime)
    {
        if (!IsStarted || IsPaused) return;
        TimeRemaining -= deltaTime;
        if (TimeRemaining <= 0) OnTimerComplete();
        else Guard.Raise(Updated, this);
    }

    protected virtual void OnTimerComplete()
    {
        IsStarted = false;
        IsCompleted = true;
        Guard.Raise(Completed, this);
    }

    public void Dispose() => Dispose(true);

    protected virtual void Dispose(bool disposing)
    {
        if (Disposed) return;
        Completed = Updated = null;
        Disposed = true;
    }
}
