namespace Engine;

/// <summary>Finds what lies under a pointer. The event system asks all that are enabled, once for each pointer and frame.</summary>
public abstract class Raycaster : Component
{
    private static readonly List<Raycaster> enabled = [];

    static Raycaster() => Statics.Resetting += enabled.Clear;

    internal static IReadOnlyList<Raycaster> All => enabled;

    /// <summary>The one through which it looks; none for what lies over all cameras.</summary>
    public abstract Camera? Camera { get; }

    /// <summary>Appends what the pointer meets within the camera's picture.</summary>
    public abstract void Raycast(PointerEvent e, List<RayResult> results);

    protected internal override void OnEnabled() => enabled.Add(this);
    protected internal override void OnDisabled() => enabled.Remove(this);
}

/// <summary>Finds the graphics of the canvas on the same object.</summary>
public class CanvasRaycaster : Raycaster
{
    internal Canvas? Canvas => Object.Get<Canvas>();

    public override Camera? Camera => Canvas?.Root is { Mode: not RenderMode.ScreenOverlay } root ? root.Camera ?? Engine.Camera.Main : null;

    public override void Raycast(PointerEvent e, List<RayResult> results)
    {
        if (Canvas is not { IsActiveAndEnabled: true } canvas) return;
        if (!TryMeet(canvas, e.Position, out var at, out float distance)) return;
        var graphics = canvas.Batcher.Graphics;
        for (int i = graphics.Count - 1; i >= 0; i--)
        {
            var graphic = graphics[i];
            if (!IsMet(graphic, at) && !IsNear(graphic, at, graphics)) continue;
            results.Add(new RayResult(graphic.Object, this, distance, results.Count, i, 0, 0, canvas.SortingLayer, canvas.SortingOrder,
                at, -canvas.Transform.Forward, e.Position, 0));
        }
    }

    private static bool IsMet(Graphic graphic, Vector3 at) => IsFelt(graphic) && graphic.IsHit(graphic.Transform.ToLocal(at).XY()) && IsOpen(graphic, at);

    /// <summary>Beside it, where nothing else is meant.</summary>
    private static bool IsNear(Graphic graphic, Vector3 at, IReadOnlyList<Graphic> all)
    {
        if (graphic.TouchMargin <= 0 || !IsFelt(graphic) || !graphic.IsWithinTouchMargin(graphic.Transform.ToLocal(at).XY()) || !IsOpen(graphic, at)) return false;
        for (int i = 0; i < all.Count; i++)
            if (all[i] != graphic && IsMet(all[i], at) && IsNeighbour(all[i], graphic)) return false;
        return true;
    }

    /// <summary>What can be pressed itself. What also lies behind the middle of the graphic is its ground.</summary>
    private static bool IsNeighbour(Graphic other, Graphic graphic) =>
        (other.TouchMargin > 0 || Events.ControlAbove(other.Object) is { } control && !graphic.Transform.IsChildOf(control.Transform))
        && !other.IsHit(other.Transform.ToLocal(graphic.Transform.ToWorld(new(graphic.Rect.Rect.Center, 0))).XY());

    private static bool IsFelt(Graphic graphic) => graphic.ReceivesRays && graphic.IsActiveAndEnabled && graphic.Transform.WorldScale is not ({ X: 0 } or { Y: 0 });
    private static bool IsOpen(Graphic graphic, Vector3 at) => graphic.Clip?.Contains(at) != false && CanvasGroup.Above(graphic.Transform).BlocksRays;

    /// <summary>The point of the canvas's plane under a screen point.</summary>
    private bool TryMeet(Canvas canvas, Vector2 position, out Vector3 at, out float distance)
    {
        distance = canvas.Transform.Position.Z;
        at = new Vector3(position, distance);
        if (canvas.Root.Mode == RenderMode.ScreenOverlay) return true;
        if (Camera is not { } camera || !camera.PixelRect.Contains(position) || !camera.IsLayerVisibleAt(position, canvas.Object.Layer)) return false;
        var ray = camera.ScreenRay(position);
        var normal = canvas.Transform.DirectionToWorld(Vector3.UnitZ);
        if (!ray.Intersects(new Plane(normal, -Vector3.Dot(normal, canvas.Transform.VisualPosition)), out distance)) return false;
        at = ray.At(distance);
        return true;
    }
}

/// <summary>Finds solid things, through the camera on the same object.</summary>
public class ColliderRaycaster : Raycaster
{
    private readonly Hit[] hits = new Hit[32];

    /// <summary>Which layers pointers meet.</summary>
    [Authored] public LayerMask Mask { get; set; } = Physics.DefaultMask;

    public override Camera? Camera => Object.Get<Camera>() ?? Engine.Camera.Main;

    public override void Raycast(PointerEvent e, List<RayResult> results)
    {
        if (Camera is not { } camera || !camera.PixelRect.Contains(e.Position)) return;
        int count = Physics.RaycastAll(camera.ScreenRay(e.Position), hits, camera.Far, Mask);
        for (int i = 0; i < count; i++)
            results.Add(new RayResult(hits[i].Collider.Object, this, hits[i].Distance, results.Count, 0, 0, 0, 0, 0, hits[i].Point, hits[i].Normal, e.Position, 0));
    }
}
