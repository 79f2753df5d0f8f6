namespace Engine;

/// <summary>
/// A rectangle whose position and size depend on its parent. The position of the transform is that of the pivot.
/// </summary>
/// <remarks>
/// The anchors define an area of the parent. When the parent is resized, the rectangle keeps its distances from the
/// edges of this area.
/// </remarks>
public class LayoutRect : Transform
{
    private const int MaxRounds = 10;

    private Vector2 _anchorMin = new(0.5f), _anchorMax = new(0.5f), _pivot = new(0.5f);
    private Vector2 _anchoredPosition, _sizeDelta = new(100), _size;
    private float _depth;
    private bool _isSizeValid, _isNotifying, _hasChangedAgain;

    /// <summary>
    /// True while the layout of this rectangle is waiting for an update, so that the update is not requested twice.
    /// </summary>
    internal bool IsMarked { get; set; }

    // ---- Settings ----

    /// <summary>
    /// Lower left corner of the area in the parent, from (0, 0) at the parent's lower left corner to (1, 1) at its
    /// upper right one.
    /// </summary>
    [Authored] public Vector2 AnchorMin { get => _anchorMin; set => Set(value, _anchorMax, _anchoredPosition, _sizeDelta); }
    [Authored] public Vector2 AnchorMax { get => _anchorMax; set => Set(_anchorMin, value, _anchoredPosition, _sizeDelta); }

    /// <summary>
    /// The point of the rectangle to which <see cref="AnchoredPosition"/> refers, from (0, 0) at the lower left corner
    /// to (1, 1) at the upper right one.
    /// </summary>
    /// <remarks>If the pivot changes, the anchored position stays the same, so the rectangle moves.</remarks>
    [Authored]
    public Vector2 Pivot
    {
        get => _pivot;
        set
        {
            if (_pivot == value) return;
            _pivot = value;
            MarkMoved();
            NotifyComponents();
        }
    }

    /// <summary>
    /// Position of the rectangle relative to the area between its anchors, measured at the <see cref="Pivot"/>.
    /// </summary>
    /// <remarks>
    /// If the pivot is in the centre, this is the vector from the centre of the area between the anchors to the centre
    /// of the rectangle.
    /// </remarks>
    [Authored] public Vector2 AnchoredPosition { get => _anchoredPosition; set => Set(_anchorMin, _anchorMax, value, _sizeDelta); }

    /// <summary>
    /// Difference between the size of the rectangle and that of the area between its anchors. If the anchors are equal,
    /// this is the size of the rectangle.
    /// </summary>
    [Authored] public Vector2 SizeDelta { get => _sizeDelta; set => Set(_anchorMin, _anchorMax, _anchoredPosition, value); }

    /// <summary>The z coordinate of the local position.</summary>
    [Authored]
    public float Depth
    {
        get => _depth;
        set
        {
            if (_depth == value) return;
            _depth = value;
            MarkMoved();
        }
    }

    public Vector3 AnchoredPosition3
    {
        get => new(_anchoredPosition, _depth);
        set
        {
            AnchoredPosition = value.XY();
            Depth = value.Z;
        }
    }

    /// <summary>Position of the lower left corner, relative to <see cref="AnchorMin"/>.</summary>
    public Vector2 OffsetMin
    {
        get => _anchoredPosition - _sizeDelta * _pivot;
        set => SetOffsets(value, OffsetMax);
    }

    public Vector2 OffsetMax
    {
        get => _anchoredPosition + _sizeDelta * (Vector2.One - _pivot);
        set => SetOffsets(OffsetMin, value);
    }

    /// <summary>Stretches the rectangle over its parent, with these margins: left, bottom, right, top.</summary>
    [Authored]
    public Vector4 Fill
    {
        get => new(OffsetMin, -OffsetMax.X, -OffsetMax.Y);
        set
        {
            Vector2 min = new(value.X, value.Y), max = new(-value.Z, -value.W);
            Set(Vector2.Zero, Vector2.One, min + (max - min) * _pivot, max - min);
        }
    }

    private void SetOffsets(Vector2 min, Vector2 max) =>
        Set(_anchorMin, _anchorMax, min + (max - min) * _pivot, max - min);

    /// <summary>Sets all four values together, so that components are notified only once.</summary>
    public void Set(Vector2 anchorMin, Vector2 anchorMax, Vector2 anchoredPosition, Vector2 sizeDelta)
    {
        bool hasSameAnchors = _anchorMin == anchorMin && _anchorMax == anchorMax;
        if (hasSameAnchors && _anchoredPosition == anchoredPosition && _sizeDelta == sizeDelta) return;
        (_anchorMin, _anchorMax, _anchoredPosition, _sizeDelta) = (anchorMin, anchorMax, anchoredPosition, sizeDelta);
        MarkMoved();
        UpdateSize();
    }

