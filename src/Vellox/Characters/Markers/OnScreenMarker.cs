using Kestry.Core;
using Kestry.UI;

namespace Kestry.Vellox.Markers;

/// <summary>A marker that floats above an object.</summary>
public class OnScreenMarker : Marker
{
    private const float MoveSpeed = 10;

    /// <summary>If true, the marker is part of the UI. If false, it is an object in the world.</summary>
    [Authored] private bool _useGUICamera = true;
    /// <summary>If true, the marker stays upright.</summary>
    [Authored] private bool _isFixated = true;
    [Authored] private bool _lerpPosition = false;

    public override void UpdatePosition()
    {
        if (MarkerTarget == null) return;
        var goal = FindPosition(MarkerTarget);
        if (_lerpPosition && MarkerActive)
            goal = Vector3.Lerp(Transform.Position, goal, Math.Clamp(Clock.Delta * MoveSpeed, 0, 1));
        Transform.Position = goal;
        if (_isFixated) Transform.Rotation = Quaternion.Identity;
    }

    private Vector3 FindPosition(MarkerTarget target)
    {
        if (!_useGUICamera) return target.Transform.Position + new Vector3(0, UIOffset.Y, 0);
        if (target.Camera is not { } camera) return Vector3.Zero;
        var onScreen = camera.WorldToScreen(target.Transform.Position);
        if (GUICamera is not { } gui) return onScreen;
        var halfSize = UIOffset.XY() * UnitsPerPixel;
        var position = gui.ScreenToWorld(onScreen).XY() + new Vector2(0, halfSize.Y);
        return new(AvoidOccupiedAreas(ClampToScreen(position, halfSize, gui), halfSize), ZOffset);
    }

    /// <summary>
    /// Keeps the whole marker on the screen, even if only the feet of the marked character are in view.
    /// </summary>
    internal static Vector2 ClampToScreen(Vector2 position, Vector2 halfSize, Camera gui)
    {
        var inside = new Vector2(gui.OrthographicSize * gui.Aspect, gui.OrthographicSize) - halfSize;
        return Vector2.Clamp(position, -inside, inside);
    }

    /// <summary>Moves a marker that would be hidden by the controls or by a marker at the edge of the screen.</summary>
    /// <remarks>
    /// A marker that would be hidden moves towards the middle of the screen: horizontally or vertically, whichever
    /// distance is shorter.
    /// </remarks>
    internal static Vector2 AvoidOccupiedAreas(Vector2 position, Vector2 halfSize)
    {
        position = AvoidOffScreenMarkers(position, halfSize);
        if (CoreServices.Get<IUIService>() is not UI.UIService service) return position;
        var besideMarkers = position;
        foreach (var occupied in service.OccupiedSpaces) position = MoveOut(position, halfSize, occupied);
        if (position == besideMarkers) return position;
        // This marker may have moved away from the controls and onto a marker at the edge of the screen.
        // Then it moves once more, along the other axis.
        return AvoidOffScreenMarkers(position, halfSize, isVertical: position.Y == besideMarkers.Y);
    }

    private static Vector2 AvoidOffScreenMarkers(Vector2 position, Vector2 halfSize, bool? isVertical = null)
    {
        foreach (var marker in OffScreenMarker.All)
            if (marker.MarkerActive) position = MoveOut(position, halfSize, marker.Space, isVertical);
        return position;
    }

    private static Vector2 MoveOut(Vector2 position, Vector2 halfSize, Rect occupied, bool? isVertical = null)
    {
        if (!occupied.Overlaps(Rect.Between(position - halfSize, position + halfSize))) return position;
        var edge = new Vector2(
            occupied.Center.X > 0 ? occupied.Min.X - halfSize.X : occupied.Max.X + halfSize.X,
            occupied.Center.Y > 0 ? occupied.Min.Y - halfSize.Y : occupied.Max.Y + halfSize.Y);
        // Move vertically only if that is shorter by more than 1 unit.
        // Without this margin, the marker would jump back and forth in a corner of the screen, where both distances are
        // almost equal.
        bool movesVertically = isVertical ?? Math.Abs(edge.Y - position.Y) < Math.Abs(edge.X - position.X) - 1;
        return movesVertically ? position with { Y = edge.Y } : position with { X = edge.X };
    }
}
