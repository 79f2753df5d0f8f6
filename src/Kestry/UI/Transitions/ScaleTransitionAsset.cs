namespace Kestry.UI;

/// <summary>An animation that scales an object from its current scale to a target scale.</summary>
public class ScaleTransitionAsset : TransitionAsset
{
    [Authored] private Ease _easeType = Ease.OutQuad;
    [Authored] private Vector3 _target = Vector3.One;
    private Tween? _tweener;

    public override void StartTransition()
    {
        _tweener?.Kill();
        if (Subject is Transform subject && subject != null)
            _tweener = subject.ScaleTo(_target, Duration).Delay(Delay).Ease(_easeType).OnComplete(StopTransition);
        OnStarted();
    }

    public override void StopTransition()
    {
        _tweener?.Kill();
        OnStopped();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        _tweener?.Kill();
    }
}
