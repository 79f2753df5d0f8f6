namespace Kestry.KestryNetwork;

public static class GraphicExtensions
{
    private const int ReferenceDpi = 132, ReferenceSize = 128;

    /// <summary>Pixel density of the display relative to 132 dpi, rounded down.</summary>
    public static float ScreenScale => Display.Main.Dpi > 0 ? MathF.Floor(Display.Main.Dpi / ReferenceDpi) : 1;

    /// <summary>
    /// Returns the size of a square icon in pixels: the standard resolution, rounded down to a multiple of 128, times
    /// <see cref="ScreenScale"/>.
    /// </summary>
    public static Vector3 GetIconResolution(int standardResolution)
    {
        float size = standardResolution / ReferenceSize * ScreenScale * ReferenceSize;
        return new(size, size, 1);
    }

    /// <summary>
    /// Creates a sprite that shows the whole texture, with one pixel per unit and the pivot in the center.
    /// </summary>
    public static Sprite SpriteFromTexture(this Texture texture) => Sprite.Of(texture);
}
