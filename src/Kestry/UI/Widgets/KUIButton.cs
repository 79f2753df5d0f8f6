namespace Kestry.UI;

/// <summary>
/// A push button that raises <see cref="Released"/> once for each tap that begins and ends on it. Its background and
/// its label change their colours with its state.
/// </summary>
public class KUIButton : Button, IKUIButton, IKUIElement
{
    [Authored] public KUIStyleMask DefaultStyleMask;
    [Authored] public PlatformStyleMaskDictionary PlatformSpecificStyleMasks = new();
    [Authored] public Color TextColor;
    /// <summary>
    /// Whether dragging a touch off the button, or touching it with the whole hand, also presses it: small children do
    /// both.
    /// </summary>
    /// <remarks>
    /// Leave this off for buttons that quit the game or are meant for adults. They have to be tapped.
    /// </remarks>
    [Authored] public bool ClickOnDrag;
    /// <summary>If true, only the whole hand presses the button in this way, and dragging does not.</summary>
    /// <remarks>For buttons that may cover something that the player wants to drag.</remarks>
    [Authored] public bool IgnoresDrags;
    /// <summary>A longer press is ignored.</summary>
    /// <remarks>For areas on which a hand may only be resting, such as the one around a dialog.</remarks>
    [Authored] public float MaxPressSeconds = float.PositiveInfinity;
    [Authored] private KUIText? _text = null;
    [Authored] private bool _isTextStyled = true;
    [Authored] private ColorBlock _textColors = ColorBlock.Default;

    private KUIStyleMask _activeStyleMask;
    private bool _didPointerUpHandleReleasedAction, _isPointerInside, _isStyleMaskInitialized;

    public event Action<IKUIButton>? Deselected;
    public event Action<IKUIButton>? Pressed;
    public event Action<IKUIButton>? Released;
    /// <summary>Also raised when the pointer enters the button.</summary>
    public event Action<IKUIButton>? Selected;

    public KUIText? Text => _text;

    public override bool Interactable
    {
        get => base.Interactable;
        set => SetInteractable(value);
    }

    public ColorBlock BackgroundColors { get => Colors; set => Colors = value; }
    public ColorBlock ForegroundColors { get => _textColors; set => SetForegroundColors(value); }

    public KUIStyleMask ActiveStyleMask
    {
        get
        {
            if (!_isStyleMaskInitialized) SetActiveStyleMask();
            return _activeStyleMask;
        }
    }

    public void SetActiveStyleMask()
    {
        if (_isStyleMaskInitialized) return;
        _isStyleMaskInitialized = true;
        _activeStyleMask = PlatformSpecificStyleMasks.MaskOr(DefaultStyleMask);
    }

    public void SetInteractable(bool isInteractable)
    {
        if (base.Interactable == isInteractable) return;
        base.Interactable = isInteractable;
        ShowColors(isInteractable ? SelectionState.Normal : SelectionState.Disabled);
    }

    public void SetForegroundColors(ColorBlock colors)
    {
        _textColors = colors;
        ShowColors(SelectionState.Normal);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        Deselected = Pressed = Released = Selected = null;
    }

    // ---- Colours ----

    protected override void DoState(SelectionState state, bool instant)
    {
        base.DoState(state, instant);
        ShowColors(state, instant);
    }

    /// <summary>
    /// Shows a state by the colours of the background and the text. Does nothing while the button is disabled: the base
    /// class shows that state.
    /// </summary>
    private void ShowColors(SelectionState state, bool instant = false)
    {
        if (!IsActiveAndEnabled || !Interactable) return;
        if (state == SelectionState.Selected) state = SelectionState.Normal;
        float seconds = instant ? 0 : Colors.FadeDuration;
        if (TargetGraphic != null && KUIStyleResource.ShouldStyleBackground(ActiveStyleMask))
            TargetGraphic.CrossFade(Colors.WithoutMultiplier(state), seconds);
        if (_text == null || !_isTextStyled) return;
        _text.Color = Color.White;
        _text.CrossFade(_textColors.WithoutMultiplier(state), seconds);
    }

