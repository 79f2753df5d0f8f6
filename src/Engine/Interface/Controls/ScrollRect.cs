namespace Engine;

/// <summary>What happens at the ends of the content: nothing, it comes back, or it stops.</summary>
public enum ScrollMovement { Unrestricted, Elastic, Clamped }

/// <summary>A view on something larger, which fingers drag and the wheel turns.</summary>
/// <remarks>Positions run from 0 at the left and lower end of the content to 1 at the right and upper one.</remarks>
public class ScrollRect : Component, IInitializePotentialDragHandler, IBeginDragHandler, IDragHandler, IEndDragHandler, IScrollHandler
{
    private const float Slowest = 1;                           // slower than so many units a second it stands still

    private Vector2 velocity, dragStartPointer, dragStartContentPosition, lastContentPosition, toldPosition;
    private Rect toldBounds;
    private bool isDragging, isFollowingBar;

    // ---- Settings ----

    [Authored] public virtual LayoutRect? Content { get; set; }
    /// <summary>What of it is seen; its own rectangle when none is named.</summary>
    [Authored] public virtual LayoutRect? Viewport { get; set; }
    [Authored] public virtual bool Horizontal { get; set; } = true;
    [Authored] public virtual bool Vertical { get; set; } = true;
    [Authored] public virtual ScrollMovement Movement { get; set; } = ScrollMovement.Elastic;
    /// <summary>How long it takes to come back from beyond an end.</summary>
    [Authored] public virtual float Elasticity { get; set; } = 0.1f;
    /// <summary>It runs on after a drag.</summary>
    [Authored] public virtual bool Inertia { get; set; } = true;
    /// <summary>What is left of its speed after a second.</summary>
    [Authored] public virtual float Deceleration { get; set; } = 0.135f;
    [Authored] public virtual float ScrollSensitivity { get; set; } = 40;
    [Authored] public virtual Scrollbar? HorizontalScrollbar { get; set; }
    [Authored] public virtual Scrollbar? VerticalScrollbar { get; set; }
    /// <summary>Brings the position along both axes.</summary>
    [Authored] public virtual Listeners<Vector2> Changed { get; set; } = new();

    /// <summary>Units of the viewport a second.</summary>
    public virtual Vector2 Velocity { get => velocity; set => velocity = value; }

    public LayoutRect View => IsMissing(Viewport) ? (LayoutRect)Transform : Viewport;

    // ---- Position ----

    /// <summary>The content as seen from the viewport.</summary>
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
            var whole = new Box(new(Content.Rect.Center, 0), new(Content.Size, 0)).Transformed(Content.LocalToWorldWithoutOffset * View.WorldToLocal);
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

    /// <summary>Moves the content at once, and stops it. Content that fits into the view stays where it is.</summary>
    public virtual void SetNormalizedPosition(float value, int axis)
    {
        if (IsMissing(Content) || float.IsNaN(value)) return;
        Layout.Flush();                                       // the rows may have come just now
        var (content, view) = (Bounds, View.Rect);
        float hidden = content.Size[axis] - view.Size[axis];
        if (hidden <= 0.01f) return;
        float step = view.Position[axis] - value * hidden - content.Position[axis];
        if (Math.Abs(step) <= 0.01f) return;
        var before = Content.AnchoredPosition;
        MoveContent(axis == 0 ? new Vector2(step, 0) : new Vector2(0, step));
        velocity[axis] = 0;
        // A finger that drags it goes on from there, and has not moved it so far itself.
        var jump = Content.AnchoredPosition - before;
        dragStartContentPosition += jump;
        lastContentPosition += jump;
    }

    private void MoveContent(Vector2 step)
    {
        if (step == Vector2.Zero) return;
        // The step is one of the viewport; the content may lie in a parent of another size.
        var content = Content!;
        if (content.ParentRect is { } parent && parent != View)
        {
            var origin = parent.ToLocal(View.ToWorld(Vector3.Zero));
            step = (parent.ToLocal(View.ToWorld(new Vector3(step, 0))) - origin).XY();
        }
        content.AnchoredPosition += step;
    }

    // ---- Events ----

    public virtual void OnInitializePotentialDrag(PointerEvent e) => velocity = Vector2.Zero;

    public virtual void OnBeginDrag(PointerEvent e)
    {
        if (!IsActiveAndEnabled || IsMissing(Content) || !LayoutRect.ScreenToLocal(View, e.Position, e.PressCamera, out dragStartPointer)) return;
        dragStartContentPosition = Content.AnchoredPosition;
        isDragging = true;
    }

    public virtual void OnDrag(PointerEvent e)
    {
        if (!isDragging || IsMissing(Content) || !LayoutRect.ScreenToLocal(View, e.Position, e.PressCamera, out var at)) return;
        var way = at - dragStartPointer;
        var step = dragStartContentPosition + way - Content.AnchoredPosition;
        if (!Horizontal) step.X = 0;
        if (!Vertical) step.Y = 0;
        if (Movement != ScrollMovement.Unrestricted)
        {
            var over = Overshoot(step);
            step += over;
            if (Movement == ScrollMovement.Elastic) step -= new Vector2(Yield(over.X, View.Size.X), Yield(over.Y, View.Size.Y));
        }
        Content.AnchoredPosition += step;
    }

