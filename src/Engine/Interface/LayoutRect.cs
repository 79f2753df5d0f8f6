namespace Engine;

/// <summary>
/// A rectangle whose place and size follow from its parent's. The anchors name a part of the parent (0 to 1 each way); the rectangle keeps its
/// distances from it, whatever size the parent takes on. Its place is that of its pivot.
/// </summary>
public class LayoutRect : Transform
{
    private const int MostRounds = 10;

    private Vector2 anchorMin = new(0.5f), anchorMax = new(0.5f), pivot = new(0.5f);
    private Vector2 anchoredPosition, sizeDelta = new(100), size;
    private float depth;
    private bool isFitted, isTelling, hasChangedAgain;

    /// <summary>It waits to be laid out.</summary>
    internal bool IsMarked { get; set; }

    // ---- What it is given ----

    [Authored] public Vector2 AnchorMin { get => anchorMin; set => Set(value, anchorMax, anchoredPosition, sizeDelta); }
    [Authored] public Vector2 AnchorMax { get => anchorMax; set => Set(anchorMin, value, anchoredPosition, sizeDelta); }

    /// <summary>The point of the rectangle that is held in place. Moving it moves the picture, not the anchored position.</summary>
    [Authored] public Vector2 Pivot
    {
        get => pivot;
        set
        {
            if (pivot == value) return;
            pivot = value;
            MarkMoved();
            TellComponents();
        }
    }

    /// <summary>The pivot as seen from the same point of the anchors.</summary>
    [Authored] public Vector2 AnchoredPosition { get => anchoredPosition; set => Set(anchorMin, anchorMax, value, sizeDelta); }

    /// <summary>How much larger it is than its part of the parent: its size, when the anchors meet in a point.</summary>
    [Authored] public Vector2 SizeDelta { get => sizeDelta; set => Set(anchorMin, anchorMax, anchoredPosition, value); }

    [Authored] public float Depth
    {
        get => depth;
        set
        {
            if (depth == value) return;
            depth = value;
            MarkMoved();
        }
    }

    public Vector3 AnchoredPosition3
    {
        get => new(anchoredPosition, depth);
        set
        {
            AnchoredPosition = value.XY();
            Depth = value.Z;
        }
    }

    /// <summary>Its lower left corner as seen from the lower left anchor.</summary>
    public Vector2 OffsetMin
    {
        get => anchoredPosition - sizeDelta * pivot;
        set => SetOffsets(value, OffsetMax);
    }

    public Vector2 OffsetMax
    {
        get => anchoredPosition + sizeDelta * (Vector2.One - pivot);
        set => SetOffsets(OffsetMin, value);
    }

    /// <summary>Spreads it over its parent, with so much free room at the left, bottom, right and top.</summary>
    [Authored] public Vector4 Fill
    {
        get => new(OffsetMin, -OffsetMax.X, -OffsetMax.Y);
        set
        {
            Vector2 min = new(value.X, value.Y), max = new(-value.Z, -value.W);
            Set(Vector2.Zero, Vector2.One, min + (max - min) * pivot, max - min);
        }
    }

    private void SetOffsets(Vector2 min, Vector2 max) => Set(anchorMin, anchorMax, min + (max - min) * pivot, max - min);

    /// <summary>All at once: whoever listens hears of it once.</summary>
    public void Set(Vector2 anchorMin, Vector2 anchorMax, Vector2 anchoredPosition, Vector2 sizeDelta)
    {
        if (this.anchorMin == anchorMin && this.anchorMax == anchorMax && this.anchoredPosition == anchoredPosition && this.sizeDelta == sizeDelta) return;
        (this.anchorMin, this.anchorMax, this.anchoredPosition, this.sizeDelta) = (anchorMin, anchorMax, anchoredPosition, sizeDelta);
        MarkMoved();
        Refit();
    }

    /// <summary>Gives it a size along one axis (0 is x) without moving its anchors.</summary>
    public void SetSize(int axis, float to)
    {
        var delta = sizeDelta;
        delta[axis] = to - ParentSize[axis] * (anchorMax[axis] - anchorMin[axis]);
        SizeDelta = delta;
    }

    // ---- What follows ----

