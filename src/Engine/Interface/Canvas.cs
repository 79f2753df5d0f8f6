namespace Engine;

/// <summary>How a canvas is placed: over the whole screen, in front of a camera, or anywhere in the world.</summary>
/// <remarks>The two screen modes also set its size.</remarks>
public enum RenderMode { ScreenOverlay, ScreenCamera, World }

/// <summary>
/// Draws all graphics below it in the hierarchy, merged into few batches. Later children are drawn on top.
/// </summary>
/// <remarks>Canvases are sorted by their sorting layer and order, then by their distance from the camera.</remarks>
public class Canvas : Renderer
{
    private static readonly List<Canvas> s_canvases = [];

    private readonly CanvasBatcher _batcher;
    private Vector2 _fittedSize;

    static Canvas() => Statics.Resetting += s_canvases.Clear;

    public Canvas() => _batcher = new CanvasBatcher(this);

    /// <summary>Updates the layout and the meshes of all canvases immediately.</summary>
    /// <remarks>Otherwise this happens once a frame, before the frame is drawn.</remarks>
    public static void UpdateAll()
    {
        for (int i = 0; i < s_canvases.Count; i++) s_canvases[i].FitToScreen();
        CanvasElements.Run();
        for (int i = 0; i < s_canvases.Count; i++) s_canvases[i]._batcher.Update();
    }

    internal static void Step()
    {
        Graphic.StepFades();
        UpdateAll();
    }

    // ---- Settings ----

    [Authored]
    public RenderMode Mode
    {
        get;
        set
        {
            field = value;
            _fittedSize = default;
            if (HasOwner) Object.InvalidateIsInUI();
            FitToScreen();
        }
    }

    /// <summary>
    /// The camera that draws the canvas, and from which rays are cast to find the graphics under a pointer. Ignored by
    /// an overlay canvas. Null after the camera was destroyed.
    /// </summary>
    [Authored]
    public Camera? Camera
    {
        get => EngineObject.IsMissing(field) ? null : field;
        set
        {
            field = value;
            _fittedSize = default;
            FitToScreen();
        }
    }

    /// <summary>
    /// The distance at which the canvas is placed in front of a perspective camera. In front of an orthographic camera,
    /// the canvas keeps its current distance.
    /// </summary>
    [Authored] public float PlaneDistance { get; set; } = 10;

    internal CanvasBatcher Batcher => _batcher;

    public override Mesh? DrawnMesh => _batcher.Mesh;
    public override bool IsOverlay => Root.Mode == RenderMode.ScreenOverlay;

    protected LayoutRect? Rect => HasOwner ? Transform as LayoutRect : null;

    /// <summary>The outermost canvas that contains this one, or this canvas if it is not nested.</summary>
    /// <remarks>Its mode and camera apply to all canvases inside it.</remarks>
    public Canvas Root => Transform.Parent?.Object.InParents<Canvas>()?.Root ?? this;

    /// <summary>Screen pixels per canvas unit. Text is rasterized at this resolution.</summary>
    public float PixelsPerUnit
    {
        get
        {
            var root = Root;
            float scale = Math.Abs(Transform.WorldScale.Y);
            if (root.Mode == RenderMode.ScreenOverlay) return scale;
            if (root.Camera is not { } camera) return 1;
            float pixels = scale * camera.PixelsPerUnitAt(Transform.Position);
            if (camera.Orthographic) return pixels;
            // Round to a power of the square root of 2. Otherwise, while the camera moves closer, all text would be
            // rasterized again in each frame.
            return MathF.Pow(2, MathF.Round(MathF.Log2(Math.Max(pixels, 1e-6f)) * 2) / 2);
        }
    }

    // ---- Position and size ----

    protected internal override void OnEnabled()
    {
        base.OnEnabled();
        s_canvases.Add(this);
        Object.InvalidateIsInUI();
        FitToScreen();
        Reorder(Transform);
    }

    protected internal override void OnDisabled()
    {
        base.OnDisabled();
        s_canvases.Remove(this);
        Reorder(Transform.Parent);
    }

    /// <summary>
    /// Rebuilds the mesh, because graphics that are anchored to the edges of the canvas move when the canvas is
    /// resized.
    /// </summary>
    protected internal override void OnRectChanged() => _batcher.MarkChanged();