    /// <summary>Sets the size along one axis (0 is x) without changing the anchors.</summary>
    public void SetSize(int axis, float size)
    {
        var delta = _sizeDelta;
        delta[axis] = size - ParentSize[axis] * (_anchorMax[axis] - _anchorMin[axis]);
        SizeDelta = delta;
    }

    // ---- Derived values ----

    public LayoutRect? ParentRect => Parent as LayoutRect;

    /// <summary>The rectangle in its own local space, where the pivot is at zero.</summary>
    public Rect Rect => new(-_pivot * Size, Size);

    public Vector2 Size
    {
        get
        {
            if (_isSizeValid) return _size;
            _isSizeValid = true;
            return _size = ComputeSize();
        }
    }

    private Vector2 ParentSize => ParentRect?.Size ?? Vector2.Zero;

    private Vector2 ComputeSize() => ParentSize * (_anchorMax - _anchorMin) + _sizeDelta;

    /// <summary>Writes the four corners in world space: lower left, upper left, upper right, lower right.</summary>
    public void Corners(Span<Vector3> corners)
    {
        var rect = Rect;
        corners[0] = ToWorld(new(rect.XMin, rect.YMin, 0));
        corners[1] = ToWorld(new(rect.XMin, rect.YMax, 0));
        corners[2] = ToWorld(new(rect.XMax, rect.YMax, 0));
        corners[3] = ToWorld(new(rect.XMax, rect.YMin, 0));
    }

    /// <summary>
    /// Converts a screen position to the local space of a rectangle. Returns false if the view ray through this
    /// position doesn't hit the plane of the rectangle.
    /// </summary>
    /// <param name="camera">Null for an overlay canvas, where world units are pixels.</param>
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
        if (!ray.Intersects(new Plane(normal, -Vector3.Dot(normal, rect.VisualPosition)), out float distance))
            return false;
        local = rect.ToLocal(ray.At(distance)).XY();
        return true;
    }

    protected override Vector3 GetLocalPosition() => new(AnchorPoint + _anchoredPosition, _depth);

    protected override void SetLocalPosition(Vector3 value) =>
        (_anchoredPosition, _depth) = (value.XY() - AnchorPoint, value.Z);

    /// <summary>The point at which <see cref="AnchoredPosition"/> is zero, in the parent's local space.</summary>
    private Vector2 AnchorPoint
    {
        get
        {
            if (ParentRect is not { } parent) return Vector2.Zero;
            return parent.Size * (_anchorMin + (_anchorMax - _anchorMin) * _pivot - parent._pivot);
        }
    }

    internal override void CopyLocalFrom(Transform other)
    {
        base.CopyLocalFrom(other);
        if (other is not LayoutRect rect) return;
        (_anchorMin, _anchorMax, _pivot) = (rect._anchorMin, rect._anchorMax, rect._pivot);
        (_anchoredPosition, _sizeDelta, _depth) = (rect._anchoredPosition, rect._sizeDelta, rect._depth);
    }

    // ---- Notifications ----

    protected override void OnParentChanged()
    {
        UpdateSize();
        Layout.Mark(this);
    }

    protected override void OnChildrenChanged()
    {
        Layout.Mark(this);
        Canvas.Reorder(this);
    }

    protected internal override void OnEnabled() => Layout.Mark(this);
    protected internal override void OnDisabled() => Layout.Mark(this);

    /// <summary>Recomputes the size after the settings or the parent's size have changed.</summary>
    /// <remarks>Notifies children and components if the size is different.</remarks>
    private void UpdateSize()
    {
        var oldSize = _size;
        bool wasSizeValid = _isSizeValid;
        _size = ComputeSize();
        _isSizeValid = true;
        if (wasSizeValid && _size == oldSize) return;
        for (int i = 0; i < ChildCount; i++) (Child(i) as LayoutRect)?.UpdateSize();
        NotifyComponents();
    }

    /// <summary>Notifies all components of a change.</summary>
    /// <remarks>If one of them changes the rectangle again, all are notified again, until nothing changes.</remarks>
    private void NotifyComponents()
    {
        _hasChangedAgain = true;
        if (_isNotifying || !Object.ActiveInHierarchy) return;
        _isNotifying = true;
        for (int round = 0; _hasChangedAgain; round++)
        {
            _hasChangedAgain = false;
            if (round == MaxRounds)
            {
                Log.WarnOnce($"\"{Name}\": its components change the rectangle again after each change; the size stays as it is now");
                break;
            }
            for (int i = 0; i < Object.Components.Count; i++) Object.Components[i].CallRectChanged();
        }
        _isNotifying = false;
    }
}
