namespace Kestry.UI;

/// <summary>On or off, with the events of a button.</summary>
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

    /// <summary>Known before it wakes: the screen does so first, and may set it then.</summary>
    protected KUIStyleMask ActiveStyleMask => _activeStyleMask ??= PlatformSpecificStyleMasks.MaskOr(DefaultStyleMask);

    public virtual void SetStyle(KUIStyleResource? style)
    {
        _style = style;
        SetActiveStyleMask();
    }

    /// <summary>Works it out anew, as each style wants it.</summary>
    public void SetActiveStyleMask() => _activeStyleMask = null;

    // ---- Life ----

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
        Tell(Pressed);
    }

    public override void OnPointerUp(PointerEvent e)
    {
        base.OnPointerUp(e);
        if (IsPointerInside && !e.Dragging) Tell(Released);
    }

    public override void OnSubmit(EventData e)
    {
        base.OnSubmit(e);
        Tell(Released);
    }

    public override void OnSelect(EventData e)
    {
        base.OnSelect(e);
        Tell(Selected);
    }

    public override void OnDeselect(EventData e)
    {
        base.OnDeselect(e);
        Tell(Deselected);
    }

    private void Tell(Action<IKUIButton>? who)
    {
        if (IsInteractable()) Guard.Raise(who, this);
    }
}
