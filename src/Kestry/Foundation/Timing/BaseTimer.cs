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

/// <summary>Counts seconds down. It may follow the pause of the whole game.</summary>
public abstract class BaseTimer(float startTime) : ITimer, IDisposable
{
    private bool _isHandlingPauseManager, _wasPausedByManager;

    public event Action<ITimer>? Completed;
    /// <summary>On each step but the one that completes it.</summary>
    public event Action<ITimer>? Updated;

    protected bool Disposed { get; private set; }
    public bool IsCompleted { get; protected set; }
    public bool IsPaused { get; protected set; }
    public bool IsStarted { get; protected set; }
    /// <summary>A running timer takes a new one up at its next start.</summary>
    public float Duration { get; set; } = startTime;
    /// <summary>Below zero by as much as the last step went too far.</summary>
    public float TimeRemaining { get; protected set; } = startTime;

    public float CompletionRatio => Duration == 0 || IsCompleted ? 1 : Math.Clamp(1 - TimeRemaining / Duration, 0, 1);

    public bool IsHandlingPauseManager
    {
        set
        {
            if (value == _isHandlingPauseManager) return;
            _isHandlingPauseManager = value;
            if (value)
            {
                PauseManager.Paused += OnGamePaused;
                PauseManager.Resumed += OnGameResumed;
            }
            else StopFollowingPause();
        }
    }

    public void Start()
    {
        IsCompleted = IsPaused = _wasPausedByManager = false;
        IsStarted = true;
        TimeRemaining = Duration;
    }

    public virtual void Stop() => IsStarted = IsCompleted = false;

    public void Reset()
    {
        IsCompleted = IsPaused = IsStarted = false;
        TimeRemaining = Duration;
    }

    public void Pause()
    {
        IsPaused = true;
        _wasPausedByManager = false;
    }

    /// <summary>An idle timer starts.</summary>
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
        else Guard.Tell(Updated, this);
    }

    protected virtual void OnTimerComplete()
    {
        IsStarted = false;
        IsCompleted = true;
        Guard.Tell(Completed, this);
    }

    public void Dispose() => Dispose(true);

    protected virtual void Dispose(bool disposing)
    {
        if (Disposed) return;
        Completed = Updated = null;
        StopFollowingPause();
        Disposed = true;
    }

    // Only what the pause itself has stopped goes on after it: an idle timer stays idle, one that its owner paused stays paused.
    private void OnGamePaused()
    {
        if (IsStarted && !IsPaused) IsPaused = _wasPausedByManager = true;
    }

    private void OnGameResumed()
    {
        if (_wasPausedByManager && IsStarted) IsPaused = false;
        _wasPausedByManager = false;
    }

    private void StopFollowingPause()
    {
        PauseManager.Paused -= OnGamePaused;
        PauseManager.Resumed -= OnGameResumed;
    }
}
