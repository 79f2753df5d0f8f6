namespace Kestry.UI;

/// <summary>A toggle that looks like a button and stays pressed while it is on.</summary>
public class KUIToggleButton : KUIToggle
{
    [Authored] private KUIText? _text = null;

    public string Text
    {
        get => _text != null ? _text!.Value : "";
        set
        {
            if (_text != null) _text!.SetValue(value);
        }
    }

    public Font? Font => _text != null ? _text!.Font : null;

    public FontStyle FontStyle
    {
        get => _text != null ? _text!.Style : FontStyle.Normal;
        set
        {
            if (_text != null) _text!.SetStyle(value);
        }
    }
}
