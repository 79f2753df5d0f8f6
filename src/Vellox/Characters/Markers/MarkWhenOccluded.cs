namespace Kestry.Vellox.Markers;

/// <summary>What is plain to see needs no mark where it is, unless something stands before it.</summary>
public sealed class MarkWhenOccluded : Component
{
    private const float SecondsBetweenLooks = 0.5f;

    private static readonly Box size = new(new(0, 0.5f, 0), new(1.1f, 0.5f, 0));               // metres

    [Authored] private MarkerTarget _target = null!;

    private float _untilNextLook;

    protected override void OnEnabled() => (_target.IsMarkedOnScreen, _untilNextLook) = (false, 0);

    protected override void Update()
    {
        if ((_untilNextLook -= Clock.Delta) > 0) return;
        _untilNextLook = SecondsBetweenLooks;
        _target.IsMarkedOnScreen = VisibilityChecks.IsOccluded(size with { Center = Transform.Position + size.Center }, Transform.Parent ?? Transform);
    }
}
