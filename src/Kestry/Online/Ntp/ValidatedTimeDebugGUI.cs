namespace Kestry.Ntp;

/// <summary>Shows the current time to developers: in green if it is trusted, otherwise in red.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ValidatedTimeDebugGUI : Component
{
    private GuiStyle? _style;

    protected override void OnEnabled() => Gui.Drawing += Draw;
    protected override void OnDisabled() => Gui.Drawing -= Draw;

    private void Draw()
    {
        var screen = new Rect(Vector2.Zero, Display.Main.RenderingSize);
        _style ??= new GuiStyle(Gui.Skin.Box)
        {
            Background = null,
            Alignment = Alignment.LowerCenter,
            FontStyle = FontStyle.Bold,
            FontSize = (int)MathF.Round(screen.Height / 50, MidpointRounding.ToEven)
        };
        var previousColor = Gui.Color;
        Gui.Color = ValidatedTime.IsTrusted ? Color.Green : Color.Red;
        Gui.Box(screen, ValidatedTime.Instance.ToString(), _style);
        Gui.Color = previousColor;
    }
}
