using Kestry.Core;
using Kestry.UI;

namespace Kestry.Vellox.Markers;

/// <summary>A marker at the edge of the screen that points to an object out of view.</summary>
/// <remarks>It overlaps neither the UI nor another marker at the edge.</remarks>
public class OffScreenMarker : Marker
{
    private const float Gap = 4;                             // units between two markers

    /// <summary>All enabled markers, including those that are hidden.</summary>
    internal static readonly List<OffScreenMarker> All = [];

    /// <summary>Distance to the edge of the screen, in pixels.</summary>
    [Authored] private float _screenOffset = 0;
    /// <summary>The area that the marker takes up. If null, the marker may overlap the UI and other markers.</summary>
    [Authored] private BoxCollider2D? _occupyArea = null;
    private bool _isOnSideEdge;
    private Rect _occupiedSpace;

    static OffScreenMarker() => Statics.Resetting += All.Clear;

    /// <summary>
    /// The area on the screen that is taken up by this marker, which points to a target outside the view. Markers of
    /// visible targets are moved out of this area.
    /// </summary>
    internal Rect Space => AreaAt(Transform.Position);

    protected override void OnEnabled() => All.Add(this);
    protected override void OnDisabled() => All.Remove(this);

    protected override void OnWake()
    {
        base.OnWake();
        _occupiedSpace = AreaAt(Transform.Position);
    }

    public override void Enlarge(float factor)
    {
        base.Enlarge(factor);
        _occupyArea?.Size *= factor;
    }

    public override void UpdatePosition()
    {
        if (MarkerTarget is not { Camera: { } camera } || !MarkerActive) return;
        var position = FindEdgePosition(camera);
        Transform.Position = new(position.X, position.Y, ZOffset);
        if (_occupyArea != null && CoreServices.Get<IUIService>() is UI.UIService service)
        {
            KeepClear(service);
            AvoidOtherMarkers(service);
        }
        RotateArrow();
    }

    private Vector3 FindEdgePosition(Camera camera)
    {
        var screen = Display.Main.RenderingSize;
        var target = MarkerTarget!.Transform.Position;
        var position = camera.WorldToScreen(target).XY();
        if (Vector3.Dot(target - camera.Transform.Position, camera.Transform.Forward) < 0) position = screen - position;
        var margin = new Vector2(_screenOffset) + UIOffset.XY();
        _isOnSideEdge = position.X <= margin.X || position.X >= screen.X - margin.X;
        var clamped = new Vector3(Vector2.Clamp(position, margin, Vector2.Max(margin, screen - margin)), 0);
        return GUICamera is { } gui ? gui.ScreenToWorld(clamped) : clamped;
    }

    private void RotateArrow()
    {
        var visual = InstantiatedVisual!;
        var visuals = visual.Get<MarkerVisuals>() ?? throw new MissingComponentException(visual, typeof(MarkerVisuals));
        float angle = 0;
        if (GUICamera is { } gui)
        {
            var fromCenter = gui.WorldToScreen(Transform.Position).XY() - Display.Main.RenderingSize / 2;
            angle = (fromCenter.Length() <= 1e-5f ? 0 : MathF.Atan2(fromCenter.Y, fromCenter.X) * Maths.ToDegrees) + 90;
        }
        Transform.Rotation = Quaternion.Identity;               // the target may be rotated
        if (visuals.ArrowTransform is { } arrow) arrow.Rotation = Maths.Rotation(angle, Vector3.UnitZ);
        if (visuals.MarkerTransform is { } body) body.LocalRotation = Quaternion.Identity;
    }

    // ---- Avoiding the UI ----

    private Rect AreaAt(Vector3 position)
    {
        if (_occupyArea == null) return default;
        var center = position.XY() + _occupyArea.Offset;
        return Rect.Between(center - _occupyArea.Size / 2, center + _occupyArea.Size / 2);
    }

    private void KeepClear(UI.UIService service)
    {
        var limit = HalfScreen - (new Vector2(_screenOffset) + UIOffset.XY()) * UnitsPerPixel;
        _occupiedSpace = AreaAt(Transform.Position);
        var halfSize = _occupyArea!.Size / 2;
        foreach (var occupied in service.OccupiedSpaces)
        {
            if (!occupied.Overlaps(_occupiedSpace)) continue;
            var position = Transform.Position;
            var offset = _occupiedSpace.Center - occupied.Center;
            Vector2 high = occupied.Max + halfSize, low = occupied.Min - halfSize;
            if (_isOnSideEdge) position.Y = PositionBeside(offset.Y >= 0, high.Y, low.Y, limit.Y);
            else position.X = PositionBeside(offset.X < 0, high.X, low.X, limit.X);
            Transform.Position = position;
        }
    }

    /// <summary>
    /// If another marker is in the way, moves this one along the edge of the screen to the nearest free position.
    /// Markers that were enabled earlier stay.
    /// </summary>
    private void AvoidOtherMarkers(UI.UIService service)
    {
        var position = Transform.Position;
        if (IsFree(position, null)) return;
        var nearest = position;
        float nearestDistance = float.PositiveInfinity;
        for (int i = All.IndexOf(this) - 1; i >= 0; i--)
            if (All[i].MarkerActive) TryBeside(All[i].Space);
        foreach (var occupied in service.OccupiedSpaces) TryBeside(occupied);
        Transform.Position = nearest;

        void TryBeside(Rect area)
        {
            var distance = (area.Size + _occupyArea!.Size) / 2 + new Vector2(Gap);
            foreach (int side in (ReadOnlySpan<int>)[-1, 1])
            {
                var beside = area.Center + side * distance;
                var candidate = _isOnSideEdge ? position with { Y = beside.Y } : position with { X = beside.X };
                if (Vector3.Distance(candidate, position) >= nearestDistance || !IsFree(candidate, service)) continue;
                (nearest, nearestDistance) = (candidate, Vector3.Distance(candidate, position));
            }
        }
    }

    /// <param name="service">Null to check only the other markers.</param>
    private bool IsFree(Vector3 position, UI.UIService? service)
    {
        var space = AreaAt(position);
        for (int i = All.IndexOf(this) - 1; i >= 0; i--)
            if (All[i].MarkerActive && All[i].Space.Overlaps(space)) return false;
        if (service is null) return true;
        foreach (var occupied in service.OccupiedSpaces)
            if (occupied.Overlaps(space)) return false;
        var corner = Vector2.Max(Vector2.Abs(space.Min), Vector2.Abs(space.Max));
        return corner.X <= HalfScreen.X && corner.Y <= HalfScreen.Y;
    }

    /// <summary>
    /// Returns a position beside an occupied area, on the preferred side. If that position is off the screen, returns
    /// the one on the other side.
    /// </summary>
    private static float PositionBeside(bool preferHigh, float high, float low, float limit) =>
        preferHigh ? high >= limit ? low : high : low <= -limit ? high : low;
}
