namespace Kestry.UI;

/// <summary>A toggle that looks like a button and stays pressed while it is on.</summary>
public class KUIToggleButton : KUIToggle
{
    [Authored] private KUIText? _text = null;
    [Authored] private ColorBlock _textColors = ColorBlock.Default;
    // Set when a view applies a style; null until then, and Colors is used instead.
    private ColorBlock? _backgroundColors;

    protected KUIText? Label => _text;

    public string Text
    {
        get => _text != null ? _text.Value : "";
        set
        {
            if (_text != null) _text.SetValue(value);
        }
    }

    public Font? Font => _text != null ? _text.Font : null;

    public FontStyle FontStyle
    {
        get => _text != null ? _text.Style : FontStyle.Normal;
        set
        {
            if (_text != null) _text.SetStyle(value);
        }
    }

    public override void SetStyle(KUIStyleResource? style)
    {
        base.SetStyle(style);
        if (style == null) return;
        bool hasColors = KUIStyleResource.ShouldStyleBackground(ActiveStyleMask);
        _backgroundColors = hasColors ? style.ToggleButtonColors : ColorBlock.Default;
        if (KUIStyleResource.ShouldStyleText(ActiveStyleMask))
        {
            _textColors = style.ToggleButtonTextColors;
            if (_text != null) _text.Color = _textColors.Normal;
        }
        ShowValue(instant: false);
    }

    protected override void OnWake()
    {
        // base.OnWake() also sets these colours, but they are used only if a view has set them.
        var colorsFromView = _backgroundColors;
        base.OnWake();
        _backgroundColors = colorsFromView;
    }

    // ---- Colours ----

    protected override void ShowValue(bool instant)
    {
        base.ShowValue(instant);
        ShowColors(Value ? SelectionState.Pressed : SelectionState.Normal, instant);
    }

    private void ShowColors(SelectionState state, bool immediate = false)
    {
        if (!IsActiveAndEnabled) return;
        var background = _backgroundColors ?? Colors;
        if (TargetGraphic != null && KUIStyleResource.ShouldStyleBackground(ActiveStyleMask))
            TargetGraphic.CrossFade(background.WithoutMultiplier(state), immediate ? 0 : background.FadeDuration);
        if (_text == null || !KUIStyleResource.ShouldStyleText(ActiveStyleMask)) return;
        _text.Color = Color.White;
        _text.CrossFade(_textColors.WithoutMultiplier(state), immediate ? 0 : _textColors.FadeDuration);
    }

    protected override void DoState(SelectionState state, bool instant)
    {
        base.DoState(state, instant);
        bool isPointedAt = state is SelectionState.Highlighted or SelectionState.Pressed;
        if (Value) ShowColors(SelectionState.Pressed, instant);
        else ShowColors(isPointedAt ? state : SelectionState.Normal, instant);
    }

    // ---- Events: the colours follow the pointer, and return to those of the value afterwards ----

    public override void OnPointerEnter(PointerEvent e)
    {
        base.OnPointerEnter(e);
        ShowColors(SelectionState.Highlighted);
    }

    public override void OnPointerExit(PointerEvent e)
    {
        base.OnPointerExit(e);
        ShowValue(instant: false);
    }

    public override void OnPointerDown(PointerEvent e)
    {
        base.OnPointerDown(e);
        ShowColors(SelectionState.Pressed);
    }

    public override void OnPointerUp(PointerEvent e)
    {
        base.OnPointerUp(e);
        ShowValue(instant: false);
    }

    public override void OnSelect(EventData e)
    {
        base.OnSelect(e);
        ShowColors(SelectionState.Highlighted);
    }

    public override void OnDeselect(EventData e)
    {
        base.OnDeselect(e);
        ShowValue(instant: true);
    }

    public override void OnSubmit(EventData e)
    {
        base.OnSubmit(e);
        ShowColors(SelectionState.Pressed);
    }
}
