using Kestry.Pausing;

namespace Kestry.Utilities;

/// <summary>A countdown whose owner has to call <see cref="Update"/> once per frame.</summary>
public class Timer(float time = 0, bool useUnscaledTime = false)
{
    public delegate void OnTimerDoneDelegate(Timer timer);

    public Action? OnDone;
    public OnTimerDoneDelegate? OnTimerDone;
    /// <summary>Raised on each update, except on the one that completes the timer.</summary>
    public Action? OnUpdate;

    public bool UseUnscaledTime { get; set; } = useUnscaledTime;
    public float StartTime { get; set; } = time;
    public float TimeLeft { get; protected set; } = time;
    /// <summary>Seconds by which the last update exceeded the remaining time.</summary>
    public float DoneTimeOver { get; protected set; }
    public bool IsStarted { get; protected set; }
    public bool IsPaused { get; protected set; }
    public bool IsDone { get; protected set; }
    /// <summary>If true, the timer also pauses while the whole game is paused.</summary>
    public bool IsHandlingPauseManager { get; set; }

    public float TimeSpent => StartTime - TimeLeft;
    public float Ratio => StartTime == 0 ? 1 : Math.Clamp(1 - TimeLeft / StartTime, 0, 1);

    protected virtual float DeltaTime => UseUnscaledTime ? Clock.UnscaledDelta : Clock.Delta;

    public void Start(float time)
    {
        StartTime = time;
        Start();
    }

    public void Start()
    {
        Reset();
        IsStarted = true;
    }

    public void Restart() => Start();

    public void Stop()
    {
        IsStarted = IsDone = false;
        TimeLeft = StartTime;
    }

    public void Reset()
    {
        Stop();
        IsPaused = false;
        DoneTimeOver = 0;
    }

    public void Pause() => IsPaused = true;

    public void Resume()
    {
        IsPaused = false;
        if (!IsStarted) Start();
    }

    public void Update()
    {
        if (!IsStarted || IsPaused || IsHandlingPauseManager && PauseManager.Instance.IsPaused) return;
        TimeLeft -= DeltaTime;
        if (TimeLeft > 0)
        {
            Guard.Raise(OnUpdate);
            return;
        }
        DoneTimeOver = -TimeLeft;
        TimeLeft = 0;
        IsStarted = false;
        IsDone = true;
        Guard.Raise(OnDone);
        Guard.CallEach(OnTimerDone, handler => handler(this));
    }
}
