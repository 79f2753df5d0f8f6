namespace Engine;

/// <summary>Shows which part of long content is visible, and scrolls it.</summary>
/// <remarks>The value ranges from 0 to 1, along the direction of the scrollbar.</remarks>
public class Scrollbar : Selectable, IInitializePotentialDragHandler, IDragHandler
{
    private float _value, _size = 0.2f;
    private float _grabOffset;
    // Of several fingers on the scrollbar, the last one moves the handle.
    private int _draggingPointer;

    [Authored] public virtual LayoutRect? HandleRect { get; set; }
    [Authored] public virtual SlideDirection Direction { get; set; } = SlideDirection.BottomToTop;
    [Authored] public virtual Listeners<float> Changed { get; set; } = new();

    [Authored]
    public virtual float Value
    {
        get => _value;
        set
        {
            if (float.IsNaN(value) || _value == Math.Clamp(value, 0, 1)) return;
            _value = Math.Clamp(value, 0, 1);
            ShowValue();
            if (IsInScene) Changed.Invoke(_value);
        }
    }

    /// <summary>The fraction of the content that is visible, from 0.05 to 1.</summary>
    /// <remarks>The handle takes up the same fraction of the track.</remarks>
    [Authored]
    public virtual float Size
    {
        get => _size;
        set
        {
            if (_size == Math.Clamp(value, 0.05f, 1)) return;
            _size = Math.Clamp(value, 0.05f, 1);
            ShowValue();
        }
    }

    private int Axis => Direction.Axis();
    private bool IsReversed => Direction.IsReversed();
    /// <summary>Start of the handle on its track, from 0 to 1.</summary>
    private float HandleStart => (IsReversed ? 1 - _value : _value) * (1 - _size);

    public virtual void SetWithoutNotice(float to)
    {
        _value = Math.Clamp(to, 0, 1);
        ShowValue();
    }

    protected internal override void OnEnabled()
    {
        base.OnEnabled();
        ShowValue();
    }

    private void ShowValue()
    {
        if (!IsMissing(HandleRect)) HandleRect.Span(Axis, HandleStart, HandleStart + _size);
    }

    public override void OnPointerDown(PointerEvent e)
    {
        base.OnPointerDown(e);
        if (!TryGetTrackPosition(e, out float position)) return;
        _draggingPointer = e.PointerId;
        _grabOffset = position >= HandleStart && position <= HandleStart + _size ? position - HandleStart : _size / 2;
        MoveHandle(position);
    }

    public virtual void OnInitializePotentialDrag(PointerEvent e) => e.UseDragThreshold = false;

    public virtual void OnDrag(PointerEvent e)
    {
        if (e.PointerId == _draggingPointer && TryGetTrackPosition(e, out float position)) MoveHandle(position);
    }

    private bool TryGetTrackPosition(PointerEvent e, out float position)
    {
        position = 0;
        if (!IsActiveAndEnabled || !IsInteractable()) return false;
        if (HandleRect?.ParentRect is not { } track || track.Size[Axis] <= 0) return false;
        if (!LayoutRect.ScreenToLocal(track, e.Position, e.PressCamera, out var point)) return false;
        position = (point[Axis] - track.Rect.Position[Axis]) / track.Size[Axis];
        return true;
    }

    private void MoveHandle(float position)
    {
        if (_size >= 1) return;
        float to = Math.Clamp((position - _grabOffset) / (1 - _size), 0, 1);
        Value = IsReversed ? 1 - to : to;
    }
}