    /// <summary>Fits a screen canvas to the screen or to the view of its camera.</summary>
    /// <remarks>
    /// A world canvas keeps its position and size. A nested canvas is laid out like any other UI element.
    /// </remarks>
    internal void FitToScreen()
    {
        // Skip inactive canvases. A canvas in a template, for example, may still be moved into another canvas, which
        // then determines its size.
        if (!IsActiveAndEnabled || Rect is not { } rect || Mode == RenderMode.World) return;
        if (Mode == RenderMode.ScreenCamera && Camera is null) return;
        if (Transform.Parent?.Object.InParents<Canvas>() is not null) return;
        var pixels = Mode == RenderMode.ScreenOverlay ? Display.Main.RenderingSize : Camera!.PixelRect.Size;
        if (pixels.X <= 0 || pixels.Y <= 0) return;
        float factor = Object.Get<CanvasScaler>() is { Enabled: true } scaler ? scaler.FactorFor(pixels) : 1;
        PlaceOnScreen(rect, pixels, factor);
        if (_fittedSize == pixels / factor) return;
        _fittedSize = pixels / factor;
        rect.Set(rect.AnchorMin, rect.AnchorMax, rect.AnchoredPosition, _fittedSize);
    }

    private void PlaceOnScreen(LayoutRect rect, Vector2 pixels, float factor)
    {
        var position = new Vector3(pixels * rect.Pivot, rect.Position.Z);
        var rotation = Quaternion.Identity;
        float scale = factor;
        if (Mode == RenderMode.ScreenCamera)
        {
            var camera = Camera!;
            float distance = camera.Orthographic ? camera.Transform.ToLocal(rect.Position).Z : PlaneDistance;
            float height = 2 * camera.HalfHeight(distance);
            scale = factor * height / pixels.Y;
            rotation = camera.Transform.VisualRotation;
            var fromCenter = (rect.Pivot - new Vector2(0.5f)) * pixels * height / pixels.Y;
            position = camera.Transform.ToWorld(new Vector3(fromCenter, distance));
        }
        if (!rect.Position.IsAbout(position)) rect.Position = position;
        if (rect.Rotation != rotation) rect.Rotation = rotation;
        if (!rect.LocalScale.IsAbout(new Vector3(scale))) rect.LocalScale = new Vector3(scale);
    }

    /// <summary>
    /// Updates the drawing order of a canvas after an object in it was added, removed, shown, hidden or moved in the
    /// hierarchy.
    /// </summary>
    internal static void Reorder(Transform? changed)
    {
        if (changed?.Object.InParents<Canvas>() is { } canvas) canvas._batcher.IsOrderStale = true;
    }
}

/// <summary>
/// Scales a screen canvas so that its size in canvas units stays close to a reference resolution, whatever the
/// resolution of the screen is.
/// </summary>
public class CanvasScaler : Component
{
    [Authored] public Vector2 ReferenceResolution { get; set; } = new(1024, 768);

    /// <summary>0 keeps the width of the reference resolution, 1 keeps its height.</summary>
    /// <remarks>Values in between are a mix of both.</remarks>
    [Authored] public float Match { get; set; } = 1;

    internal float FactorFor(Vector2 pixels)
    {
        var ratio = pixels / Vector2.Max(ReferenceResolution, Vector2.One);
        return MathF.Pow(ratio.X, 1 - Match) * MathF.Pow(ratio.Y, Match);
    }
}

/// <summary>
/// Fades or disables all controls below it in the hierarchy, or lets pointers pass through them. The settings of nested
/// groups are combined.
/// </summary>
public class CanvasGroup : Component
{
    [Authored] public float Alpha { get; set => Change(ref field, Math.Clamp(value, 0, 1)); } = 1;
    [Authored] public bool Interactable { get; set => Change(ref field, value); } = true;
    [Authored] public bool BlocksRays { get; set => Change(ref field, value); } = true;

    protected internal override void OnEnabled() => NotifyChanged();
    protected internal override void OnDisabled() => NotifyChanged();

    private void Change<T>(ref T current, T value)
    {
        if (EqualityComparer<T>.Default.Equals(current, value)) return;
        current = value;
        if (IsActiveAndEnabled) NotifyChanged();
    }

    private void NotifyChanged()
    {
        Canvas.Reorder(Transform);
        NotifyBelow(Transform);
    }

    private static void NotifyBelow(Transform transform)
    {
        var components = transform.Object.Components;
        for (int i = 0; i < components.Count; i++)
            if (components[i] is IGroupMember member && components[i].IsActiveAndEnabled) member.OnGroupChanged();
            else if (components[i] is Canvas canvas) canvas.Batcher.IsOrderStale = true;
        for (int i = 0; i < transform.ChildCount; i++) NotifyBelow(transform.Child(i));
    }

    /// <summary>Combines the settings of all canvas groups on a transform and its parents.</summary>
    internal static (float Alpha, bool Interactable, bool BlocksRays) Above(Transform? transform)
    {
        var (alpha, interactable, blocks) = (1f, true, true);
        for (; transform is not null; transform = transform.Parent)
            if (transform.Object.Get<CanvasGroup>() is { Enabled: true } group)
            {
                alpha *= group.Alpha;
                interactable &= group.Interactable;
                blocks &= group.BlocksRays;
            }
        return (alpha, interactable, blocks);
    }
}

/// <summary>A component that is notified immediately when a canvas group above it changes.</summary>
internal interface IGroupMember
{
    void OnGroupChanged();
}
