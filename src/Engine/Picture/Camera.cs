namespace Engine;

/// <summary>What a camera clears before it draws. <see cref="ClearMode.Color"/> also clears the depth.</summary>
public enum ClearMode { Color = 2, Depth = 3, Nothing = 4 }

/// <summary>
/// Renders the world from its position, looking along its +z axis. Cameras draw in the order of their
/// <see cref="Depth"/>, each over the images of the previous ones.
/// </summary>
public class Camera : Component
{
    private static readonly List<Camera> s_all = [];
    private static int s_count;

    private float? _aspect;
    // Number of this camera in the order in which cameras were first enabled.
    private int _order;

    static Camera() => Statics.Resetting += s_all.Clear;

    [Authored] public bool Orthographic { get; set; }
    /// <summary>Half of the visible height of an orthographic camera, in world units.</summary>
    [Authored] public float OrthographicSize { get; set; } = 384;
    /// <summary>Vertical field of view, in degrees.</summary>
    [Authored] public float FieldOfView { get; set; } = 30;
    [Authored] public float Near { get; set; } = 0.3f;
    [Authored] public float Far { get; set; } = 1000;
    [Authored]
    public float Depth
    {
        get;
        set
        {
            field = value;
            if (s_all.Remove(this)) Insert();
        }
    }
    /// <summary>The part of the screen or target that the camera fills, from 0 to 1.</summary>
    [Authored] public Rect Viewport { get; set; } = new(0, 0, 1, 1);
    [Authored] public ClearMode Clear { get; set; } = ClearMode.Color;
    [Authored] public Color Background { get; set; } = new(0.81f, 0.9f, 0.9f);
    [Authored] public LayerMask CullingMask { get; set; } = LayerMask.All;
    [Authored] public bool IsMain { get; set; }
    /// <summary>Only cameras with the value 0, the main display, are drawn on the screen.</summary>
    [Authored] public int TargetDisplay { get; set; }
    [Authored] public RenderTexture? Target { get; set; }

    /// <summary>The enabled camera that is marked as the main one, or null.</summary>
    /// <remarks>If there are several, the one that draws last.</remarks>
    public static Camera? Main => s_all.FindLast(static camera => camera.IsMain);

    /// <summary>
    /// Enabled cameras in drawing order. Those of equal depth keep the order in which they were first enabled, even
    /// after being disabled.
    /// </summary>
    public static IReadOnlyList<Camera> All => s_all;

    /// <summary>Renders one frame to the target immediately, even if the camera is disabled.</summary>
    public void Render() => Painter.Current.Render(this);

    /// <summary>Renders one frame to another target immediately, optionally with another aspect ratio.</summary>
    /// <remarks>Both settings are restored afterwards.</remarks>
    public void Render(RenderTexture? target, float? aspectRatio = null)
    {
        var previous = (Target, _aspect);
        (Target, _aspect) = (target, aspectRatio ?? _aspect);
        Render();
        (Target, _aspect) = previous;
    }

    public Rect PixelRect
    {
        get
        {
            var fullSize = Target != null ? new Vector2(Target.Width, Target.Height) : Display.Main.RenderingSize;
            return new(Viewport.Position * fullSize, Viewport.Size * fullSize);
        }
    }

    /// <summary>Width divided by height of the rendered image, unless another value was set.</summary>
    public float Aspect { get => _aspect ?? PixelRect.Width / Math.Max(1, PixelRect.Height); set => _aspect = value; }

    /// <summary>
    /// Returns the camera that hides the image of this camera at a screen position, or null if there is none.
    /// </summary>
    public Camera? CoveringCameraAt(Vector2 position)
    {
        // A camera hides the image if it draws later, and clears the screen before it draws.
        for (int i = s_all.Count - 1; i >= 0 && s_all[i] != this; i--)
        {
            if (s_all[i] is not { Clear: ClearMode.Color, Target: null, TargetDisplay: 0 } other) continue;
            if (other.PixelRect.Contains(position)) return other;
        }
        return null;
    }

