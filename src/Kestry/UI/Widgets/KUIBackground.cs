namespace Kestry.UI;

/// <summary>Fills the background of a view with the background colour of its style.</summary>
/// <remarks>Not used by this app.</remarks>
public class KUIBackground : Component, IKUIElement, IKUIStylable
{
    [Authored] private KUIStyleResource? _style = null;
    private KUIImage? _image;

    public KUIStyleResource? Style { set => SetStyle(value); }

    public void SetStyle(KUIStyleResource? style)
    {
        if (style == null) return;
        _style = style;
        LoadColorFromStyle(_style);
    }

    public void LoadColorFromStyle(KUIStyleResource? style)
    {
        if (_image != null && style != null) _image.Color = style.BackgroundColor;
    }

    public void SetImageEnabled(bool isEnabled)
    {
        if (_image != null) _image.Enabled = isEnabled;
    }

    protected override void OnWake()
    {
        _image = Get<KUIImage>();
        LoadColorFromStyle(_style);
    }

    protected override void OnEnabled() => SetImageEnabled(Enabled);
    protected override void OnDisabled() => SetImageEnabled(Enabled);
}
