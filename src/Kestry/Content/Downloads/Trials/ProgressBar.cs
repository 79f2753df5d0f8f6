namespace Kestry.Downloads;

/// <summary>Draws a blue progress bar with a text on a black background, for developer tools.</summary>
public static class ProgressBar
{
    private static GuiStyle? s_background, s_fill, s_text;

    static ProgressBar() => Statics.Resetting += static () => s_background = s_fill = s_text = null;

    /// <param name="ratio">The progress, from 0 to 1.</param>
    public static void Draw(float ratio, string text, float screenWidth, float screenHeight)
    {
        s_background ??= new GuiStyle { Background = Pixel(0, 0, 0) };
        s_fill ??= new GuiStyle { Background = Pixel(0, 0, 255), Alignment = Alignment.MiddleCenter };
        s_text ??= new GuiStyle(Gui.Skin.Label) { Alignment = Alignment.MiddleCenter, FontSize = 16 };
        Gui.BeginHorizontal(s_background);
        Gui.Box("", s_fill, new(Width: screenWidth * 0.96875f * Math.Clamp(ratio, 0, 1), Height: screenHeight / 25));
        Gui.FlexibleSpace();
        Gui.EndHorizontal();
        Gui.Label(Gui.LastRect, text, s_text);
    }

    private static Texture Pixel(byte red, byte green, byte blue)
    {
        var pixel = new Texture(1, 1);
        pixel.SetPixels([new Color32(red, green, blue, 255)]);
        return pixel;
    }
}
