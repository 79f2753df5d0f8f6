namespace Engine;

/// <summary>A screen canvas lies over everything, or before one camera, and takes its size from there; one in the world stays where it is put.</summary>
public enum RenderMode { ScreenOverlay, ScreenCamera, World }

/// <summary>
/// The sheet that widgets lie on. It gathers all that is drawn below it into few meshes, in the order of the tree: later children lie on top.
/// Canvases lie over each other by their sorting order, then by their depth.
/// </summary>
public class Canvas : Renderer
{
    private static readonly List<Canvas> canvases = [];

    private readonly CanvasBatcher picture;
    private Vector2 fittedTo;

    static Canvas() => Statics.Resetting += canvases.Clear;

    public Canvas() => picture = new CanvasBatcher(this);

    /// <summary>Brings the layout and the picture of every canvas up to date now, not only before the next frame is drawn.</summary>
    public static void UpdateAll()
    {
        for (int i = 0; i < canvases.Count; i++) canvases[i].FitToScreen();
        CanvasElements.Run();
        for (int i = 0; i < canvases.Count; i++) canvases[i].picture.Update();
    }

    internal static void Step()
    {
        Graphic.StepFades();
        UpdateAll();
    }

    // ---- Settings ----

    [Authored] public RenderMode Mode
    {
        get;
        set
        {
            field = value;
            fittedTo = default;
            if (HasOwner) Object.InvalidateIsOnScreen();
            FitToScreen();
        }
    }

    /// <summary>The one that sees it, and through which pointers reach it; none for an overlay, and once it is gone.</summary>
    [Authored] public Camera? Camera
    {
        get => EngineObject.IsMissing(field) ? null : field;
        set
        {
            field = value;
            fittedTo = default;
            FitToScreen();
        }
    }

    /// <summary>How far before a perspective camera it lies.</summary>
    [Authored] public float PlaneDistance { get; set; } = 10;

    internal CanvasBatcher Batcher => picture;

    public override Mesh? DrawnMesh => picture.Mesh;
    public override bool IsOverlay => Root.Mode == RenderMode.ScreenOverlay;

    protected LayoutRect? Rect => HasOwner ? Transform as LayoutRect : null;

    /// <summary>The outermost canvas that holds it: the mode and the camera are that one's.</summary>
    public Canvas Root => Transform.Parent?.Object.InParents<Canvas>()?.Root ?? this;

    /// <summary>Pixels of the screen to one unit of the canvas: letters are drawn at the size in which they are seen.</summary>
    public float PixelsPerUnit
    {
        get
        {
            var root = Root;
            float scale = Math.Abs(Transform.WorldScale.Y);
            if (root.Mode == RenderMode.ScreenOverlay) return scale;
            if (root.Camera is not { } camera) return 1;
            float seen = scale * camera.PixelsPerUnitAt(Transform.Position);
            if (camera.Orthographic) return seen;
            // A walk towards it must not draw all letters anew at each step.
            return MathF.Pow(2, MathF.Round(MathF.Log2(Math.Max(seen, 1e-6f)) * 2) / 2);
        }
    }

    // ---- Its place ----

    protected internal override void OnEnabled()
    {
        base.OnEnabled();
        canvases.Add(this);
        Object.InvalidateIsOnScreen();
        FitToScreen();
        Reorder(Transform);
    }

    protected internal override void OnDisabled()
    {
        base.OnDisabled();
        canvases.Remove(this);
        Reorder(Transform.Parent);
    }

    /// <summary>What hangs on its edges has moved with them.</summary>
    protected internal override void OnRectChanged() => picture.MarkChanged();

    /// <summary>
    /// A screen canvas fills the picture of its camera. One that is changed to the world keeps what it had. One that is not shown yet, as in a template,
    /// may still come to lie in another, which then says where.
    /// </summary>
    internal void FitToScreen()
    {
        if (!IsActiveAndEnabled || Rect is not { } rect || Mode == RenderMode.World || Mode == RenderMode.ScreenCamera && Camera is null || Transform.Parent?.Object.InParents<Canvas>() is not null) return;
        var pixels = Mode == RenderMode.ScreenOverlay ? Display.Main.RenderingSize : Camera!.PixelRect.Size;
        if (pixels.X <= 0 || pixels.Y <= 0) return;
        float factor = Object.Get<CanvasScaler>() is { Enabled: true } scaler ? scaler.FactorFor(pixels) : 1;
        PlaceOnScreen(rect, pixels, factor);
        if (fittedTo == pixels / factor) return;
        fittedTo = pixels / factor;
        rect.Set(rect.AnchorMin, rect.AnchorMax, rect.AnchoredPosition, fittedTo);
    }

