namespace Engine;

/// <summary>The data that an event passes to its handlers.</summary>
/// <remarks>Events that have more data, such as those of a pointer, use a derived class.</remarks>
public class EventData(EventSystem? system = null)
{
    public EventSystem? System { get; } = system;

    /// <summary>True after a handler has used the event. Other handlers can then ignore it.</summary>
    public bool IsUsed { get; private set; }

    public void Use() => IsUsed = true;
    internal void Renew() => IsUsed = false;
}

public enum MoveDirection { Left, Up, Right, Down, None }

public static class MoveDirections
{
    public static Vector2 AsVector(this MoveDirection direction) => direction switch
    {
        MoveDirection.Left => -Vector2.UnitX,
        MoveDirection.Right => Vector2.UnitX,
        MoveDirection.Up => Vector2.UnitY,
        MoveDirection.Down => -Vector2.UnitY,
        _ => Vector2.Zero
    };
}

/// <summary>
/// The data of a move event, which is sent when an arrow key is pressed, and repeatedly while the key is held.
/// </summary>
public sealed class MoveEvent(EventSystem? system = null) : EventData(system)
{
    public MoveDirection Direction { get; set; } = MoveDirection.None;
}

public enum PointerButton { Left, Right, Middle }

/// <summary>An object that was hit by a raycast from a pointer.</summary>
/// <remarks>If nothing was hit, <see cref="IsValid"/> is false.</remarks>
/// <param name="Distance">
/// The distance from the camera. For an overlay canvas, this is the z coordinate of the canvas.
/// </param>
/// <param name="Index">The number of hits that were found before this one, by all raycasters together.</param>
/// <param name="Depth">
/// The position of a graphic in the drawing order of its canvas. A higher number is closer to the front.
/// </param>
/// <param name="SortingGroupId">Always 0, like <paramref name="SortingGroupOrder"/>.</param>
public record struct RayResult(
    SceneObject? Object,
    Raycaster? Raycaster,
    float Distance,
    float Index,
    int Depth,
    int SortingGroupId,
    int SortingGroupOrder,
    int SortingLayer,
    int SortingOrder,
    Vector3 WorldPosition,
    Vector3 WorldNormal,
    Vector2 ScreenPosition,
    int DisplayIndex)
{
    public readonly bool IsValid => !EngineObject.IsMissing(Object) && !EngineObject.IsMissing(Raycaster);

    /// <summary>
    /// Returns whether this UI element is in front of another object at the same screen position, and therefore
    /// receives the touch instead.
    /// </summary>
    /// <param name="viewer">
    /// The camera that shows the other object. <paramref name="distance"/> is the distance of that object from the
    /// camera.
    /// </param>
    public readonly bool Covers(SceneObject other, Camera? viewer, float distance)
    {
        if (!IsValid || Raycaster is not CanvasRaycaster { Canvas: { } canvas }) return false;
        // A button can be pressed through its label, because a touch on a child also counts for the parent. The
        // exception is a child that is a control itself.
        if (Object!.Transform.IsChildOf(other.Transform))
        {
            var control = Events.ControlAbove(Object);
            return control is not null && control != other && control.Transform.IsChildOf(other.Transform);
        }
        var otherCanvas = other.InParents<Canvas>();
        if (otherCanvas == canvas) return Object.Transform.ComesAfter(other.Transform);
        if (Raycaster.Camera != viewer) return Camera.IsOver(Raycaster.Camera, viewer);
        var otherRenderer = otherCanvas ?? other.InChildren<Renderer>();
        if (otherRenderer is Canvas or { SharedMaterial.IsTransparent: true })
            return canvas.IsOver(otherRenderer, viewer);
        if (Distance < distance) return true;
        // An object without a renderer is an invisible touch area. If it is attached to the camera, it counts as being
        // behind all UI elements, even if it is closer.
        return otherRenderer is null && viewer is not null && other.Transform.IsChildOf(viewer.Transform);
    }
}

/// <summary>The state of a touch or of the mouse. The same instance is used from the press to the release.</summary>
public sealed class PointerEvent(EventSystem? system = null) : EventData(system)
{
    /// <summary>The ID of the touch, or -1, -2 or -3 for a mouse button.</summary>
    public int PointerId { get; set; }
    public PointerButton Button { get; set; }

    // ---- Position, in pixels from the lower left corner of the screen ----

    public Vector2 Position { get; set; }
    public Vector2 Delta { get; set; }
    public Vector2 PressPosition { get; set; }
    /// <summary>In notches of the mouse wheel; up is positive.</summary>
    public Vector2 ScrollDelta { get; set; }
    /// <summary>The point at which <see cref="CurrentRay"/> has hit an object, in world space.</summary>
    public Vector3 WorldPosition { get; set; }
    public Vector3 WorldNormal { get; set; }

    public RayResult CurrentRay { get; set; }
    public RayResult PressRay { get; set; }
    public Camera? PressCamera => EngineObject.IsMissing(PressRay.Raycaster) ? null : PressRay.Raycaster.Camera;

    // ---- Objects involved ----

    /// <summary>The object under the pointer. <see cref="Hovered"/> also contains its parents.</summary>
    public SceneObject? EnterObject { get; set; }
    /// <summary>The object under the pointer and all its parents, beginning with the object itself.</summary>
    public List<SceneObject> Hovered { get; } = [];
    /// <summary>The object that has handled the press. It also receives the release.</summary>
    public SceneObject? PressObject { get; set; }
    /// <summary>The <see cref="PressObject"/> at the end of the previous press of the mouse.</summary>
    /// <remarks>Null for a touch, which has an event of its own.</remarks>
    public SceneObject? LastPress { get; set; }
    /// <summary>The object that was hit by the press, whether it handles the press or not.</summary>
    public SceneObject? RawPressObject { get; set; }
    /// <summary>The object that is clicked if the pointer is released on it.</summary>
    public SceneObject? ClickObject { get; set; }
    /// <summary>The object that would handle a drag. Set when the pointer is pressed, before a drag begins.</summary>
    public SceneObject? DragObject { get; set; }

    // ---- State of the gesture ----

    /// <summary>
    /// True if a drag only begins after the pointer has moved by the <see cref="EventSystem.DragThreshold"/>.
    /// </summary>
    /// <remarks>
    /// To begin the drag immediately, set this to false in
    /// <see cref="IInitializePotentialDragHandler.OnInitializePotentialDrag"/>.
    /// </remarks>
    public bool UseDragThreshold { get; set; } = true;
    public bool Dragging { get; set; }
    public bool EligibleForClick { get; set; }
    /// <summary>The <see cref="Clock.UnscaledTime"/> of the press, not of the release.</summary>
    public double ClickTime { get; set; }
    /// <summary>The number of this tap in a series of quick taps at the same position.</summary>
    public int ClickCount { get; set; }
    /// <summary>True after the pointer has left an object, until it is over another one.</summary>
    public bool FullyExited { get; set; }
    /// <summary>Always false.</summary>
    public bool Reentered { get; set; }

    // ---- Details of a pen or a finger; not measured, so they keep their default values: those of a mouse ----

    public float Pressure { get; set; } = 1;
    public float TangentialPressure { get; set; }
    public float AltitudeAngle { get; set; } = MathF.PI / 2;
    public float AzimuthAngle { get; set; }
    public float Twist { get; set; }
    public Vector2 Radius { get; set; }
    public Vector2 RadiusVariance { get; set; }

    public bool IsMoving => Delta != Vector2.Zero;
}
