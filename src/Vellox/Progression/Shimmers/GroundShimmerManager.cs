namespace Kestry.Vellox.Progression;

/// <summary>
/// Parent of all shimmers along the paths of a stage. Sinks them into the ground while they would be in the way, for
/// example during a mission.
/// </summary>
public sealed class GroundShimmerManager : Component
{
    private const float RiseDuration = 1, SinkDuration = 1;
    // After sinking, the shimmers are moved this far down, because there may be no ground that hides them, for example
    // under a bridge.
    private const float HiddenHeight = -1000;
    private const Ease RiseEase = Ease.OutQuad, SinkEase = Ease.OutQuad;

    [Authored] private Vector3 _offsetPosition = new(0, -3, 0);
    private Vector3 _neutralPosition;
    private Tween? _activeTween;

    protected override void OnWake() => _neutralPosition = Transform.Position;
    protected override void OnDestroyed() => _activeTween?.Kill();

    public void SetFloorShimmerVisibility(bool visible)
    {
        _activeTween?.Kill();
        var sunk = _neutralPosition + _offsetPosition;
        if (Transform.Position.Y < sunk.Y) Transform.Position = sunk;
        _activeTween = visible
            ? Transform.MoveTo(_neutralPosition, RiseDuration).Ease(RiseEase)
            : Transform.MoveTo(sunk, SinkDuration).Ease(SinkEase).OnComplete(Hide);

        void Hide() => Transform.Position = sunk with { Y = HiddenHeight };
    }
}
