namespace Kestry.UI;

/// <summary>Makes its subject grow and shrink several times, or endlessly if the count is -1.</summary>
/// <remarks>The duration is the time for growing. Shrinking takes equally long.</remarks>
public class PulseTransitionAsset : TransitionAsset
{
    [Authored] private Ease _easeType = Ease.InOutSine;
    /// <summary>The scale in the middle of each pulse.</summary>
    [Authored] private Vector3 _target = Vector3.One;
    [Authored] private int _pulseCount = 1;
    /// <summary>Seconds between two pulses.</summary>
    [Authored] private float _pulseInterval = 0;

    private Sequence? _sequence;
    private Vector3 _initialScale = Vector3.One;
    private bool _isStopping;

    public override void StartTransition()
    {
        // If the transition is still running, return to the original size before it starts again.
        if (_sequence is { IsAlive: true }) End();
        if (Subject is Transform subject && subject != null)
        {
            _initialScale = subject.LocalScale;
            _sequence = new Sequence();
            _sequence.Append(subject.ScaleTo(_target, Duration));
            _sequence.Append(subject.ScaleTo(_initialScale, Duration));
            _sequence.AppendInterval(_pulseInterval);
            _sequence.Delay(Delay).Ease(_easeType).Loops(_pulseCount).OnComplete(StopTransition);
        }
        OnStarted();
    }

    /// <summary>Restores the subject's original size immediately.</summary>
    public override void StopTransition()
    {
        if (_isStopping) return;
        End();
        OnStopped();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        _sequence?.Kill();
        _sequence = null;
    }

    private void End()
    {
        if (_sequence is null) return;
        // Complete() calls StopTransition, which must have no effect now.
        _isStopping = true;
        _sequence.Complete();
        _sequence.Kill();
        _isStopping = false;
        _sequence = null;
        if (Subject is Transform subject && subject != null) subject.LocalScale = _initialScale;
    }
}
