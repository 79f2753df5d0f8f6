using Kestry.Timing;
using Kestry.TouchInput;

namespace Kestry.Vellox.Utilities;

/// <summary>
/// Raises an event when the screen has not been touched for a while, and another one at the next touch.
/// </summary>
public sealed class InactivityTimer : IDisposable
{
    private bool _isInactive;
    private Countdown? _autoTimer;

    /// <param name="inactivityDuration">Seconds.</param>
    public InactivityTimer(float inactivityDuration)
    {
        _autoTimer = new(this, inactivityDuration);
        _autoTimer.Completed += OnTimerCompleted;
    }

    public event Action<InactivityTimer>? InactivityDetected;
    public event Action<InactivityTimer>? InactivityStopped;

    public void StartInactivityDetection()
    {
        EnableInactivityDetection();
        _autoTimer?.Start();
    }

    public void StopInactivityDetection()
    {
        DisableInactivityDetection();
        _autoTimer?.Stop();
    }

    public void Dispose()
    {
        InactivityDetected = InactivityStopped = null;
        DisableInactivityDetection();
        _autoTimer?.Dispose();
        _autoTimer = null;
    }

    private void EnableInactivityDetection()
    {
        if (TouchManager.IsInstanceNull) return;
        DisableInactivityDetection();
        TouchManager.Instance.OnTouchBegan += OnTouchBegan;
        TouchManager.Instance.OnTouchEnded += OnTouchEnded;
    }

    private void DisableInactivityDetection()
    {
        if (TouchManager.IsInstanceNull) return;
        TouchManager.Instance.OnTouchBegan -= OnTouchBegan;
        TouchManager.Instance.OnTouchEnded -= OnTouchEnded;
    }

    private void OnTimerCompleted(ITimer timer)
    {
        _isInactive = true;
        Guard.Raise(InactivityDetected, this);
    }

    private void OnTouchBegan(TouchEvent touch)
    {
        bool wasInactive = _isInactive;
        Restart(isTouched: true);
        if (wasInactive) Guard.Raise(InactivityStopped, this);
    }

    private void OnTouchEnded(TouchEvent touch) => Restart(isTouched: false);

    private void Restart(bool isTouched)
    {
        _isInactive = false;
        _autoTimer?.IsTouched = isTouched;
        _autoTimer?.Start();
    }

    /// <summary>A countdown that is paused while the screen is touched.</summary>
    private sealed class Countdown(object owner, float seconds) : AutoTimer(owner, seconds)
    {
        public bool IsTouched { get; set; }
        // IsTouched can stay true by mistake: if an opening view cancels a touch, the end of the touch is not reported.
        // So Input.IsTouched is checked, too.
        protected override bool IsHeld => IsTouched && Input.IsTouched;
    }
}
