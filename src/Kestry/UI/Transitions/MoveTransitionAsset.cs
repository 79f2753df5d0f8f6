namespace Kestry.UI;

/// <summary>Moves its subject to a position, or by an offset.</summary>
public class MoveTransitionAsset : TransitionAsset
{
    [Authored] private Ease _easeType = Ease.OutQuad;
    [Authored] private bool _isRelative = false;
    [Authored] private Vector3 _target = default;

    private Tween? _tweener;
    private Vector3 _initialPosition, _targetPosition;
    private Transform? _transform;

    private Vector3 Position
    {
        get => _transform is LayoutRect rect ? rect.AnchoredPosition3 : _transform!.LocalPosition;
        set
        {
            if (_transform is LayoutRect rect) rect.AnchoredPosition3 = value;
            else _transform!.LocalPosition = value;
        }
    }

    public override void StartTransition()
    {
        _tweener?.Kill();
        _transform = Subject as Transform;
        if (_transform != null) _initialPosition = Position;
        _targetPosition = _isRelative ? _initialPosition + _target : _target;
        _tweener = Tweens.Value(0, 1, Duration, Move).Delay(Delay).Ease(_easeType);
        _tweener.Target(Subject ?? this).OnComplete(StopTransition);
        OnStarted();
    }

    public override void StopTransition()
    {
        Reset();
        OnStopped();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        Reset();
    }

    private void Reset()
    {
        _initialPosition = _targetPosition = default;
        _transform = null;
        _tweener?.Kill();
        _tweener = null;
    }

    /// <summary>
    /// Limits the progress, so that the subject never overshoots the target, whatever the easing function.
    /// </summary>
    private void Move(float progress)
    {
        if (_transform != null) Position = Vector3.Lerp(_initialPosition, _targetPosition, Math.Clamp(progress, 0, 1));
    }
}