    // ---- Taps ----

    public override void OnPointerEnter(PointerEvent e)
    {
        base.OnPointerEnter(e);
        _isPointerInside = true;
        ShowColors(SelectionState.Highlighted);
        Raise(Selected);
    }

    public override void OnPointerExit(PointerEvent e)
    {
        base.OnPointerExit(e);
        _isPointerInside = false;
        // Dragging a touch off the button presses it, unless the touch scrolls a list (DragObject), or the button has
        // moved, not the touch (IsMoving).
        bool canPressByDrag = ClickOnDrag && !IgnoresDrags && e.PressObject == Object;
        bool isDraggedOff = e is { EligibleForClick: true, IsMoving: true, DragObject: null };
        if (canPressByDrag && isDraggedOff && AcceptsPress(e)) PressByDrag(e);
        ShowColors(SelectionState.Normal);
        Raise(Deselected);
        KUIEventSystem.SetSelected(null);
    }

    public override void OnSelect(EventData e)
    {
        base.OnSelect(e);
        _isPointerInside = true;
        Raise(Selected);
        ShowColors(SelectionState.Highlighted);
    }

    public override void OnDeselect(EventData e)
    {
        base.OnDeselect(e);
        _isPointerInside = false;
        Raise(Deselected);
        ShowColors(SelectionState.Normal);
    }

    public override void OnPointerDown(PointerEvent e)
    {
        // Normally, the click event resets this flag. But a button that is hidden by a handler of Released does not
        // receive that event.
        _didPointerUpHandleReleasedAction = false;
        base.OnPointerDown(e);
        if (_isPointerInside) Raise(Pressed);
        ShowColors(SelectionState.Pressed);
    }

    public override void OnPointerUp(PointerEvent e)
    {
        base.OnPointerUp(e);
        if (_isPointerInside && e.EligibleForClick && IsTap(e) && AcceptsPress(e))
        {
            _didPointerUpHandleReleasedAction = true;
            Release();
        }
        ShowColors(SelectionState.Normal);
    }

    public override void OnPointerClick(PointerEvent e)
    {
        base.OnPointerClick(e);
        if (_didPointerUpHandleReleasedAction) _didPointerUpHandleReleasedAction = false;
        else if (AcceptsPress(e)) Release();
    }

    public override void OnSubmit(EventData e)
    {
        base.OnSubmit(e);
        _isPointerInside = true;
        if (!IsInputEnabled) return;
        Raise(Released);
        ShowColors(SelectionState.Pressed);
    }

    /// <summary>Presses the button when a touch is dragged off it.</summary>
    /// <remarks>The touch then ends for this button, so lifting the finger doesn't press it again.</remarks>
    private void PressByDrag(PointerEvent e)
    {
        (e.System ?? EventSystem.Current)?.Module.EndOtherClicks(e);
        (e.PressObject, e.EligibleForClick) = (null, false);
        // Ends sounds and other effects that last as long as the button is pressed.
        Engine.Events.Send(Object, EventKind.PointerUp, e);
        OnSubmit(e);
        _isPointerInside = false;
    }

    private static bool IsInputEnabled => EventSystem.Current is { Enabled: true };

    private bool AcceptsPress(PointerEvent e)
    {
        bool isInTime = Clock.UnscaledTime <= e.ClickTime + MaxPressSeconds;
        if (!IsInputEnabled || !isInTime) return false;
        return ClickOnDrag || Input.FindTouch(e.PointerId) is not { IsWholeHand: true };
    }

    private static bool IsTap(PointerEvent e) =>
        EventSystem.Current is KUIEventSystem system
        && Vector2.Distance(e.PressPosition, e.Position) < system.DragThreshold;

    private void Release()
    {
        Raise(Released);
        KUIEventSystem.SetSelected(null);
    }

    private void Raise(Action<IKUIButton>? handlers)
    {
        if (IsInteractable()) Guard.Raise(handlers, this);
    }
}
