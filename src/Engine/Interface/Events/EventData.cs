namespace Engine;

/// <summary>What an event brings to its handlers.</summary>
public class EventData(EventSystem? system = null)
{
    public EventSystem? System { get; } = system;

    /// <summary>A handler has taken it; others may look and leave it alone.</summary>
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

/// <summary>An arrow key was pressed, or a stick pushed.</summary>
public sealed class MoveEvent(EventSystem? system = null) : EventData(system)
{
    public MoveDirection Direction { get; set; } = MoveDirection.None;
}

public enum PointerButton { Left, Right, Middle }

/// <summary>What a ray from a pointer met.</summary>
public record struct RayResult(
    SceneObject? Object, Raycaster? Raycaster, float Distance, float Index, int Depth, int SortingGroupId, int SortingGroupOrder,
    int SortingLayer, int SortingOrder, Vector3 WorldPosition, Vector3 WorldNormal, Vector2 ScreenPosition, int DisplayIndex)
{
    public readonly bool IsValid => !EngineObject.IsMissing(Object) && !EngineObject.IsMissing(Raycaster);

    /// <summary>Whether a part of a screen is seen before something else that lies under the same finger, and keeps it from that.</summary>
    /// <param name="viewer">In whose picture the other thing is, at that distance.</param>
    public readonly bool Covers(SceneObject thing, Camera? viewer, float distance)
    {
        if (!IsValid || Raycaster is not CanvasRaycaster { Canvas: { } canvas }) return false;
        // Its own face, or a label that it carries, is part of it; but not a button.
        if (Object!.Transform.IsChildOf(thing.Transform)) return Events.ControlAbove(Object) is { } control && control != thing && control.Transform.IsChildOf(thing.Transform);
        var sheet = thing.InParents<Canvas>();
        if (sheet == canvas) return Object.Transform.ComesAfter(thing.Transform);
        if (Raycaster.Camera != viewer) return Camera.IsOver(Raycaster.Camera, viewer);
        var face = sheet ?? thing.InChildren<Renderer>();
        if (face is Canvas or { SharedMaterial.IsTransparent: true }) return canvas.IsOver(face, viewer);
        // What hangs unseen before the lens has the fingers that nobody else wants.
        return Distance < distance || face is null && viewer is not null && thing.Transform.IsChildOf(viewer.Transform);
    }
}

/// <summary>A finger or the mouse. One and the same from its press to its release.</summary>
public sealed class PointerEvent(EventSystem? system = null) : EventData(system)
{
    /// <summary>The mouse's buttons have -1, -2 and -3, a finger has its own number.</summary>
    public int PointerId { get; set; }
    public PointerButton Button { get; set; }

    // ---- Where it is, in pixels from the lower left ----

    public Vector2 Position { get; set; }
    public Vector2 Delta { get; set; }
    public Vector2 PressPosition { get; set; }
    public Vector2 ScrollDelta { get; set; }
    public Vector3 WorldPosition { get; set; }
    public Vector3 WorldNormal { get; set; }

    public RayResult CurrentRay { get; set; }
    public RayResult PressRay { get; set; }
    public Camera? PressCamera => PressRay.Raycaster is { } raycaster && !EngineObject.IsMissing(raycaster) ? raycaster.Camera : null;

    // ---- Who has to do with it ----

    /// <summary>The innermost object under it.</summary>
    public SceneObject? EnterObject { get; set; }
    /// <summary>All objects that it is in, the innermost first.</summary>
    public List<SceneObject> Hovered { get; } = [];
    /// <summary>Who took the press, and will hear of the release.</summary>
    public SceneObject? PressObject { get; set; }
    public SceneObject? LastPress { get; set; }
    /// <summary>What was met by the press, whether it handles it or not.</summary>
    public SceneObject? RawPressObject { get; set; }
    public SceneObject? ClickObject { get; set; }
    public SceneObject? DragObject { get; set; }

    // ---- How far it has come ----

    /// <summary>A drag begins some way from the press. Who wants it at once clears this when told of a possible drag.</summary>
    public bool UseDragThreshold { get; set; } = true;
    public bool Dragging { get; set; }
    public bool EligibleForClick { get; set; }
    public double ClickTime { get; set; }
    public int ClickCount { get; set; }
    public bool FullyExited { get; set; }
    public bool Reentered { get; set; }

    // ---- What a pen or a finger tells beside its place; a mouse leaves it as it is ----

    public float Pressure { get; set; } = 1;
    public float TangentialPressure { get; set; }
    public float AltitudeAngle { get; set; } = MathF.PI / 2;
    public float AzimuthAngle { get; set; }
    public float Twist { get; set; }
    public Vector2 Radius { get; set; }
    public Vector2 RadiusVariance { get; set; }

    public bool IsMoving => Delta != Vector2.Zero;
}
