namespace Engine;

public enum SlideDirection { LeftToRight, RightToLeft, BottomToTop, TopToBottom }

internal static class SlideDirections
{
    public static int Axis(this SlideDirection direction) =>
        direction is SlideDirection.LeftToRight or SlideDirection.RightToLeft ? 0 : 1;
    public static bool IsReversed(this SlideDirection direction) =>
        direction is SlideDirection.RightToLeft or SlideDirection.TopToBottom;

    /// <summary>
    /// Anchors the handle or the fill of a slider to a part of its parent along one axis. The part is given by its
    /// start and its end, as fractions of the parent's size.
    /// </summary>
    public static void Span(this LayoutRect rect, int axis, float from, float to)
    {
        var (min, max) = (rect.AnchorMin, rect.AnchorMax);
        (min[axis], max[axis]) = (from, to);
        rect.Set(min, max, rect.AnchoredPosition, rect.SizeDelta);
    }
}

/// <summary>A handle on a track, which is dragged to set a number.</summary>
/// <remarks>
/// The value sets the anchors of the handle and of the fill, so both stay in the right place when their parents are
/// resized.
/// </remarks>
public class Slider : Selectable, IInitializePotentialDragHandler, IDragHandler
{
    private float _value;
    private Vector2 _grabOffset;                            // from the centre of the handle to the pointer
    // Of several fingers on the slider, the last one moves the handle.
    private int _draggingPointer;

    [Authored] public virtual LayoutRect? FillRect { get; set; }
    [Authored] public virtual LayoutRect? HandleRect { get; set; }
    [Authored] public virtual SlideDirection Direction { get; set => Change(ref field, value); }
    [Authored] public virtual float MinValue { get; set => Change(ref field, value); }
    [Authored] public virtual float MaxValue { get; set => Change(ref field, value); } = 1;
    [Authored] public virtual bool WholeNumbers { get; set => Change(ref field, value); }
    [Authored] public virtual Listeners<float> Changed { get; set; } = new();

    /// <summary>The selected number. Changing it calls the listeners. NaN is ignored.</summary>
    [Authored] public virtual float Value { get => _value; set => Set(value, notify: true); }

    public float NormalizedValue
    {
        get => MaxValue == MinValue ? 0 : Math.Clamp((Value - MinValue) / (MaxValue - MinValue), 0, 1);
        set => Value = MinValue + (MaxValue - MinValue) * value;
    }

    private int Axis => Direction.Axis();
    private bool IsReversed => Direction.IsReversed();

    public virtual void SetWithoutNotice(float to) => Set(to, notify: false);

    protected virtual void Set(float to, bool notify)
    {
        if (float.IsNaN(to)) return;
        // While the object is being loaded, the limits may not be set yet.
        if (IsInScene) to = ClampToRange(to);
        if (_value == to) return;
        _value = to;
        ShowValue();
        if (notify && IsInScene) Changed.Invoke(_value);
    }

    private float ClampToRange(float to)
    {
        if (WholeNumbers) to = MathF.Round(to);
        return Math.Max(Math.Min(to, Math.Max(MinValue, MaxValue)), Math.Min(MinValue, MaxValue));
    }

    private void Change<T>(ref T current, T to)
    {
        current = to;
        if (IsActiveAndEnabled) Set(_value, notify: true);
        ShowValue();
    }

    protected internal override void OnEnabled()
    {
        base.OnEnabled();
        Set(_value, notify: false);
        ShowValue();
    }

    protected virtual void ShowValue()
    {
        float position = IsReversed ? 1 - NormalizedValue : NormalizedValue;
        if (!IsMissing(FillRect)) FillRect.Span(Axis, IsReversed ? position : 0, IsReversed ? 1 : position);
        if (!IsMissing(HandleRect)) HandleRect.Span(Axis, position, position);
    }

    // ---- Events ----

    public override void OnPointerDown(PointerEvent e)
    {
        base.OnPointerDown(e);
        if (!CanDrag(e)) return;
        _draggingPointer = e.PointerId;
        var grabOffset = FindGrabOffset(e);
        _grabOffset = grabOffset ?? Vector2.Zero;
        if (grabOffset is null) MoveHandle(e);
    }

    /// <summary>Returns null if the pointer is not on the handle.</summary>
    private Vector2? FindGrabOffset(PointerEvent e)
    {
        if (IsMissing(HandleRect)) return null;
        if (!LayoutRect.ScreenToLocal(HandleRect, e.Position, e.PressCamera, out var point)) return null;
        return HandleRect.Rect.Contains(point) ? point - HandleRect.Rect.Center : null;
    }

    public virtual void OnInitializePotentialDrag(PointerEvent e) => e.UseDragThreshold = false;

    public virtual void OnDrag(PointerEvent e)
    {
        if (CanDrag(e) && e.PointerId == _draggingPointer) MoveHandle(e);
    }

    private bool CanDrag(PointerEvent e) => IsActiveAndEnabled && IsInteractable() && e.Button == PointerButton.Left;

    private void MoveHandle(PointerEvent e)
    {
        var track = (HandleRect ?? FillRect)?.ParentRect;
        if (track is null || track.Size[Axis] <= 0) return;
        if (!LayoutRect.ScreenToLocal(track, e.Position, e.PressCamera, out var point)) return;
        float position = (point[Axis] - _grabOffset[Axis] - track.Rect.Position[Axis]) / track.Size[Axis];
        NormalizedValue = Math.Clamp(IsReversed ? 1 - position : position, 0, 1);
    }

    /// <summary>The two arrow keys that point along the track change the value.</summary>
    /// <remarks>The other two select the next control.</remarks>
    public override void OnMove(MoveEvent e)
    {
        bool isHorizontal = e.Direction is MoveDirection.Left or MoveDirection.Right;
        bool isAlong = e.Direction != MoveDirection.None && isHorizontal == (Axis == 0);
        if (!isAlong || !IsActiveAndEnabled || !IsInteractable() || HasExplicitNeighbour(e.Direction))
        {
            base.OnMove(e);
            return;
        }
        float step = WholeNumbers ? 1 : (MaxValue - MinValue) * 0.1f;
        bool isForwards = e.Direction is MoveDirection.Right or MoveDirection.Up;
        Value += isForwards != IsReversed ? step : -step;
    }

    private bool HasExplicitNeighbour(MoveDirection direction) =>
        Find(direction) is not null && Navigation.Mode == NavigationMode.Explicit;
}
