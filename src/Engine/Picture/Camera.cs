namespace Engine;

public enum ClearMode { Color = 2, Depth = 3, Nothing = 4 }

/// <summary>
/// Shows the world from its place, along its +z. Cameras draw in the order of their depth, each over the one before.
/// </summary>
public class Camera : Component
{
    private static readonly List<Camera> all = [];
    private static int count;

    private float? aspect;
    private int number;

    static Camera() => Statics.Resetting += all.Clear;

    [Authored] public bool Orthographic { get; set; }
    /// <summary>Half of the height that an orthographic camera sees.</summary>
    [Authored] public float OrthographicSize { get; set; } = 384;
    /// <summary>Degrees, from bottom to top.</summary>
    [Authored] public float FieldOfView { get; set; } = 30;
    [Authored] public float Near { get; set; } = 0.3f;
    [Authored] public float Far { get; set; } = 1000;
    [Authored] public float Depth
    {
        get;
        set
        {
            field = value;
            if (all.Remove(this)) Insert();
        }
    }
    /// <summary>The part of the screen that it fills, 0 to 1.</summary>
    [Authored] public Rect Viewport { get; set; } = new(0, 0, 1, 1);
    [Authored] public ClearMode Clear { get; set; } = ClearMode.Color;
    [Authored] public Color Background { get; set; } = new(0.81f, 0.9f, 0.9f);
    [Authored] public LayerMask CullingMask { get; set; } = LayerMask.All;
    [Authored] public bool IsMain { get; set; }
    [Authored] public int TargetDisplay { get; set; }
    [Authored] public RenderTexture? Target { get; set; }

    /// <summary>Of those that are on and marked as the main one, that which is drawn over the others.</summary>
    public static Camera? Main => all.FindLast(static camera => camera.IsMain);

    /// <summary>Those that are on, by depth; equal ones in the order in which they came. Who rests for a while has its old place afterwards.</summary>
    public static IReadOnlyList<Camera> All => all;

    /// <summary>Draws once, now, into its target; also while it is off.</summary>
    public void Render() => Painter.Current.Render(this);

    /// <summary>Draws once, now, into another target, maybe in another shape; afterwards it has its own ones again.</summary>
    public void Render(RenderTexture? into, float? shape = null)
    {
        var own = (Target, aspect);
        (Target, aspect) = (into, shape ?? aspect);
        Render();
        (Target, aspect) = own;
    }

    public Rect PixelRect
    {
        get
        {
            var whole = Target != null ? new Vector2(Target.Width, Target.Height) : Display.Main.RenderingSize;
            return new(Viewport.Position * whole, Viewport.Size * whole);
        }
    }

    /// <summary>Width to height of its picture, unless somebody sets it.</summary>
    public float Aspect { get => aspect ?? PixelRect.Width / Math.Max(1, PixelRect.Height); set => aspect = value; }

    /// <summary>Who is drawn over it there and clears the screen first, so that nothing of its picture is left.</summary>
    public Camera? CoveringCameraAt(Vector2 place)
    {
        for (int i = all.Count - 1; i >= 0 && all[i] != this; i--)
            if (all[i] is { Clear: ClearMode.Color, Target: null, TargetDisplay: 0 } over && over.PixelRect.Contains(place)) return over;
        return null;
    }

    /// <summary>What it shows of a layer there is not lost: whoever is drawn over it and clears the screen first would have to show that, too.</summary>
    public bool IsLayerVisibleAt(Vector2 place, int layer)
    {
        for (int i = all.Count - 1; i >= 0 && all[i] != this; i--)
        {
            if (all[i] is not { Target: null, TargetDisplay: 0 } over || !over.PixelRect.Contains(place)) continue;
            if (over.CullingMask.Has(layer)) return true;
            if (over.Clear == ClearMode.Color) return false;
        }
        return true;
    }

    /// <summary>Whose picture is drawn over that of the other one. What has no camera lies over all that cameras see.</summary>
    public static bool IsOver(Camera? one, Camera? other) => one is null || other is not null && (one.Depth, one.number).CompareTo((other.Depth, other.number)) > 0;

    // ---- Conversions; the depth of a screen point is its distance along the view ----

    /// <summary>From where it looks, also while it is shaken.</summary>
    public Vector3 Eye => Transform.VisualPosition;
    public Vector3 ViewDirection => Transform.DirectionToWorld(Vector3.UnitZ);

    public Ray ScreenRay(Vector2 p)
    {
        var at = (p - PixelRect.Center) / PixelRect.Size * 2;
        if (Orthographic) return new(Transform.ToWorld(new(at.X * OrthographicSize * Aspect, at.Y * OrthographicSize, 0)), ViewDirection);
        return new(Eye, Transform.DirectionToWorld(new(at.X * Slope * Aspect, at.Y * Slope, 1)));
    }

    public Vector3 ScreenToWorld(Vector3 p) => ViewportToWorld(new((p.XY() - PixelRect.Position) / PixelRect.Size, p.Z));

    /// <summary>What a screen point shows as far away as that place is.</summary>
    public Vector3 PointUnder(Vector2 finger, Vector3 place) => ScreenToWorld(new(finger, WorldToScreen(place).Z));

    /// <summary>Where it lies on the upright sheet at that z, in which flat things lie and move; none where the camera does not see that.</summary>
    public Vector3? PointOnPlane(Vector2 finger, float z) => ScreenRay(finger) is var ray && ray.Intersects(new(Vector3.UnitZ, -z), out float distance) ? ray.At(distance) : null;

    public Vector3 WorldToScreen(Vector3 p)
    {
        var seen = WorldToViewport(p);
        return new(PixelRect.Position + seen.XY() * PixelRect.Size, seen.Z);
    }

    public Vector3 WorldToViewport(Vector3 p)
    {
        var seen = Vector3.Transform(p - Eye, Quaternion.Conjugate(Transform.VisualRotation));
        float half = HalfHeight(seen.Z);
        return new(seen.X / (half * Aspect) / 2 + 0.5f, seen.Y / half / 2 + 0.5f, seen.Z);
    }

    public Vector3 ViewportToWorld(Vector3 p)
    {
        float half = HalfHeight(p.Z);
        return Eye + Transform.DirectionToWorld(new((p.X * 2 - 1) * half * Aspect, (p.Y * 2 - 1) * half, p.Z));
    }

    /// <summary>How many pixels one unit has that is seen from the front at that place.</summary>
    public float PixelsPerUnitAt(Vector3 place) => PixelRect.Height / (2 * Math.Max(1e-6f, HalfHeight(Math.Max(Near, WorldToViewport(place).Z))));

    /// <summary>From the middle of the picture to its upper edge, in units that far before the camera.</summary>
    public float HalfHeight(float depth) => Orthographic ? OrthographicSize : depth == 0 ? 1e-6f : Slope * depth;

    private float Slope => MathF.Tan(FieldOfView / 2 * Maths.ToRadians);

    protected internal override void OnEnabled()
    {
        if (number == 0) number = ++count;
        Insert();
    }

    protected internal override void OnDisabled() => all.Remove(this);

    private void Insert()
    {
        int place = all.Count;
        while (place > 0 && IsOver(all[place - 1], this)) place--;
        all.Insert(place, this);
    }
}
