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
    private Canvas? Canvas => Object.Get<Canvas>();

    public override Camera? Camera => Canvas?.Root is { Mode: not RenderMode.ScreenOverlay } root ? root.Camera ?? Engine.Camera.Main : null;

    public override void Raycast(PointerEvent e, List<RayResult> results)
    {
        if (Canvas is not { } canvas || !canvas.IsActiveAndEnabled) return;
        if (!TryMeet(canvas, e.Position, out var at, out float distance)) return;
        var graphics = canvas.Picture.Graphics;
        for (int i = graphics.Count - 1; i >= 0; i--)
        {
            var graphic = graphics[i];
            if (!IsMet(graphic, at) && !(graphic.Reach > 0 && IsNear(graphic, at, graphics))) continue;
            if (graphic.Clip is { } clip && !clip.Contains(at) || !CanvasGroup.Above(graphic.Transform).BlocksRays) continue;
            results.Add(new RayResult(graphic.Object, this, distance, results.Count, i, 0, 0, canvas.SortingLayer, canvas.SortingOrder,
                at, -canvas.Transform.Forward, e.Position, 0));
        }
    }

    private static bool IsMet(Graphic graphic, Vector3 at) =>
        graphic.ReceivesRays && graphic.IsActiveAndEnabled && graphic.Transform.WorldScale is not ({ X: 0 } or { Y: 0 }) && graphic.IsHit(graphic.Transform.ToLocal(at).XY());

    private static bool IsNear(Graphic graphic, Vector3 at, IReadOnlyList<Graphic> all)
    {
        if (!graphic.ReceivesRays || !graphic.IsActiveAndEnabled || graphic.Transform.WorldScale is { X: 0 } or { Y: 0 } || !graphic.IsWithinReach(graphic.Transform.ToLocal(at).XY())) return false;
        foreach (var other in all)
            if (!ReferenceEquals(other, graphic) && IsMet(other, at) && IsNeighbour(other, graphic, at)) return false;
        return true;
    }

    /// <summary>Any control is one, also in another row. What lies behind the middle of the graphic, too, is its background.</summary>
    private static bool IsNeighbour(Graphic other, Graphic graphic, Vector3 at)
    {
        if (other.Reach > 0 && ReferenceEquals(other.Transform.Parent, graphic.Transform.Parent)) return true;
        return other.Clip?.Contains(at) != false && CanvasGroup.Above(other.Transform).BlocksRays && !IsMet(other, graphic.Transform.ToWorld(new(graphic.Rect.Rect.Center, 0)))
            && (Events.HandlerAbove(other.Object, EventKind.PointerDown) ?? Events.HandlerAbove(other.Object, EventKind.PointerClick)) is { } control && !graphic.Transform.IsChildOf(control.Transform);
    }

    /// <summary>The point of the canvas's plane under a screen point.</summary>
    private bool TryMeet(Canvas canvas, Vector2 position, out Vector3 at, out float distance)
    {
        distance = canvas.Transform.Position.Z;
        at = new Vector3(position, distance);
        if (canvas.Root.Mode == RenderMode.ScreenOverlay) return true;
        if (Camera is not { } camera || !camera.PixelRect.Contains(position)) return false;
        var ray = camera.ScreenRay(position);
        var normal = canvas.Transform.Forward;
        if (!ray.Meets(new Plane(normal, -Vector3.Dot(normal, canvas.Transform.Position)), out distance)) return false;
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
