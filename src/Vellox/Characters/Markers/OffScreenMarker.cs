using Kestry.Core;
using Kestry.UI;

namespace Kestry.Vellox.Markers;

/// <summary>Stands at the edge of the screen and points to something beyond it, clear of what lies there.</summary>
public class OffScreenMarker : Marker
{
    /// <summary>Also those that are not seen now.</summary>
    internal static readonly List<OffScreenMarker> All = [];

    /// <summary>Pixels that it keeps from the edge.</summary>
    [Authored] private float _screenOffset = 0;
    /// <summary>The room that it takes.</summary>
    [Authored] private BoxCollider2D? _occupyArea = null;
    private bool _isOnSideEdge;
    private Rect _occupiedSpace;

    static OffScreenMarker() => Statics.Resetting += All.Clear;

    /// <summary>Signs over what is in the picture keep out of it.</summary>
    internal Rect Space => Footprint(Transform.Position);

    protected override void OnEnabled() => All.Add(this);
    protected override void OnDisabled() => All.Remove(this);

    protected override void OnWake()
    {
        base.OnWake();
        _occupiedSpace = Footprint(Transform.Position);
    }

    public override void Enlarge(float times)
    {
        base.Enlarge(times);
        _occupyArea?.Size *= times;
    }

    public override void UpdatePosition()
    {
        if (MarkerTarget is not { Camera: { } camera } || !MarkerActive) return;
        var at = FindEdgePoint(camera);
        Transform.Position = new(at.X, at.Y, ZOffset);
        if (_occupyArea != null && CoreServices.Get<IUIService>() is UI.UIService service) KeepClear(service);
        Point();
    }

    private Vector3 FindEdgePoint(Camera camera)
    {
        var screen = Display.Main.RenderingSize;
        var target = MarkerTarget!.Transform.Position;
        var at = camera.WorldToScreen(target).XY();
        if (Vector3.Dot(target - camera.Transform.Position, camera.Transform.Forward) < 0) at = screen - at;
        var margin = new Vector2(_screenOffset) + UIOffset.XY();
        _isOnSideEdge = at.X <= margin.X || at.X >= screen.X - margin.X;
        var kept = new Vector3(Vector2.Clamp(at, margin, Vector2.Max(margin, screen - margin)), 0);
        return GUICamera is { } gui ? gui.ScreenToWorld(kept) : kept;
    }

    private void Point()
    {
        var visual = InstantiatedVisual!;
        var visuals = visual.Get<MarkerVisuals>() ?? throw new MissingComponentException(visual, typeof(MarkerVisuals));
        float angle = 0;
        if (GUICamera is { } gui)
        {
            var away = gui.WorldToScreen(Transform.Position).XY() - Display.Main.RenderingSize / 2;
            angle = (away.Length() <= 1e-5f ? 0 : MathF.Atan2(away.Y, away.X) * Maths.ToDegrees) + 90;
        }
        Transform.LocalRotation = Quaternion.Identity;
        if (visuals.ArrowTransform is { } arrow) arrow.Rotation = Maths.Rotation(angle, Vector3.UnitZ);
        if (visuals.MarkerTransform is { } body) body.LocalRotation = Quaternion.Identity;
    }

    // ---- Clear of what lies on the screen ----

    private Rect Footprint(Vector3 at)
    {
        if (_occupyArea == null) return default;
        var center = at.XY() + _occupyArea.Offset;
        return Rect.Between(center - _occupyArea.Size / 2, center + _occupyArea.Size / 2);
    }

    private void KeepClear(UI.UIService service)
    {
        float height = GUICamera?.OrthographicSize ?? 384, width = GUICamera is { } gui ? gui.OrthographicSize * gui.Aspect : 512;
        _occupiedSpace = Footprint(Transform.Position);
        var half = _occupyArea!.Size / 2;
        foreach (var taken in service.OccupiedSpaces)
        {
            if (!taken.Overlaps(_occupiedSpace)) continue;
            var at = Transform.Position;
            if (_isOnSideEdge)
                at.Y = Beside(_occupiedSpace.Center.Y >= taken.Center.Y, taken.Max.Y + half.Y, taken.Min.Y - half.Y, height - (_screenOffset + UIOffset.Y));
            else at.X = Beside(_occupiedSpace.Center.X < taken.Center.X, taken.Max.X + half.X, taken.Min.X - half.X, width - (_screenOffset + UIOffset.X));
            Transform.Position = at;
        }
    }

    /// <summary>On the one side, or on the other one where that would lead off the screen.</summary>
    private static float Beside(bool above, float high, float low, float limit) =>
        above ? high >= limit ? low : high : low <= -limit ? high : low;
}
