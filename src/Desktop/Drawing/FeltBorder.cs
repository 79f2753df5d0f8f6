namespace Desktop.Drawing;

/// <summary>A border of plum-coloured felt, which fills the window around the image of the game.</summary>
/// <remarks>A running stitch decorates its inner edge.</remarks>
internal sealed class FeltBorder
{
    private const int StitchDistance = 9, StitchWidth = 3, StitchLength = 15, StitchGap = 10;       // pixels

    private static readonly Color32 s_felt = new(0x7C, 0x4A, 0x6B, 255), s_thread = new(0xF7, 0xEB, 0xD3, 255);

    private Texture? _texture;
    private Rect _lastArea;

    public Texture Around(Rect area, Vector2 window)
    {
        var (width, height) = ((int)window.X, (int)window.Y);
        if (_texture is { IsGone: false } && (_texture.Width, _texture.Height) == (width, height) && area == _lastArea)
            return _texture;
        _lastArea = area;
        Objects.DestroyNow(_texture);
        _texture = new Texture(width, height);
        var grainTexture = Resources.Load<Texture>("Textures/Grain") ?? _texture;
        var pixels = _texture.Pixels;
        var grainPixels = grainTexture.ReadOnlyPixels;
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++)
            {
                if (area.Contains(new(x, y))) continue;
                float beside = Math.Max(area.X - x, x - area.XMax), above = Math.Max(area.Y - y, y - area.YMax);
                int distance = (int)Math.Max(beside, above), edgePosition = area.X > 0 ? y : x;
                bool isInSeam = distance is >= StitchDistance and < StitchDistance + StitchWidth;
                bool isStitch = isInSeam && edgePosition % (StitchLength + StitchGap) < StitchLength;
                var grain = grainPixels[y % grainTexture.Height * grainTexture.Width + x % grainTexture.Width];
                float shade = 0.3f - 0.3f * grain.R / 255f;
                pixels[y * width + x] = Color.Lerp(isStitch ? s_thread : s_felt, Color.Black, shade);
            }
        return _texture;
    }
}
