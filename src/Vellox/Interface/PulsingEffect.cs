using Kestry.Timing;
using Kestry.Vellox.Utilities;

namespace Kestry.Vellox.UI;

/// <summary>Attracts attention to an object: every few seconds it shrinks, swells, and returns to its size.</summary>
public class PulsingEffect : Component
{
    [Authored] private float _startDelay = 0;                // seconds until the first pulse
    [Authored] private float _pulseDelay = 3;                // seconds from one pulse, or series of pulses, to the next
    /// <summary>
    /// Duration in seconds of each of the three steps of a pulse: shrinking, swelling, and returning to the original
    /// size.
    /// </summary>
    [Authored] private float _duration = 0.1f;
    /// <summary>The scale to which the object shrinks.</summary>
    /// <remarks>It does not depend on the original scale of the object.</remarks>
    [Authored] private float _shrinkScaleThreshold = 0.8f;
    /// <summary>Added to the original scale when the object swells.</summary>
    [Authored] private float _maxScaleUp = 0.1f;
    /// <summary>How many times in a row the object pulses after each delay.</summary>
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
        AnimateScale(new(_shrinkScaleThreshold), Swell);
    }

    private void Swell() => AnimateScale(_originalScale + new Vector3(_maxScaleUp), Restore);

    private void Restore() => AnimateScale(_originalScale, () =>
    {
        if (_pulsesPerTrigger > ++_pulseCounter)
        {
            Pulse(isSubsequentPulse: true);
            return;
        }
        _pulseCounter = 0;
        _isPulsing = false;
    });

    private void AnimateScale(Vector3 size, Action next) =>
        _currentTween = Transform.ScaleTo(size, _duration).OnComplete(next);
}

/// <summary>Pulses at regular intervals, and also when the screen has not been touched for a while.</summary>
public sealed class InactivityPulsingEffect : PulsingEffect
{
    [Authored] private float _inactivityTime = 0;            // seconds without a touch until the object pulses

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