    public LayoutRect? ParentRect => Parent as LayoutRect;

    /// <summary>In its own space, where the pivot lies at zero.</summary>
    public Rect Rect => new(-pivot * Size, Size);

    public Vector2 Size
    {
        get
        {
            if (isFitted) return size;
            isFitted = true;
            return size = WorkOutSize();
        }
    }

    private Vector2 ParentSize => ParentRect?.Size ?? Vector2.Zero;

    private Vector2 WorkOutSize() => ParentSize * (anchorMax - anchorMin) + sizeDelta;

    /// <summary>In the world: lower left, upper left, upper right, lower right.</summary>
    public void Corners(Span<Vector3> four)
    {
        var rect = Rect;
        four[0] = ToWorld(new(rect.XMin, rect.YMin, 0));
        four[1] = ToWorld(new(rect.XMin, rect.YMax, 0));
        four[2] = ToWorld(new(rect.XMax, rect.YMax, 0));
        four[3] = ToWorld(new(rect.XMax, rect.YMin, 0));
    }

    /// <summary>
    /// The point of a rectangle's plane under a point of the screen, in the rectangle's own space. Without a camera it lies on an overlay, which is
    /// measured in pixels.
    /// </summary>
    public static bool ScreenToLocal(LayoutRect rect, Vector2 screen, Camera? camera, out Vector2 local)
    {
        local = default;
        if (IsMissing(camera))
        {
            local = rect.ToLocal(new Vector3(screen, rect.Position.Z)).XY();
            return true;
        }
        var ray = camera.ScreenRay(screen);
        var normal = rect.DirectionToWorld(Vector3.UnitZ);
        if (!ray.Intersects(new Plane(normal, -Vector3.Dot(normal, rect.VisualPosition)), out float distance)) return false;
        local = rect.ToLocal(ray.At(distance)).XY();
        return true;
    }

    protected override Vector3 GetLocalPosition() => new(AnchorPoint + anchoredPosition, depth);

    protected override void SetLocalPosition(Vector3 value) => (anchoredPosition, depth) = (value.XY() - AnchorPoint, value.Z);

    /// <summary>Where the anchored position counts from, in the parent's space.</summary>
    private Vector2 AnchorPoint
    {
        get
        {
            if (ParentRect is not { } parent) return Vector2.Zero;
            return parent.Size * (anchorMin + (anchorMax - anchorMin) * pivot - parent.pivot);
        }
    }

    internal override void CopyLocalFrom(Transform other)
    {
        base.CopyLocalFrom(other);
        if (other is not LayoutRect rect) return;
        (anchorMin, anchorMax, pivot) = (rect.anchorMin, rect.anchorMax, rect.pivot);
        (anchoredPosition, sizeDelta, depth) = (rect.anchoredPosition, rect.sizeDelta, rect.depth);
    }

    // ---- Who hears of it ----

    protected override void OnParentChanged()
    {
        Refit();
        Layout.Mark(this);
    }

    protected override void OnChildrenChanged()
    {
        Layout.Mark(this);
        Canvas.Reorder(this);
    }

    protected internal override void OnEnabled() => Layout.Mark(this);
    protected internal override void OnDisabled() => Layout.Mark(this);

    /// <summary>Its numbers or its parent's size have changed.</summary>
    private void Refit()
    {
        var before = size;
        bool wasFitted = isFitted;
        size = WorkOutSize();
        isFitted = true;
        if (wasFitted && size == before) return;
        for (int i = 0; i < ChildCount; i++) (Child(i) as LayoutRect)?.Refit();
        TellComponents();
    }

    /// <summary>Whoever is told may change the rectangle again, and is then told again, until nothing changes any more.</summary>
    private void TellComponents()
    {
        hasChangedAgain = true;
        if (isTelling || !Object.ActiveInHierarchy) return;
        isTelling = true;
        for (int round = 0; hasChangedAgain; round++)
        {
            hasChangedAgain = false;
            if (round == MostRounds)
            {
                Log.WarnOnce($"\"{Name}\": its size is changed each time that it has changed; it stays as it is now");
                break;
            }
            for (int i = 0; i < Object.Components.Count; i++) Object.Components[i].CallRectChanged();
        }
        isTelling = false;
    }
}
