namespace Kestry.UI;

/// <summary>
/// A push button. It tells of a tap when the finger is lifted near to where it came down, and colours its background and its label by its state.
/// </summary>
public class KUIButton : Button, IKUIButton, IKUIElement
{
    [Authored] public KUIStyleMask DefaultStyleMask;
    [Authored] public PlatformStyleMaskDictionary PlatformSpecificStyleMasks = new();
    [Authored] public Color TextColor;
    /// <summary>
    /// Who pulls it, slips off, or lays the whole hand on it has pressed it, too: small children do all that. What ends the game, or is for grown-ups,
    /// has to be tapped; there one may think better of it.
    /// </summary>
    [Authored] public bool ClickOnDrag;
    [Authored] private KUIText? _text = null;
    [Authored] private bool _isTextStyled = true;
    [Authored] private ColorBlock _textColors = ColorBlock.Default;

    private KUIStyleMask _activeStyleMask;
    private bool _didPointerUpHandleReleasedAction, _isPointerInside, _isStyleMaskInitialized;
    private Vector2 _pointerDownPosition, _pointerUpPosition;

    public event Action<IKUIButton>? Deselected;
    public event Action<IKUIButton>? Pressed;
    public event Action<IKUIButton>? Released;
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

    /// <summary>One that is switched off keeps the colours that it had; the toolkit shows that it sleeps.</summary>
    private void ShowColors(SelectionState state, bool instant = false)
    {
        if (!IsActiveAndEnabled || !Interactable) return;
        if (state == SelectionState.Selected) state = SelectionState.Normal;
        float seconds = instant ? 0 : Colors.FadeDuration;
        if (TargetGraphic != null && KUIStyleResource.ShouldStyleBackground(ActiveStyleMask)) TargetGraphic.CrossFade(Colors.WithoutMultiplier(state), seconds);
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
        Tell(Selected);
    }

    public override void OnPointerExit(PointerEvent e)
    {
        base.OnPointerExit(e);
        _isPointerInside = false;
        // In a list it belongs to the list, which scrolls; and a button that itself goes away from under a finger was not pulled.
        if (ClickOnDrag && e is { EligibleForClick: true, IsMoving: true, DragObject: null } && e.PressObject == Object) TakePull(e);
        ShowColors(SelectionState.Normal);
        Tell(Deselected);
        KUIEventSystem.SetSelected(null);
    }

    public override void OnSelect(EventData e)
    {
        base.OnSelect(e);
        _isPointerInside = true;
        Tell(Selected);
        ShowColors(SelectionState.Highlighted);
    }

    public override void OnDeselect(EventData e)
    {
        base.OnDeselect(e);
        _isPointerInside = false;
        Tell(Deselected);
        ShowColors(SelectionState.Normal);
    }

    public override void OnPointerDown(PointerEvent e)
    {
        // Who hid the button when it was released has kept the click from it.
        _didPointerUpHandleReleasedAction = false;
        base.OnPointerDown(e);
        _pointerDownPosition = e.Position;
        if (_isPointerInside) Tell(Pressed);
        ShowColors(SelectionState.Pressed);
    }

    public override void OnPointerUp(PointerEvent e)
    {
        base.OnPointerUp(e);
        _pointerUpPosition = e.Position;
        if (_isPointerInside && IsTap && IsHeard)
        {
            _didPointerUpHandleReleasedAction = true;
            Release();
        }
        _pointerDownPosition = _pointerUpPosition = Vector2.Zero;
        ShowColors(SelectionState.Normal);
    }

    public override void OnPointerClick(PointerEvent e)
    {
        base.OnPointerClick(e);
        if (_didPointerUpHandleReleasedAction) _didPointerUpHandleReleasedAction = false;
        else if (IsHeard) Release();
    }

    public override void OnSubmit(EventData e)
    {
        base.OnSubmit(e);
        _isPointerInside = true;
        if (!IsHeard) return;
        Tell(Released);
        ShowColors(SelectionState.Pressed);
    }

    /// <summary>Pressed when the finger leaves it, and not again when that is lifted.</summary>
    private void TakePull(PointerEvent e)
    {
        (e.PressObject, e.EligibleForClick) = (null, false);
        Engine.Events.Send(Object, EventKind.PointerUp, e);         // also to who sounds or shines while it is held
        OnSubmit(e);
        _isPointerInside = false;
    }

    private bool IsHeard => EventSystem.Current is { Enabled: true } && (ClickOnDrag || !Input.IsPalmTouch);

    private bool IsTap => EventSystem.Current is KUIEventSystem system && Vector2.Distance(_pointerDownPosition, _pointerUpPosition) < system.DragThreshold;

    private void Release()
    {
        Tell(Released);
        KUIEventSystem.SetSelected(null);
    }

    private void Tell(Action<IKUIButton>? who)
    {
        if (IsInteractable()) Guard.Raise(who, this);
    }
}
