namespace Engine;

/// <summary>Shows which part of long content is visible, and scrolls it.</summary>
/// <remarks>The value ranges from 0 to 1, along the direction of the scrollbar.</remarks>
public class Scrollbar : Selectable, IInitializePotentialDragHandler, IDragHandler
{
    private float value, size = 0.2f;
    private float grabOffset;
    // Of several fingers on the scrollbar, the last one moves the handle.
    private int draggingPointer;

    [Authored] public virtual LayoutRect? HandleRect { get; set; }
    [Authored] public virtual SlideDirection Direction { get; set; } = SlideDirection.BottomToTop;
    [Authored] public virtual Listeners<float> Changed { get; set; } = new();

    [Authored]
    public virtual float Value
    {
        get => value;
        set
        {
            if (float.IsNaN(value) || this.value == Math.Clamp(value, 0, 1)) return;
            this.value = Math.Clamp(value, 0, 1);
            ShowValue();
            if (IsInScene) Changed.Invoke(this.value);
        }
    }

    /// <summary>The fraction of the content that is visible, from 0.05 to 1.</summary>
    /// <remarks>The handle takes up the same fraction of the track.</remarks>
    [Authored]
    public virtual float Size
    {
        get => size;
        set
        {
            if (size == Math.Clamp(value, 0.05f, 1)) return;
            size = Math.Clamp(value, 0.05f, 1);
            ShowValue();
        }
    }

    private int Axis => Direction.Axis();
    private bool IsReversed => Direction.IsReversed();
    /// <summary>Start of the handle on its track, from 0 to 1.</summary>
    private float HandleStart => (IsReversed ? 1 - value : value) * (1 - size);

    public virtual void SetWithoutNotice(float to)
    {
        value = Math.Clamp(to, 0, 1);
        ShowValue();
    }

    protected internal override void OnEnabled()
    {
        base.OnEnabled();
        ShowValue();
    }

    private void ShowValue()
    {
        if (!IsMissing(HandleRect)) HandleRect.Span(Axis, HandleStart, HandleStart + size);
    }

    public override void OnPointerDown(PointerEvent e)
    {
        base.OnPointerDown(e);
        if (!TryGetTrackPosition(e, out float position)) return;
        draggingPointer = e.PointerId;
        grabOffset = position >= HandleStart && position <= HandleStart + size ? position - HandleStart : size / 2;
        MoveHandle(position);
    }

    public virtual void OnInitializePotentialDrag(PointerEvent e) => e.UseDragThreshold = false;

    public virtual void OnDrag(PointerEvent e)
    {
        if (e.PointerId == draggingPointer && TryGetTrackPosition(e, out float position)) MoveHandle(position);
    }

    private bool TryGetTrackPosition(PointerEvent e, out float position)
    {
        position = 0;
        if (!IsActiveAndEnabled || !IsInteractable() || HandleRect?.ParentRect is not { } track || track.Size[Axis] <= 0) return false;
        if (!LayoutRect.ScreenToLocal(track, e.Position, e.PressCamera, out var point)) return false;
        position = (point[Axis] - track.Rect.Position[Axis]) / track.Size[Axis];
        return true;
    }

    private void MoveHandle(float position)
    {
        if (size >= 1) return;
        float to = Math.Clamp((position - grabOffset) / (1 - size), 0, 1);
        Value = IsReversed ? 1 - to : to;
    }
}
