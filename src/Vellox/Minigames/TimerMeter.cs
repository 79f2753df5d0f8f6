using Kestry.Timing;

namespace Kestry.Vellox.Minigames;

/// <summary>A gauge that empties while a timer runs. The timer is paused with the game.</summary>
public sealed class TimerMeter : Component
{
    private static readonly int s_fillRatioID = Material.PropertyId("_FillRatio");

    [Authored] private MeshRenderer? _fillRenderer = null;
    /// <summary>Fill ratios of the meter when the time is up, and when the timer starts.</summary>
    [Authored] private float _minFillRatio = 0, _maxFillRatio = 1;

    private AutoTimer? _autoTimer;
    private Material? _meterFillMaterial;
    private double _heldUntil;

    /// <summary>Raised when the time is up.</summary>
    public event Action<TimerMeter>? Completed;

    public float FillRatio => Maths.Lerp(_minFillRatio, _maxFillRatio, 1 - (_autoTimer?.CompletionRatio ?? 0));

    protected override void OnWake()
    {
        if (_fillRenderer?.SharedMaterial is { } shared)
            _fillRenderer.SharedMaterial = _meterFillMaterial = shared.Copy();
    }

    protected override void OnDestroyed()
    {
        Objects.Destroy(_meterFillMaterial);
        _meterFillMaterial = null;
        _autoTimer?.Dispose();
        _autoTimer = null;
        Completed = null;
    }

    /// <param name="duration">Seconds.</param>
    public void StartMeterTimer(float duration)
    {
        if (_autoTimer is null)
        {
            _autoTimer = new MeterTimer(this, duration) { IsHandlingPauseManager = true };
            _autoTimer.Completed += _ => Guard.Raise(Completed, this);
            _autoTimer.Updated += _ => _meterFillMaterial?.Set(s_fillRatioID, FillRatio);
        }
        _autoTimer.Duration = duration;
        _autoTimer.Start();
    }

    public void StopMeterTimer() => _autoTimer?.Stop();
    public void PauseMeterTimer() => _autoTimer?.Pause();
    public void ResumeMeterTimer() => _autoTimer?.Resume();

    /// <summary>
    /// Stops the timer for this number of seconds, for example because the player is making progress. Another call
    /// starts the pause again.
    /// </summary>
    public void HoldMeterTimer(float seconds) => _heldUntil = Clock.Time + seconds;

    private sealed class MeterTimer(TimerMeter meter, float duration) : AutoTimer(meter, duration)
    {
        protected override bool IsHeld => Clock.Time < meter._heldUntil;
    }
}
