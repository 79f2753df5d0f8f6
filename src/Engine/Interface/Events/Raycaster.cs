namespace Engine;

/// <summary>Finds the objects under a pointer.</summary>
/// <remarks>The event system runs all enabled raycasters, at most once for each pointer and frame.</remarks>
public abstract class Raycaster : Component
{
    private static readonly List<Raycaster> s_enabled = [];

    static Raycaster() => Statics.Resetting += s_enabled.Clear;

    internal static IReadOnlyList<Raycaster> All => s_enabled;

    /// <summary>The camera from which rays are cast.</summary>
    /// <remarks>Null for an overlay canvas, which is drawn above all cameras.</remarks>
    public abstract Camera? Camera { get; }

    /// <summary>Adds all objects that the pointer hits within the view of the camera.</summary>
    public abstract void Raycast(PointerEvent e, List<RayResult> results);

    protected internal override void OnEnabled() => s_enabled.Add(this);
    protected internal override void OnDisabled() => s_enabled.Remove(this);
}

/// <summary>Finds the graphics of a canvas that are under the pointer.</summary>
/// <remarks>Has to be on the same object as the canvas.</remarks>
public class CanvasRaycaster : Raycaster
{
    internal Canvas? Canvas => Object.Get<Canvas>();

    public override Camera? Camera =>
        Canvas?.Root is { Mode: not RenderMode.ScreenOverlay } root ? root.Camera ?? Engine.Camera.Main : null;

    public override void Raycast(PointerEvent e, List<RayResult> results)
    {
        if (Canvas is not { IsActiveAndEnabled: true } canvas) return;
        if (!TryProject(canvas, e.Position, out var position, out float distance)) return;
        var graphics = canvas.Batcher.Graphics;
        for (int i = graphics.Count - 1; i >= 0; i--)
        {
            var graphic = graphics[i];
            if (!IsHit(graphic, position) && !IsHitByMargin(graphic, position, graphics)) continue;
            results.Add(new RayResult(
                graphic.Object, this, distance, results.Count, i, 0, 0,
                canvas.SortingLayer, canvas.SortingOrder, position, -canvas.Transform.Forward, e.Position, 0));
        }
    }

    private static bool IsHit(Graphic graphic, Vector3 position) =>
        CanBeHit(graphic)
        && graphic.IsHit(graphic.Transform.ToLocal(position).XY())
        && IsUnobstructed(graphic, position);

    /// <summary>
    /// Returns whether a position is within the touch margin of a graphic, and not on a neighbouring graphic that takes
    /// precedence.
    /// </summary>
    private static bool IsHitByMargin(Graphic graphic, Vector3 position, IReadOnlyList<Graphic> all)
    {
        if (graphic.TouchMargin <= 0 || !CanBeHit(graphic)) return false;
        if (!graphic.IsWithinTouchMargin(graphic.Transform.ToLocal(position).XY())) return false;
        if (!IsUnobstructed(graphic, position)) return false;
        for (int i = 0; i < all.Count; i++)
            if (all[i] != graphic && IsHit(all[i], position) && IsNeighbour(all[i], graphic)) return false;
        return true;
    }

    /// <summary>
    /// Returns whether a touch beside <paramref name="graphic"/>, but within its touch margin, belongs to
    /// <paramref name="other"/> instead.
    /// </summary>
    /// <remarks>
    /// The other graphic only takes the touch if it can be pressed itself, and is not merely the background of
    /// <paramref name="graphic"/>.
    /// </remarks>
    private static bool IsNeighbour(Graphic other, Graphic graphic)
    {
        bool canBePressed = other.TouchMargin > 0
            || Events.ControlAbove(other.Object) is { } control && !graphic.Transform.IsChildOf(control.Transform);
        if (!canBePressed) return false;
        var center = graphic.Transform.ToWorld(new(graphic.Rect.Rect.Center, 0));
        return !other.IsHit(other.Transform.ToLocal(center).XY());
    }

    private static bool CanBeHit(Graphic graphic) =>
        graphic.ReceivesRays
        && graphic.IsActiveAndEnabled
        && graphic.Transform.WorldScale is not ({ X: 0 } or { Y: 0 });
    private static bool IsUnobstructed(Graphic graphic, Vector3 position) =>
        graphic.Clip?.Contains(position) != false && CanvasGroup.Above(graphic.Transform).BlocksRays;

    /// <summary>Projects a screen position onto the plane of the canvas.</summary>
    /// <remarks>Returns false if the canvas is not visible there.</remarks>
    private bool TryProject(Canvas canvas, Vector2 screenPosition, out Vector3 position, out float distance)
    {
        distance = canvas.Transform.Position.Z;
        position = new Vector3(screenPosition, distance);
        if (canvas.Root.Mode == RenderMode.ScreenOverlay) return true;
        if (Camera is not { } camera || !camera.PixelRect.Contains(screenPosition)) return false;
        if (!camera.IsLayerVisibleAt(screenPosition, canvas.Object.Layer)) return false;
        var ray = camera.ScreenRay(screenPosition);
        var normal = canvas.Transform.DirectionToWorld(Vector3.UnitZ);
        if (!ray.Intersects(new Plane(normal, -Vector3.Dot(normal, canvas.Transform.VisualPosition)), out distance))
            return false;
        position = ray.At(distance);
        return true;
    }
}

/// <summary>Finds objects with colliders under the pointer.</summary>
/// <remarks>The rays start at the camera on the same object or, if there is none, at the main camera.</remarks>
public class ColliderRaycaster : Raycaster
{
    private readonly Hit[] _hits = new Hit[32];

    /// <summary>The layers that pointers can hit.</summary>
    [Authored] public LayerMask Mask { get; set; } = Physics.DefaultMask;

    public override Camera? Camera => Object.Get<Camera>() ?? Engine.Camera.Main;

    public override void Raycast(PointerEvent e, List<RayResult> results)
    {
        if (Camera is not { } camera || !camera.PixelRect.Contains(e.Position)) return;
        int count = Physics.RaycastAll(camera.ScreenRay(e.Position), _hits, camera.Far, Mask);
        for (int i = 0; i < count; i++)
        {
            var hit = _hits[i];
            results.Add(new RayResult(
                hit.Collider.Object, this, hit.Distance, results.Count, 0, 0, 0, 0, 0,
                hit.Point, hit.Normal, e.Position, 0));
        }
    }
}
