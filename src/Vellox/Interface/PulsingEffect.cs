using Kestry.Timing;
using Kestry.Vellox.Utilities;

namespace Kestry.Vellox.UI;

/// <summary>Draws the eye: again and again it shrinks, swells and rests.</summary>
public class PulsingEffect : Component
{
    [Authored] private float _startDelay = 0;
    [Authored] private float _pulseDelay = 3;
    /// <summary>Seconds of each of the three steps.</summary>
    [Authored] private float _duration = 0.1f;
    /// <summary>The size itself, not a part of the one that it has.</summary>
    [Authored] private float _shrinkScaleThreshold = 0.8f;
    [Authored] private float _maxScaleUp = 0.1f;
    [Authored] private float _pulsesPerTrigger = 1;

    private AutoTimer? _loopTimer;
    private Vector3 _originalScale;
    private Tween? _currentTween;
    private int _pulseCounter;
    private bool _isPulsing;

    protected override void OnWake()
    {
        _loopTimer = new(this, _startDelay);
        _loopTimer.Completed += OnLoopTimerCompleted;
        _loopTimer.Start();
        _originalScale = Transform.LocalScale;
    }

    protected override void OnDestroyed()
    {
        _currentTween?.Kill();
        _loopTimer?.Dispose();
    }

    private void OnLoopTimerCompleted(ITimer timer)
    {
        timer.Reset();
        timer.Duration = _pulseDelay;
        timer.Start();
        Pulse();
    }

    protected void Pulse(bool isSubsequentPulse = false)
    {
        if (!isSubsequentPulse && (_isPulsing || !IsActiveAndEnabled)) return;
        _isPulsing = true;
        Lead(new(_shrinkScaleThreshold), Swell);
    }

    private void Swell() => Lead(_originalScale + new Vector3(_maxScaleUp), Settle);

    private void Settle() => Lead(_originalScale, () =>
    {
        if (_pulsesPerTrigger > ++_pulseCounter)
        {
            Pulse(isSubsequentPulse: true);
            return;
        }
        _pulseCounter = 0;
        _isPulsing = false;
    });

    private void Lead(Vector3 size, Action next) => _currentTween = Transform.ScaleTo(size, _duration).OnComplete(next);
}

/// <summary>Also pulses when nobody has touched the screen for a while.</summary>
public sealed class InactivityPulsingEffect : PulsingEffect
{
    [Authored] private float _inactivityTime = 0;

    public InactivityTimer? InactivityTimer { get; private set; }

    protected override void OnWake()
    {
        base.OnWake();
        InactivityTimer = new(_inactivityTime);
        InactivityTimer.InactivityDetected += OnInactivityDetected;
        InactivityTimer.StartInactivityDetection();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        InactivityTimer?.Dispose();
        InactivityTimer = null;
    }

    private void OnInactivityDetected(InactivityTimer timer)
    {
        Pulse();
        timer.StartInactivityDetection();
    }
}
