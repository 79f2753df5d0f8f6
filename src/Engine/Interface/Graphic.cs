namespace Engine;

/// <summary>Base class of everything that a canvas draws within a rectangle.</summary>
/// <remarks>
/// Each graphic is drawn with the product of two colours: its own <see cref="Color"/>, and the <see cref="Tint"/>,
/// which shows the state of a control.
/// </remarks>
public abstract class Graphic : Component, ILayoutSource
{
    private static readonly List<Graphic> s_fading = [];

    private readonly VertexList _mesh = new();
    private Color _color = Color.White;
    private Color _fadeFrom, _fadeTo;
    private float _fadeSeconds, _fadeAge;
    private bool _fadeIgnoresTimeScale;

    /// <summary>True if content or code has set the colour.</summary>
    /// <remarks>
    /// When a graphic is copied, setting the colour of the copy changes this flag. The correct value is copied
    /// afterwards, because fields are copied after properties.
    /// </remarks>
    [Authored] private protected bool HasColor;

    // Set by the canvas batcher
    internal int DrawnVersion;
    internal bool HasMoved;
    internal float GroupAlpha = 1;
    internal ClippingArea? Clip;

    static Graphic() => Statics.Resetting += s_fading.Clear;

    // ---- Settings ----

    [Authored]
    public virtual Color Color
    {
        get => _color;
        set
        {
            if (HasColor && _color.Equals(value)) return;
            (_color, HasColor) = (value, true);
            MarkDirty();
        }
    }

    /// <summary>
    /// The alpha of the <see cref="Color"/>. Setting only the alpha does not make an image without a sprite visible:
    /// its colour has to be set.
    /// </summary>
    public float Alpha
    {
        get => _color.A;
        set
        {
            if (_color.A == value) return;
            _color = _color.WithAlpha(value);
            MarkDirty();
        }
    }

    /// <summary>A custom material. Null for the default one.</summary>
    [Authored]
    public virtual Material? Material
    {
        get;
        set
        {
            field = value;
            MarkDirty();
        }
    }

    /// <summary>If true, the graphic receives the touches on it, and the graphics behind it don't.</summary>
    [Authored] public virtual bool ReceivesRays { get; set; } = true;

    /// <summary>
    /// Touches up to this many canvas units outside of the graphic still hit it, unless they hit a neighbour. This
    /// helps young players to hit small controls.
    /// </summary>
    [Authored] public virtual float TouchMargin { get; set; }

    public LayoutRect Rect => Transform as LayoutRect ?? throw new InvalidOperationException($"\"{Name}\" has no layout rectangle, which every Graphic needs.");

    /// <summary>The nearest canvas above this graphic, which draws it. Null if there is none.</summary>
    public Canvas? Canvas => Object.InParents<Canvas>();

    public virtual Texture? Texture => null;

    // ---- Tint ----

    /// <summary>The graphic is drawn in its own colour, multiplied by this one.</summary>
    public Color Tint { get; private set; } = Color.White;

    /// <summary>Fades the tint to another colour.</summary>
    /// <remarks>With 0 seconds, or while the graphic is inactive, the tint changes immediately.</remarks>
    public virtual void CrossFade(Color to, float seconds, bool ignoreTimeScale = true, bool withAlpha = true)
    {
        if (!withAlpha) to = to.WithAlpha(Tint.A);
        (_fadeFrom, _fadeTo, _fadeSeconds, _fadeAge, _fadeIgnoresTimeScale) = (Tint, to, seconds, 0, ignoreTimeScale);
        bool isFading = s_fading.Contains(this);
        if (seconds <= 0 || Tint == to || !IsActiveAndEnabled)
        {
            if (isFading) s_fading.Remove(this);
            Tint = to;
            Canvas?.Batcher.MarkChanged();
        }
        else if (!isFading) s_fading.Add(this);
    }

    internal static void StepFades()
    {
        for (int i = s_fading.Count - 1; i >= 0; i--)
        {
            var graphic = s_fading[i];
            if (graphic.IsGone || graphic.StepFade()) s_fading.RemoveAt(i);
        }
    }

    private bool StepFade()
    {
        _fadeAge += _fadeIgnoresTimeScale ? Clock.UnscaledDelta : Clock.Delta;
        Tint = Color.Lerp(_fadeFrom, _fadeTo, _fadeAge / _fadeSeconds);
        Canvas?.Batcher.MarkChanged();
        return _fadeAge >= _fadeSeconds;
    }

    // ---- Shape ----

    /// <summary>Marks the mesh as out of date. It is rebuilt before the next frame is drawn.</summary>
    public virtual void MarkDirty()
    {
        IsMeshStale = true;
        if (IsActiveAndEnabled) Canvas?.Batcher.MarkChanged();
    }

    /// <summary>Adds the triangles of this graphic to a list, in the local space of its rectangle.</summary>
    public abstract void BuildMesh(VertexList into);

    internal bool IsMeshStale { get; private set; } = true;
    /// <summary>
    /// True for text, which is rebuilt when the number of pixels per canvas unit changes, and aligned to whole pixels
    /// while it doesn't move.
    /// </summary>
    internal virtual bool HasText => false;

    internal Box MeshBounds { get; private set; }

    internal VertexList Mesh
    {
        get
        {
            if (!IsMeshStale) return _mesh;
            _mesh.Clear();
            Guard.Run(true, this, static graphic => ((Graphic)graphic).BuildMesh(((Graphic)graphic)._mesh));
            IsMeshStale = false;
            MeshBounds = _mesh.Measure();
            return _mesh;
        }
    }

    // ---- Lifecycle ----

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

    /// <summary>Returns whether a point in local space hits the graphic. Masks are checked separately.</summary>
    public virtual bool IsHit(Vector2 point) => Rect.Rect.Contains(point);

    internal bool IsWithinTouchMargin(Vector2 point)
    {
        if (TouchMargin <= 0) return false;
        var rect = Rect.Rect;
        return Vector2.DistanceSquared(point, Vector2.Clamp(point, rect.Min, rect.Max)) <= TouchMargin * TouchMargin;
    }
}
