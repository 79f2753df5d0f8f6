namespace Kestry.Vellox.Skills;

/// <summary>Goes along a trail behind its newest mark. A camera may look at it, and a guide run after it.</summary>
public abstract class TrailTarget : Component
{
    /// <summary>Metres a second.</summary>
    [Authored] private float _pathFollowRealignSpeed = 2;
    [Authored] private Ease _pathFollowEasingMethod = Ease.InOutQuint;

    private Tween? _way;

    public float PathFollowRealignSpeed => _pathFollowRealignSpeed;
    public Ease PathFollowEasingMethod => _pathFollowEasingMethod;

    public void GoTo(Vector3 place)
    {
        _way?.Kill();
        _way = Transform.MoveTo(place, _pathFollowRealignSpeed).SpeedBased().Ease(_pathFollowEasingMethod);
    }

    public void PutAt(Vector3 place)
    {
        _way?.Kill();
        Transform.Position = place;
    }
}