    /// <summary>
    /// Returns whether a layer that this camera has drawn is still visible at a screen position after all later cameras
    /// have drawn.
    /// </summary>
    public bool IsLayerVisibleAt(Vector2 position, int layer)
    {
        // The layer is hidden if a later camera clears the screen there without drawing the same layer again.
        for (int i = s_all.Count - 1; i >= 0 && s_all[i] != this; i--)
        {
            if (s_all[i] is not { Target: null, TargetDisplay: 0 } other) continue;
            if (!other.PixelRect.Contains(position)) continue;
            if (other.CullingMask.Has(layer)) return true;
            if (other.Clear == ClearMode.Color) return false;
        }
        return true;
    }

    /// <summary>Returns whether one camera draws over another.</summary>
    /// <remarks>Null stands for overlays, which are drawn over all cameras.</remarks>
    public static bool IsOver(Camera? camera, Camera? other) =>
        camera is null || other is not null && (camera.Depth, camera._order).CompareTo((other.Depth, other._order)) > 0;

    // ---- Conversions. The z of a screen point is its distance along the view direction ----

    /// <summary>The camera's position, including visual offsets such as shaking.</summary>
    public Vector3 Eye => Transform.VisualPosition;
    public Vector3 ViewDirection => Transform.DirectionToWorld(Vector3.UnitZ);

    public Ray ScreenRay(Vector2 p)
    {
        var offset = (p - PixelRect.Center) / PixelRect.Size * 2;
        if (Orthographic)
        {
            var origin = new Vector3(offset.X * OrthographicSize * Aspect, offset.Y * OrthographicSize, 0);
            return new(Transform.ToWorld(origin), ViewDirection);
        }
        return new(Eye, Transform.DirectionToWorld(new(offset.X * Slope * Aspect, offset.Y * Slope, 1)));
    }

    public Vector3 ScreenToWorld(Vector3 p) =>
        ViewportToWorld(new((p.XY() - PixelRect.Position) / PixelRect.Size, p.Z));

    /// <summary>
    /// Projects a screen position into the world, to the same depth in front of the camera as a reference position.
    /// </summary>
    public Vector3 PointUnder(Vector2 screenPosition, Vector3 reference) =>
        ScreenToWorld(new(screenPosition, WorldToScreen(reference).Z));

    /// <summary>
    /// Returns the point where the view ray through a screen position hits the plane with this z coordinate in the
    /// world. Null if it misses the plane.
    /// </summary>
    public Vector3? PointOnPlane(Vector2 screenPosition, float z)
    {
        var ray = ScreenRay(screenPosition);
        return ray.Intersects(new(Vector3.UnitZ, -z), out float distance) ? ray.At(distance) : null;
    }

    public Vector3 WorldToScreen(Vector3 p)
    {
        var viewportPoint = WorldToViewport(p);
        return new(PixelRect.Position + viewportPoint.XY() * PixelRect.Size, viewportPoint.Z);
    }

    public Vector3 WorldToViewport(Vector3 p)
    {
        var local = Vector3.Transform(p - Eye, Quaternion.Conjugate(Transform.VisualRotation));
        float half = HalfHeight(local.Z);
        return new(local.X / (half * Aspect) / 2 + 0.5f, local.Y / half / 2 + 0.5f, local.Z);
    }

    public Vector3 ViewportToWorld(Vector3 p)
    {
        float half = HalfHeight(p.Z);
        return Eye + Transform.DirectionToWorld(new((p.X * 2 - 1) * half * Aspect, (p.Y * 2 - 1) * half, p.Z));
    }

    /// <summary>Returns the size of one world unit at this position, in pixels.</summary>
    public float PixelsPerUnitAt(Vector3 position) =>
        PixelRect.Height / (2 * Math.Max(1e-6f, HalfHeight(Math.Max(Near, WorldToViewport(position).Z))));

    /// <summary>Returns half of the visible height, in world units, at a distance from the camera.</summary>
    public float HalfHeight(float depth) => Orthographic ? OrthographicSize : depth == 0 ? 1e-6f : Slope * depth;

    private float Slope => MathF.Tan(FieldOfView / 2 * Maths.ToRadians);

    protected internal override void OnEnabled()
    {
        if (_order == 0) _order = ++s_count;
        Insert();
    }

    protected internal override void OnDisabled() => s_all.Remove(this);

    private void Insert()
    {
        int index = s_all.Count;
        while (index > 0 && IsOver(s_all[index - 1], this)) index--;
        s_all.Insert(index, this);
    }
}
