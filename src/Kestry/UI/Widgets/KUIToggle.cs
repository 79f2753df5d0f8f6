namespace Kestry.UI;

/// <summary>A toggle that also raises the events of a button.</summary>
public class KUIToggle : Toggle, IKUIButton, IKUIElement, IKUIStylable
{
    [Authored] private KUIStyleResource? _style = null;
    [Authored] public KUIStyleMask DefaultStyleMask = KUIStyleMask.Default;
    [Authored] public PlatformStyleMaskDictionary PlatformSpecificStyleMasks = new();
    private KUIStyleMask? _activeStyleMask;

    public event Action<IKUIButton>? Deselected;
    public event Action<IKUIButton>? Pressed;
    public event Action<IKUIButton>? Released;
    public event Action<IKUIButton>? Selected;
    public event Action<bool>? ValueChanged;

    public KUIStyleResource? Style { get => _style; set => SetStyle(value); }

    /// <summary>
    /// The parts of a style that this toggle uses. Determined on first use, because the view may set a style before
    /// <see cref="OnWake"/> of the toggle is called.
    /// </summary>
    protected KUIStyleMask ActiveStyleMask => _activeStyleMask ??= PlatformSpecificStyleMasks.MaskOr(DefaultStyleMask);

    public virtual void SetStyle(KUIStyleResource? style)
    {
        _style = style;
        SetActiveStyleMask();
    }

    /// <summary>Clears the mask, so that it is determined again when it is needed.</summary>
    public void SetActiveStyleMask() => _activeStyleMask = null;

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        base.OnWake();
        SetStyle(_style);
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        Changed.Add(OnValueChanged);
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        Changed.Remove(OnValueChanged);
    }

    // ---- Events ----

    protected virtual void OnValueChanged(bool value) => Guard.Raise(ValueChanged, value);

    public override void OnPointerDown(PointerEvent e)
    {
        base.OnPointerDown(e);
        Raise(Pressed);
    }

    public override void OnPointerUp(PointerEvent e)
    {
        base.OnPointerUp(e);
        if (e.EligibleForClick && IsInside(e) && !e.Dragging) Raise(Released);
    }

    public override void OnSubmit(EventData e)
    {
        base.OnSubmit(e);
        Raise(Released);
    }

    public override void OnSelect(EventData e)
    {
        base.OnSelect(e);
        Raise(Selected);
    }

    public override void OnDeselect(EventData e)
    {
        base.OnDeselect(e);
        Raise(Deselected);
    }

    private void Raise(Action<IKUIButton>? handlers)
    {
        if (IsInteractable()) Guard.Raise(handlers, this);
    }
}
