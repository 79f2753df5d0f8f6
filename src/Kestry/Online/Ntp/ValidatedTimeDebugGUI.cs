namespace Kestry.Ntp;

/// <summary>Shows developers what time it is, in green when that can be trusted.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class ValidatedTimeDebugGUI : Component
{
    private GuiStyle? _style;

    protected override void OnEnabled() => Gui.Drawing += Draw;
    protected override void OnDisabled() => Gui.Drawing -= Draw;

    private void Draw()
    {
        var screen = new Rect(Vector2.Zero, Display.Main.RenderingSize);
        _style ??= new GuiStyle(Gui.Skin.Box) { Background = null, Alignment = Alignment.LowerCenter, FontStyle = FontStyle.Bold, FontSize = (int)MathF.Round(screen.Height / 50, MidpointRounding.ToEven) };
        var usual = Gui.Color;
        Gui.Color = ValidatedTime.IsTrusted ? Color.Green : Color.Red;
        Gui.Box(screen, ValidatedTime.Instance.ToString(), _style);
        Gui.Color = usual;
    }
}
