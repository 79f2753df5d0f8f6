namespace Kestry.Vellox.Markers;

/// <summary>What is plain to see needs no mark where it is, unless something stands before it.</summary>
public sealed class MarkedWhenCovered : Component
{
    private const float SecondsBetweenLooks = 0.5f;
    private const float Height = 0.5f, HalfWidth = 0.45f;    // metres: three points, of which two must be seen
    private const float Beside = 0.6f;                       // what is no nearer than this to a point hides nothing

    [Authored] private MarkerTarget _target = null!;

    private float _untilNextLook;

    protected override void OnEnabled() => (_target.IsMarkedOnScreen, _untilNextLook) = (false, 0);

    protected override void Update()
    {
        if ((_untilNextLook -= Clock.Delta) > 0 || _target.Camera is not { } viewer) return;
        _untilNextLook = SecondsBetweenLooks;
        int hidden = 0;
        for (int side = -1; side <= 1; side++)
            if (IsHidden(Transform.Position + new Vector3(0, Height, 0) + viewer.Transform.Right * HalfWidth * side, viewer)) hidden++;
        _target.IsMarkedOnScreen = hidden > 1;
    }

    private static bool IsHidden(Vector3 point, Camera viewer)
    {
        var way = point - viewer.Transform.Position;
        var ray = new Ray(viewer.Transform.Position, way.Normalized());
        return Physics.Raycast(ray, out var met, way.Length() - Beside, viewer.CullingMask & Physics.DefaultMask, TriggerMode.Ignore) && viewer.Get<KeepInSight>()?.Opens(met) != true;
    }
}
