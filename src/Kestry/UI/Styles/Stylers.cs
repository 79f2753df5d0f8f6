using Kestry.Extensions;

namespace Kestry.UI;

/// <summary>Applies the button colours of the style to a button.</summary>
/// <remarks>Not used by this app.</remarks>
public class ButtonStyler : Component, IKUIStylable
{
    [Authored] private KUIButton? _button = null;
    [Authored] private bool _isBackgroundStyled = true, _isForegroundStyled = true;

    public KUIStyleResource? Style { set => SetStyle(value); }

    /// <summary>
    /// Finds the button whose style this component sets, which is on the same object. Called automatically if no button
    /// is set in the content.
    /// </summary>
    public void Reset() => _button = Get<KUIButton>();

    protected override void OnFieldsRestored()
    {
        if (_button == null) Reset();
    }

    public void SetStyle(KUIStyleResource? style)
    {
        if (_button == null || style == null || !KUIStyleResource.ShouldStyleBackground(_button.ActiveStyleMask))
            return;
        if (_isBackgroundStyled) _button.BackgroundColors = style.ButtonColors;
        if (_isForegroundStyled) _button.ForegroundColors = style.ButtonTextColors;
    }
}

/// <summary>Applies one colour of the style to a graphic.</summary>
public class GraphicColorStyler : Component, IKUIStylable
{
    public enum ColorType { Default, Neutral, NeutralInverted, Primary, PrimaryInverted, Text, TextInverted }

    [Authored] private Graphic? _target = null;
    [Authored] private ColorType _colorType = ColorType.Default;

    public KUIStyleResource? Style { set => SetStyle(value); }

    public void SetStyle(KUIStyleResource? style)
    {
        if (_target != null && style != null) _target.Color = GetColor(style, _colorType);
    }

    public static Color32 GetColor(KUIStyleResource style, ColorType type) => type switch
    {
        ColorType.Neutral => style.NeutralColor,
        ColorType.NeutralInverted => style.NeutralColor.Invert(includeAlpha: false),
        ColorType.Primary => style.PrimaryColor,
        ColorType.PrimaryInverted => style.PrimaryColor.Invert(includeAlpha: false),
        ColorType.TextInverted => style.TextColor.Invert(includeAlpha: false),
        _ => style.TextColor
    };
}

/// <summary>Applies the colours of the style to a text field.</summary>
/// <remarks>Not used by this app.</remarks>
public class TextFieldStyler : Component, IKUIStylable
{
    [Authored] private KUIImage? _background = null;
    [Authored] private KUIText? _text = null;

    public KUIStyleResource? Style { set => SetStyle(value); }

    public void SetStyle(KUIStyleResource? style)
    {
        if (style == null) return;
        if (_background != null) _background.Color = style.NeutralColor;
        if (_text != null) _text.Color = style.TextColor;
    }
}
