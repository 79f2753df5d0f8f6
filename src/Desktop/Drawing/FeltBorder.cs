namespace Desktop.Drawing;

/// <summary>Plum felt, with a running stitch along the picture that lies on it.</summary>
internal sealed class FeltBorder
{
    private const int Beside = 9, Thick = 3, Stitch = 15, Gap = 10;              // pixels

    private static readonly Color32 felt = new(0x7C, 0x4A, 0x6B, 255), thread = new(0xF7, 0xEB, 0xD3, 255);

    private Texture? sheet;
    private Rect lastArea;

    public Texture Around(Rect area, Vector2 window)
    {
        var (width, height) = ((int)window.X, (int)window.Y);
        if (sheet is { IsGone: false } && (sheet.Width, sheet.Height) == (width, height) && area == lastArea) return sheet;
        lastArea = area;
        Objects.DestroyNow(sheet);
        sheet = new Texture(width, height);
        var grain = Resources.Load<Texture>("Textures/Grain") ?? sheet;
        var pixels = sheet.Pixels;
        var wool = grain.ReadOnlyPixels;
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++)
            {
                if (area.Contains(new(x, y))) continue;
                // How far from the picture, and how far along it.
                int aside = (int)Math.Max(Math.Max(area.X - x, x - area.XMax), Math.Max(area.Y - y, y - area.YMax)), along = area.X > 0 ? y : x;
                var dye = aside is >= Beside and < Beside + Thick && along % (Stitch + Gap) < Stitch ? thread : felt;
                pixels[y * width + x] = Color.Lerp(dye, Color.Black, 0.3f - 0.3f * wool[y % grain.Height * grain.Width + x % grain.Width].R / 255f);
            }
        return sheet;
    }
}