    private void PlaceOnScreen(LayoutRect rect, Vector2 pixels, float factor)
    {
        var (place, turn, scale) = (new Vector3(pixels * rect.Pivot, rect.Position.Z), Quaternion.Identity, factor);
        if (Mode == RenderMode.ScreenCamera)
        {
            var camera = Camera!;
            float away = camera.Orthographic ? camera.Transform.ToLocal(rect.Position).Z : PlaneDistance;
            float height = 2 * camera.HalfHeight(away);
            scale = factor * height / pixels.Y;
            turn = camera.Transform.VisualRotation;
            place = camera.Transform.ToWorld(new Vector3((rect.Pivot - new Vector2(0.5f)) * pixels * height / pixels.Y, away));
        }
        if (!rect.Position.IsAbout(place)) rect.Position = place;
        if (rect.Rotation != turn) rect.Rotation = turn;
        if (!rect.LocalScale.IsAbout(new Vector3(scale))) rect.LocalScale = new Vector3(scale);
    }

    /// <summary>Something was added, removed, shown, hidden or moved in the tree there.</summary>
    internal static void Reorder(Transform? at)
    {
        if (at?.Object.InParents<Canvas>() is { } canvas) canvas.picture.IsOrderStale = true;
    }
}

/// <summary>Lets a screen canvas keep about the size of a reference picture, whatever the screen has.</summary>
public class CanvasScaler : Component
{
    [Authored] public Vector2 ReferenceResolution { get; set; } = new(1024, 768);

    /// <summary>0 keeps the width of the reference, 1 its height; between them a mix.</summary>
    [Authored] public float Match { get; set; } = 1;

    internal float FactorFor(Vector2 pixels)
    {
        var ratio = pixels / Vector2.Max(ReferenceResolution, Vector2.One);
        return MathF.Pow(ratio.X, 1 - Match) * MathF.Pow(ratio.Y, Match);
    }
}

/// <summary>Fades, switches off or lets pointers through a whole tree. Groups within groups add up.</summary>
public class CanvasGroup : Component
{
    [Authored] public float Alpha { get; set => Change(ref field, Math.Clamp(value, 0, 1)); } = 1;
    [Authored] public bool Interactable { get; set => Change(ref field, value); } = true;
    [Authored] public bool BlocksRays { get; set => Change(ref field, value); } = true;

    protected internal override void OnEnabled() => Tell();
    protected internal override void OnDisabled() => Tell();

    private void Change<T>(ref T part, T to)
    {
        if (EqualityComparer<T>.Default.Equals(part, to)) return;
        part = to;
        if (IsActiveAndEnabled) Tell();
    }

    private void Tell()
    {
        Canvas.Reorder(Transform);
        TellBelow(Transform);
    }

    private static void TellBelow(Transform at)
    {
        var parts = at.Object.Components;
        for (int i = 0; i < parts.Count; i++)
            if (parts[i] is IGroupMember member && parts[i].IsActiveAndEnabled) member.OnGroupChanged();
            else if (parts[i] is Canvas canvas) canvas.Batcher.IsOrderStale = true;
        for (int i = 0; i < at.ChildCount; i++) TellBelow(at.Child(i));
    }

    /// <summary>What all groups above an object make of it.</summary>
    internal static (float Alpha, bool Interactable, bool BlocksRays) Above(Transform? at)
    {
        var (alpha, interactable, blocks) = (1f, true, true);
        for (; at is not null; at = at.Parent)
            if (at.Object.Get<CanvasGroup>() is { Enabled: true } group)
            {
                alpha *= group.Alpha;
                interactable &= group.Interactable;
                blocks &= group.BlocksRays;
            }
        return (alpha, interactable, blocks);
    }
}

/// <summary>Must know at once when a group above it changes.</summary>
internal interface IGroupMember
{
    void OnGroupChanged();
}