    public virtual void OnEndDrag(PointerEvent e) => isDragging = false;

    public virtual void OnScroll(PointerEvent e)
    {
        if (!IsActiveAndEnabled || IsMissing(Content)) return;
        var turn = e.ScrollDelta * ScrollSensitivity;
        var step = new Vector2(Horizontal ? Vertical || turn.X != 0 ? -turn.X : -turn.Y : 0, Vertical ? -turn.Y : 0);
        if (Movement != ScrollMovement.Unrestricted) step += Overshoot(step);
        MoveContent(step);
        velocity = Vector2.Zero;
    }

    /// <summary>The farther one pulls, the less it follows, and never by more than the size of the view.</summary>
    private static float Yield(float over, float room) =>
        room <= 0 ? 0 : (1 - 1 / (Math.Abs(over) * 0.55f / room + 1)) * room * Math.Sign(over);

    /// <summary>The way back from beyond an end, after a step.</summary>
    private Vector2 Overshoot(Vector2 step)
    {
        var (content, view) = (Bounds, View.Rect);
        return new Vector2(Horizontal ? Along(0) : 0, Vertical ? Along(1) : 0);

        float Along(int axis)
        {
            float min = content.Position[axis] + step[axis], max = min + content.Size[axis];
            float low = view.Position[axis], high = low + view.Size[axis];
            if (content.Size[axis] <= view.Size[axis]) return axis == 0 ? low - min : high - max;         // short content lies at the left and at the top
            return min > low ? low - min : max < high ? high - max : 0;
        }
    }

    // ---- Frame by frame ----

    protected internal override void OnEnabled()
    {
        if (!IsMissing(HorizontalScrollbar)) HorizontalScrollbar.Changed.Add(FollowHorizontalBar);
        if (!IsMissing(VerticalScrollbar)) VerticalScrollbar.Changed.Add(FollowVerticalBar);
    }

    protected internal override void OnDisabled()
    {
        if (!IsMissing(HorizontalScrollbar)) HorizontalScrollbar.Changed.Remove(FollowHorizontalBar);
        if (!IsMissing(VerticalScrollbar)) VerticalScrollbar.Changed.Remove(FollowVerticalBar);
        isDragging = false;
        velocity = Vector2.Zero;
    }

    private void FollowHorizontalBar(float value)
    {
        if (!isFollowingBar) SetNormalizedPosition(value, 0);
    }

    private void FollowVerticalBar(float value)
    {
        if (!isFollowingBar) SetNormalizedPosition(value, 1);
    }

    protected internal override void LateUpdate()
    {
        if (IsMissing(Content)) return;
        float seconds = Clock.UnscaledDelta;
        if (!isDragging) Glide(seconds);
        else if (Inertia && seconds > 0) velocity = Vector2.Lerp(velocity, (Content.AnchoredPosition - lastContentPosition) / seconds, Math.Min(1, seconds * 10));
        lastContentPosition = Content.AnchoredPosition;
        TellOfChange();
    }

    private void Glide(float seconds)
    {
        var over = Movement == ScrollMovement.Unrestricted ? Vector2.Zero : Overshoot(Vector2.Zero);
        if (velocity == Vector2.Zero && over == Vector2.Zero) return;
        var step = Vector2.Zero;
        for (int axis = 0; axis < 2; axis++)
        {
            if (Movement == ScrollMovement.Elastic && over[axis] != 0)
            {
                float speed = velocity[axis];
                step[axis] = Maths.SmoothDamp(0, over[axis], ref speed, Elasticity, float.PositiveInfinity, seconds);
                if (Math.Abs(over[axis] - step[axis]) < 0.1f) (step[axis], speed) = (over[axis], 0);
                velocity[axis] = speed;
            }
            else if (Inertia)
            {
                velocity[axis] *= MathF.Pow(Deceleration, seconds);
                if (Math.Abs(velocity[axis]) < Slowest) velocity[axis] = 0;
                step[axis] = velocity[axis] * seconds;
            }
            else velocity[axis] = 0;
        }
        if (Movement == ScrollMovement.Clamped) step += Overshoot(step);
        MoveContent(step);
    }

    private void TellOfChange()
    {
        var bounds = Bounds;
        if (bounds == toldBounds) return;
        toldBounds = bounds;
        ShowBars(bounds);
        var position = NormalizedPosition;
        if (position == toldPosition) return;
        toldPosition = position;
        Changed.Invoke(position);
    }

    private void ShowBars(Rect bounds)
    {
        isFollowingBar = true;
        if (!IsMissing(HorizontalScrollbar)) Show(HorizontalScrollbar, 0);
        if (!IsMissing(VerticalScrollbar)) Show(VerticalScrollbar, 1);
        isFollowingBar = false;

        void Show(Scrollbar bar, int axis)
        {
            bar.Size = bounds.Size[axis] <= 0 ? 1 : Math.Min(1, View.Size[axis] / bounds.Size[axis]);
            bar.SetWithoutNotice(PositionAlong(axis));
        }
    }
}
