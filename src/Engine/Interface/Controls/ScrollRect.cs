namespace Engine;

/// <summary>
/// What happens when content is moved beyond its end: it stays there, springs back, or is stopped at the end.
/// </summary>
public enum ScrollMovement { Unrestricted, Elastic, Clamped }

/// <summary>
/// Shows a part of its content, which can be larger than the visible area. The content can be dragged or moved with the
/// mouse wheel.
/// </summary>
/// <remarks>
/// Normalized positions range from 0 at the left or lower end of the content to 1 at the right or upper end.
/// </remarks>
public class ScrollRect : Component,
    IInitializePotentialDragHandler, IBeginDragHandler, IDragHandler, IEndDragHandler, IScrollHandler
{
    private const float MinSpeed = 1;                          // units per second; content that is slower stops

    private Vector2 _velocity, _dragStartPointer, _dragStartContentPosition, _lastContentPosition, _reportedPosition;
    private Rect _reportedBounds;
    private bool _isUpdatingScrollbars;
    private int? _draggingPointer;                             // the first finger that is dragged on the list

    // ---- Settings ----

    [Authored] public virtual LayoutRect? Content { get; set; }
    /// <summary>The area in which the content is visible. If null, the rectangle of this object is used.</summary>
    [Authored] public virtual LayoutRect? Viewport { get; set; }
    [Authored] public virtual bool Horizontal { get; set; } = true;
    [Authored] public virtual bool Vertical { get; set; } = true;
    [Authored] public virtual ScrollMovement Movement { get; set; } = ScrollMovement.Elastic;
    /// <summary>
    /// Approximate time that elastic content takes to spring back after it was dragged too far, in seconds.
    /// </summary>
    [Authored] public virtual float Elasticity { get; set; } = 0.1f;
    /// <summary>True if the content keeps moving after a drag.</summary>
    [Authored] public virtual bool Inertia { get; set; } = true;
    /// <summary>The fraction of its speed that gliding content still has after one second, from 0 to 1.</summary>
    [Authored] public virtual float Deceleration { get; set; } = 0.135f;
    /// <summary>How far the content moves per notch of the mouse wheel, in viewport units.</summary>
    [Authored] public virtual float ScrollSensitivity { get; set; } = 40;
    [Authored] public virtual Scrollbar? HorizontalScrollbar { get; set; }
    [Authored] public virtual Scrollbar? VerticalScrollbar { get; set; }
    /// <summary>Called after the content was scrolled, with its normalized position on both axes.</summary>
    [Authored] public virtual Listeners<Vector2> Changed { get; set; } = new();

    /// <summary>Speed of the content, in viewport units per second.</summary>
    public virtual Vector2 Velocity { get => _velocity; set => _velocity = value; }

    public LayoutRect View => IsMissing(Viewport) ? (LayoutRect)Transform : Viewport;

    // ---- Position ----

    /// <summary>The bounding box of the content in the viewport's local space.</summary>
    public Box ContentBounds
    {
        get
        {
            var bounds = Bounds;
            return new Box(new Vector3(bounds.Center, 0), new Vector3(bounds.Size, 0));
        }
    }

    private Rect Bounds
    {
        get
        {
            if (IsMissing(Content)) return default;
            var toView = Content.LocalToWorldWithoutOffset * View.WorldToLocal;
            var whole = new Box(new(Content.Rect.Center, 0), new(Content.Size, 0)).Transformed(toView);
            return Rect.Between(whole.Min.XY(), whole.Max.XY());
        }
    }

    public Vector2 NormalizedPosition
    {
        get => new(HorizontalNormalized, VerticalNormalized);
        set
        {
            SetNormalizedPosition(value.X, 0);
            SetNormalizedPosition(value.Y, 1);
        }
    }

    public float HorizontalNormalized { get => PositionAlong(0); set => SetNormalizedPosition(value, 0); }
    public float VerticalNormalized { get => PositionAlong(1); set => SetNormalizedPosition(value, 1); }

    private float PositionAlong(int axis)
    {
        var (content, view) = (Bounds, View.Rect);
        float hidden = content.Size[axis] - view.Size[axis];
        if (hidden <= 0.01f) return view.Position[axis] > content.Position[axis] ? 1 : 0;
        return (view.Position[axis] - content.Position[axis]) / hidden;
    }

    /// <summary>
    /// Moves the content immediately along one axis (0 is x), and ends any motion along this axis. Content that fits
    /// into the viewport stays where it is.
    /// </summary>
    public virtual void SetNormalizedPosition(float value, int axis)
    {
        if (IsMissing(Content) || float.IsNaN(value)) return;
        // Updates the size of the content, if rows were added in this frame.
        Layout.Flush();
        var (content, view) = (Bounds, View.Rect);
        float hidden = content.Size[axis] - view.Size[axis];
        if (hidden <= 0.01f) return;
        float step = view.Position[axis] - value * hidden - content.Position[axis];
        if (Math.Abs(step) <= 0.01f) return;
        var before = Content.AnchoredPosition;
        MoveContent(axis == 0 ? new Vector2(step, 0) : new Vector2(0, step));
        _velocity[axis] = 0;
        // If the player is dragging the content at the moment, continue from the new position, and don't count this
        // jump as speed.
        var jump = Content.AnchoredPosition - before;
        _dragStartContentPosition += jump;
        _lastContentPosition += jump;
    }

    private void MoveContent(Vector2 step)
    {
        if (step == Vector2.Zero) return;
        // Convert the step from the units of the viewport to those of the content's parent, which may have another
        // scale.
        var content = Content!;
        if (content.ParentRect is { } parent && parent != View)
        {
            var origin = parent.ToLocal(View.ToWorld(Vector3.Zero));
            step = (parent.ToLocal(View.ToWorld(new Vector3(step, 0))) - origin).XY();
        }
        content.AnchoredPosition += step;
    }

    // ---- Events ----

    /// <summary>False also while the finger skips: the content glides on in the meantime.</summary>
    private bool IsDragged => _draggingPointer is { } pointer && !Input.IsLifted(pointer);

    public virtual void OnInitializePotentialDrag(PointerEvent e)
    {
        _velocity = Vector2.Zero;
        Input.AllowSkips(e.PointerId);
    }

    public virtual void OnBeginDrag(PointerEvent e)
    {
        if (!IsActiveAndEnabled || IsMissing(Content) || IsDragged) return;
        // Begin where the pointer was in the last frame. If frames are slow, a quick swipe may be half over by now, and
        // all of it should count.
        if (!LayoutRect.ScreenToLocal(View, e.Position - e.Delta, e.PressCamera, out _dragStartPointer)) return;
        _dragStartContentPosition = Content!.AnchoredPosition;
        _draggingPointer = e.PointerId;
    }

    public virtual void OnDrag(PointerEvent e)
    {
        if (IsMissing(Content) || _draggingPointer != e.PointerId) return;
        if (!LayoutRect.ScreenToLocal(View, e.Position, e.PressCamera, out var pointer)) return;
        var offset = pointer - _dragStartPointer;
        var step = _dragStartContentPosition + offset - Content.AnchoredPosition;
        if (!Horizontal) step.X = 0;
        if (!Vertical) step.Y = 0;
        if (Movement != ScrollMovement.Unrestricted)
        {
            var over = Overshoot(step);
            step += over;
            if (Movement == ScrollMovement.Elastic)
                step -= new Vector2(RubberBand(over.X, View.Size.X), RubberBand(over.Y, View.Size.Y));
        }
        Content.AnchoredPosition += step;
    }

    public virtual void OnEndDrag(PointerEvent e)
    {
        if (_draggingPointer == e.PointerId) _draggingPointer = null;
    }

    public virtual void OnScroll(PointerEvent e)
    {
        if (!IsActiveAndEnabled || IsMissing(Content)) return;
        var scroll = e.ScrollDelta * ScrollSensitivity;
        float sideways = Vertical || scroll.X != 0 ? scroll.X : scroll.Y;
        var step = new Vector2(Horizontal ? -sideways : 0, Vertical ? -scroll.Y : 0);
        if (Movement != ScrollMovement.Unrestricted) step += Overshoot(step);
        MoveContent(step);
        _velocity = Vector2.Zero;
    }

    /// <summary>
    /// Returns how far elastic content moves beyond its end in a drag: less and less, and never farther than the size
    /// of the view.
    /// </summary>
    private static float RubberBand(float over, float viewSize) =>
        viewSize <= 0 ? 0 : (1 - 1 / (Math.Abs(over) * 0.55f / viewSize + 1)) * viewSize * Math.Sign(over);

    /// <summary>
    /// Returns how far the content has to be moved back after a movement by <paramref name="step"/>, so that no gap
    /// remains between its end and the edge of the view. Zero if there is no such gap.
    /// </summary>
    private Vector2 Overshoot(Vector2 step)
    {
        var (content, view) = (Bounds, View.Rect);
        return new Vector2(Horizontal ? Along(0) : 0, Vertical ? Along(1) : 0);

        float Along(int axis)
        {
            float min = content.Position[axis] + step[axis], max = min + content.Size[axis];
            float low = view.Position[axis], high = low + view.Size[axis];
            // Short content is aligned to the left or to the top.
            if (content.Size[axis] <= view.Size[axis]) return axis == 0 ? low - min : high - max;
            return min > low ? low - min : max < high ? high - max : 0;
        }
    }

    // ---- Updates ----

    protected internal override void OnEnabled()
    {
        if (!IsMissing(HorizontalScrollbar)) HorizontalScrollbar.Changed.Add(FollowHorizontalScrollbar);
        if (!IsMissing(VerticalScrollbar)) VerticalScrollbar.Changed.Add(FollowVerticalScrollbar);
    }

    protected internal override void OnDisabled()
    {
        if (!IsMissing(HorizontalScrollbar)) HorizontalScrollbar.Changed.Remove(FollowHorizontalScrollbar);
        if (!IsMissing(VerticalScrollbar)) VerticalScrollbar.Changed.Remove(FollowVerticalScrollbar);
        _draggingPointer = null;
        _velocity = Vector2.Zero;
    }

    private void FollowHorizontalScrollbar(float value)
    {
        if (!_isUpdatingScrollbars) SetNormalizedPosition(value, 0);
    }

    private void FollowVerticalScrollbar(float value)
    {
        if (!_isUpdatingScrollbars) SetNormalizedPosition(value, 1);
    }

    protected internal override void LateUpdate()
    {
        if (IsMissing(Content)) return;
        float seconds = Clock.UnscaledDelta;
        if (!IsDragged) Glide(seconds);
        else if (Inertia && seconds > 0)
        {
            var velocity = (Content.AnchoredPosition - _lastContentPosition) / seconds;
            _velocity = Vector2.Lerp(_velocity, velocity, Math.Min(1, seconds * 10));
        }
        _lastContentPosition = Content.AnchoredPosition;
        RaiseIfChanged();
    }

    private void Glide(float seconds)
    {
        var over = Movement == ScrollMovement.Unrestricted ? Vector2.Zero : Overshoot(Vector2.Zero);
        if (_velocity == Vector2.Zero && over == Vector2.Zero) return;
        var step = Vector2.Zero;
        for (int axis = 0; axis < 2; axis++)
        {
            if (Movement == ScrollMovement.Elastic && over[axis] != 0)
            {
                float speed = _velocity[axis];
                step[axis] = Maths.SmoothDamp(0, over[axis], ref speed, Elasticity, float.PositiveInfinity, seconds);
                if (Math.Abs(over[axis] - step[axis]) < 0.1f) (step[axis], speed) = (over[axis], 0);
                _velocity[axis] = speed;
            }
            else if (Inertia)
            {
                _velocity[axis] *= MathF.Pow(Deceleration, seconds);
                if (Math.Abs(_velocity[axis]) < MinSpeed) _velocity[axis] = 0;
                step[axis] = _velocity[axis] * seconds;
            }
            else _velocity[axis] = 0;
        }
        if (Movement == ScrollMovement.Clamped) step += Overshoot(step);
        MoveContent(step);
    }

    private void RaiseIfChanged()
    {
        var bounds = Bounds;
        if (bounds == _reportedBounds) return;
        _reportedBounds = bounds;
        UpdateScrollbars(bounds);
        var position = NormalizedPosition;
        if (position == _reportedPosition) return;
        _reportedPosition = position;
        Changed.Invoke(position);
    }

    private void UpdateScrollbars(Rect bounds)
    {
        _isUpdatingScrollbars = true;
        if (!IsMissing(HorizontalScrollbar)) Apply(HorizontalScrollbar, 0);
        if (!IsMissing(VerticalScrollbar)) Apply(VerticalScrollbar, 1);
        _isUpdatingScrollbars = false;

        void Apply(Scrollbar scrollbar, int axis)
        {
            scrollbar.Size = bounds.Size[axis] <= 0 ? 1 : Math.Min(1, View.Size[axis] / bounds.Size[axis]);
            scrollbar.SetWithoutNotice(PositionAlong(axis));
        }
    }
}
