namespace Kestry.UI;

/// <summary>The ground of a screen in the colour of its style.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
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
