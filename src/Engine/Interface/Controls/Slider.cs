namespace Engine;

public enum SlideDirection { LeftToRight, RightToLeft, BottomToTop, TopToBottom }

internal static class SlideDirections
{
    public static int Axis(this SlideDirection direction) => direction is SlideDirection.LeftToRight or SlideDirection.RightToLeft ? 0 : 1;
    public static bool IsReversed(this SlideDirection direction) => direction is SlideDirection.RightToLeft or SlideDirection.TopToBottom;

    /// <summary>Spreads a handle or a filling over a part of its parent along one axis.</summary>
    public static void Span(this LayoutRect rect, int axis, float from, float to)
    {
        var (min, max) = (rect.AnchorMin, rect.AnchorMax);
        (min[axis], max[axis]) = (from, to);
        rect.Set(min, max, rect.AnchoredPosition, rect.SizeDelta);
    }
}

/// <summary>A knob on a line. Anchors of the handle and of the filling follow the value, each within its parent.</summary>
public class Slider : Selectable, IInitializePotentialDragHandler, IDragHandler
{
    private float value;
    private Vector2 grip;                                   // from the handle's middle to where it was taken

    [Authored] public virtual LayoutRect? FillRect { get; set; }
    [Authored] public virtual LayoutRect? HandleRect { get; set; }
    [Authored] public virtual SlideDirection Direction { get; set => Change(ref field, value); }
    [Authored] public virtual float MinValue { get; set => Change(ref field, value); }
    [Authored] public virtual float MaxValue { get; set => Change(ref field, value); } = 1;
    [Authored] public virtual bool WholeNumbers { get; set => Change(ref field, value); }
    [Authored] public virtual Listeners<float> Changed { get; set; } = new();

    /// <summary>Changing it tells the listeners. What is not a number is ignored.</summary>
    [Authored] public virtual float Value { get => value; set => Set(value, isTold: true); }

    public float NormalizedValue
    {
        get => MaxValue == MinValue ? 0 : Math.Clamp((Value - MinValue) / (MaxValue - MinValue), 0, 1);
        set => Value = MinValue + (MaxValue - MinValue) * value;
    }

    private int Axis => Direction.Axis();
    private bool IsReversed => Direction.IsReversed();

    public virtual void SetWithoutNotice(float to) => Set(to, isTold: false);

    protected virtual void Set(float to, bool isTold)
    {
        if (float.IsNaN(to)) return;
        if (IsInScene) to = Limit(to);                         // in a file the limits may come after the value
        if (value == to) return;
        value = to;
        ShowValue();
        if (isTold && IsInScene) Changed.Invoke(value);
    }

    private float Limit(float to)
    {
        if (WholeNumbers) to = MathF.Round(to);
        return Math.Max(Math.Min(to, Math.Max(MinValue, MaxValue)), Math.Min(MinValue, MaxValue));
    }

    private void Change<T>(ref T part, T to)
    {
        part = to;
        if (IsActiveAndEnabled) Set(value, isTold: true);
        ShowValue();
    }

    protected internal override void OnEnabled()
    {
        base.OnEnabled();
        Set(value, isTold: false);
        ShowValue();
    }

    protected virtual void ShowValue()
    {
        float at = IsReversed ? 1 - NormalizedValue : NormalizedValue;
        if (!IsMissing(FillRect)) FillRect.Span(Axis, IsReversed ? at : 0, IsReversed ? 1 : at);
        if (!IsMissing(HandleRect)) HandleRect.Span(Axis, at, at);
    }

    // ---- Events ----

    public override void OnPointerDown(PointerEvent e)
    {
        base.OnPointerDown(e);
        if (!MayFollow(e)) return;
        grip = Vector2.Zero;
        if (!IsMissing(HandleRect) && LayoutRect.ScreenToLocal(HandleRect, e.Position, e.PressCamera, out var onHandle) && HandleRect.Rect.Contains(onHandle)) grip = onHandle - HandleRect.Rect.Center;
        else Follow(e);
    }

    public virtual void OnInitializePotentialDrag(PointerEvent e) => e.UseDragThreshold = false;

    public virtual void OnDrag(PointerEvent e)
    {
        if (MayFollow(e)) Follow(e);
    }

    private bool MayFollow(PointerEvent e) => IsActiveAndEnabled && IsInteractable() && e.Button == PointerButton.Left;

    private void Follow(PointerEvent e)
    {
        var track = (HandleRect ?? FillRect)?.ParentRect;
        if (track is null || track.Size[Axis] <= 0 || !LayoutRect.ScreenToLocal(track, e.Position, e.PressCamera, out var at)) return;
        float part = (at[Axis] - grip[Axis] - track.Rect.Position[Axis]) / track.Size[Axis];
        NormalizedValue = Math.Clamp(IsReversed ? 1 - part : part, 0, 1);
    }

    /// <summary>Arrow keys along the line change the value, the others lead on.</summary>
    public override void OnMove(MoveEvent e)
    {
        bool isAlong = e.Direction != MoveDirection.None && (e.Direction is MoveDirection.Left or MoveDirection.Right) == (Axis == 0);
        if (!isAlong || !IsActiveAndEnabled || !IsInteractable() || Find(e.Direction) is not null && Navigation.Mode == NavigationMode.Explicit)
        {
            base.OnMove(e);
            return;
        }
        float step = WholeNumbers ? 1 : (MaxValue - MinValue) * 0.1f;
        bool isForwards = e.Direction is MoveDirection.Right or MoveDirection.Up;
        Value += isForwards != IsReversed ? step : -step;
    }
}
