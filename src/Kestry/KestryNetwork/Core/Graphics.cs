namespace Kestry.KestryNetwork;

public static class GraphicExtensions
{
    private const int UsualDpi = 132, UsualSize = 128;

    /// <summary>How many times finer than usual the screen is, in whole numbers.</summary>
    public static float ScreenScale => Display.Main.Dpi > 0 ? MathF.Floor(Display.Main.Dpi / UsualDpi) : 1;

    /// <summary>Of a square icon, in pixels.</summary>
    public static Vector3 GetIconResolution(int standardResolution)
    {
        float size = standardResolution / UsualSize * ScreenScale * UsualSize;
        return new(size, size, 1);
    }

    /// <summary>All of it, a pixel a unit, with its middle as the pivot.</summary>
    public static Sprite SpriteFromTexture(this Texture texture) => Sprite.Of(texture);
}
