namespace Kestry.Vellox.Skills;

/// <summary>An invisible object that moves along a trail, one checkpoint behind the newest one.</summary>
/// <remarks>The camera of the first-visit tutorial follows it.</remarks>
public abstract class TrailTarget : Component
{
    /// <summary>Metres per second.</summary>
    [Authored] private float _pathFollowRealignSpeed = 2;
    [Authored] private Ease _pathFollowEasingMethod = Ease.InOutQuint;

    private Tween? _moveTween;

    public float PathFollowRealignSpeed => _pathFollowRealignSpeed;
    public Ease PathFollowEasingMethod => _pathFollowEasingMethod;

    public void GoTo(Vector3 position)
    {
        _moveTween?.Kill();
        _moveTween = Transform.MoveTo(position, _pathFollowRealignSpeed).SpeedBased().Ease(_pathFollowEasingMethod);
    }

    public void PutAt(Vector3 position)
    {
        _moveTween?.Kill();
        Transform.Position = position;
    }
}
