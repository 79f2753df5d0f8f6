namespace Engine;

/// <summary>
/// Something that a canvas draws within a rectangle. Its colour belongs to it; the tint over it is what controls fade when they are touched.
/// </summary>
public abstract class Graphic : Component, ILayoutSource
{
    private static readonly List<Graphic> fading = [];

    private readonly VertexList mesh = new();
    private Color color = Color.White;
    private Color fadeFrom, fadeTo;
    private float fadeSeconds, fadeAge;
    private bool fadeIgnoresTimeScale;

    static Graphic() => Statics.Resetting += fading.Clear;

    // ---- Settings ----

    [Authored] public virtual Color Color
    {
        get => color;
        set
        {
            if (HasColor && color.Equals(value)) return;
            (color, HasColor) = (value, true);
            MarkDirty();
        }
    }

    /// <summary>Content or code has given it one. A copy takes this over after the colour, which alone would count as given.</summary>
    [Authored] private protected bool HasColor;

    /// <summary>That of its colour. Who only fades it gives it none.</summary>
    public float Alpha
    {
        get => color.A;
        set
        {
            if (color.A == value) return;
            color = color.WithAlpha(value);
            MarkDirty();
        }
    }

    /// <summary>In place of the usual one, for a look of its own.</summary>
    [Authored] public virtual Material? Material
    {
        get;
        set
        {
            field = value;
            MarkDirty();
        }
    }

    /// <summary>Pointers meet it, and do not reach what lies below.</summary>
    [Authored] public virtual bool ReceivesRays { get; set; } = true;

    /// <summary>How far beyond its edges pointers still meet it, where they meet no neighbour: small things are for small hands, too.</summary>
    [Authored] public virtual float TouchMargin { get; set; }

    public LayoutRect Rect => Transform as LayoutRect ?? throw new InvalidOperationException($"\"{Name}\" needs a layout rectangle to be drawn in");

    /// <summary>The canvas that draws it.</summary>
    public Canvas? Canvas => Object.InParents<Canvas>();

    public virtual Texture? Texture => null;

    // ---- Tint ----

    /// <summary>Multiplies the colour.</summary>
    public Color Tint { get; private set; } = Color.White;

    /// <summary>Changes the tint over some time; in 0 seconds at once.</summary>
    public virtual void CrossFade(Color to, float seconds, bool ignoreTimeScale = true, bool withAlpha = true)
    {
        if (!withAlpha) to = to.WithAlpha(Tint.A);
        (fadeFrom, fadeTo, fadeSeconds, fadeAge, fadeIgnoresTimeScale) = (Tint, to, seconds, 0, ignoreTimeScale);
        bool isFading = fading.Contains(this);
        if (seconds <= 0 || Tint == to || !IsActiveAndEnabled)
        {
            if (isFading) fading.Remove(this);
            Tint = to;
            Canvas?.Batcher.MarkChanged();
        }
        else if (!isFading) fading.Add(this);
    }

    internal static void StepFades()
    {
        for (int i = fading.Count - 1; i >= 0; i--)
        {
            var graphic = fading[i];
            if (graphic.IsGone || graphic.StepFade()) fading.RemoveAt(i);
        }
    }

    private bool StepFade()
    {
        fadeAge += fadeIgnoresTimeScale ? Clock.UnscaledDelta : Clock.Delta;
        Tint = Color.Lerp(fadeFrom, fadeTo, fadeAge / fadeSeconds);
        Canvas?.Batcher.MarkChanged();
        return fadeAge >= fadeSeconds;
    }

    // ---- Shape ----

    /// <summary>Its triangles are built anew before the next picture.</summary>
    public virtual void MarkDirty()
    {
        IsMeshStale = true;
        if (IsActiveAndEnabled) Canvas?.Batcher.MarkChanged();
    }

    /// <summary>Adds its triangles, in the space of its rectangle.</summary>
    public abstract void BuildMesh(VertexList into);

    internal bool IsMeshStale { get; private set; } = true;
    /// <summary>Built for a certain number of pixels to a unit, and laid on whole ones while it rests.</summary>
    internal virtual bool HasText => false;

    internal Box MeshBounds { get; private set; }

    internal VertexList Mesh
    {
        get
        {
            if (!IsMeshStale) return mesh;
            mesh.Clear();
            Guard.Run(true, this, static graphic => ((Graphic)graphic).BuildMesh(((Graphic)graphic).mesh));
            IsMeshStale = false;
            MeshBounds = mesh.Measure();
            return mesh;
        }
    }

    // ---- What its canvas notes down about it ----

    internal int DrawnVersion;
    internal bool HasMoved;
    internal float GroupAlpha = 1;
    internal ClippingArea? Clip;

    // ---- Life ----

    protected internal override void OnEnabled()
    {
        MarkDirty();
        Canvas.Reorder(Transform);
        MarkLayout();
    }

    protected internal override void OnDisabled()
    {
        Canvas.Reorder(Transform);
        MarkLayout();
    }

    protected internal override void OnRectChanged() => MarkDirty();

    // ---- Layout ----

    protected void MarkLayout()
    {
        if (HasOwner && Transform is LayoutRect rect) Layout.Mark(rect);
    }

    public virtual void CalculateLayoutInputHorizontal() { }
    public virtual void CalculateLayoutInputVertical() { }
    public virtual LayoutSizes SizesAlong(int axis) => LayoutSizes.Unset;
    public virtual int LayoutPriority => 0;

    /// <summary>Whether a point in its own space meets it. Masks have been asked already.</summary>
    public virtual bool IsHit(Vector2 point) => Rect.Rect.Contains(point);

    internal bool IsWithinTouchMargin(Vector2 point)
    {
        if (TouchMargin <= 0) return false;
        var rect = Rect.Rect;
        return Vector2.DistanceSquared(point, Vector2.Clamp(point, rect.Min, rect.Max)) <= TouchMargin * TouchMargin;
    }
}
