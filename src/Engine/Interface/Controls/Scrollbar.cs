namespace Engine;

/// <summary>Shows which part of something long is seen, and moves it. 0 is its left or lower end.</summary>
public class Scrollbar : Selectable, IInitializePotentialDragHandler, IDragHandler
{
    private float value, size = 0.2f;
    private float grip;

    [Authored] public virtual LayoutRect? HandleRect { get; set; }
    [Authored] public virtual SlideDirection Direction { get; set; } = SlideDirection.BottomToTop;
    [Authored] public virtual Listeners<float> Changed { get; set; } = new();

    [Authored] public virtual float Value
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

    /// <summary>The part that is seen: how long the handle is.</summary>
    [Authored] public virtual float Size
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
    /// <summary>Where the handle begins, as a part of its track.</summary>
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
        if (!TryPart(e, out float at)) return;
        grip = at >= HandleStart && at <= HandleStart + size ? at - HandleStart : size / 2;
        Follow(at);
    }

    public virtual void OnInitializePotentialDrag(PointerEvent e) => e.UseDragThreshold = false;

    public virtual void OnDrag(PointerEvent e)
    {
        if (TryPart(e, out float at)) Follow(at);
    }

    private bool TryPart(PointerEvent e, out float part)
    {
        part = 0;
        if (!IsActiveAndEnabled || !IsInteractable() || HandleRect?.ParentRect is not { } track || track.Size[Axis] <= 0) return false;
        if (!LayoutRect.ScreenToLocal(track, e.Position, e.PressCamera, out var at)) return false;
        part = (at[Axis] - track.Rect.Position[Axis]) / track.Size[Axis];
        return true;
    }

    private void Follow(float at)
    {
        if (size >= 1) return;
        float to = Math.Clamp((at - grip) / (1 - size), 0, 1);
        Value = IsReversed ? 1 - to : to;
    }
}
