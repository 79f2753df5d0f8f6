namespace Engine;

/// <summary>Shows a sprite. One with borders is stretched between them only, so that corners and stitches keep their size.</summary>
public class Image : Graphic
{
    [Authored] public virtual Sprite? Sprite { get; set => Change(ref field, value); }

    /// <summary>Shown in place of the sprite, which comes back when there is none: for states of a control.</summary>
    public virtual Sprite? OverrideSprite { get; set => Change(ref field, value); }

    [Authored] public virtual bool PreserveAspect
    {
        get;
        set
        {
            field = value;
            MarkDirty();
        }
    }

    /// <summary>Leaves out what lies within the borders.</summary>
    [Authored] public virtual bool HasMiddle
    {
        get;
        set
        {
            field = value;
            MarkDirty();
        }
    } = true;

    private Sprite? Shown => IsMissing(OverrideSprite) ? IsMissing(Sprite) ? null : Sprite : OverrideSprite;

    public override Texture? Texture => Shown?.Texture;

    private void Change(ref Sprite? part, Sprite? to)
    {
        if (ReferenceEquals(part, to)) return;
        part = to;
        MarkDirty();
        MarkLayout();
    }

    public override void SetNativeSize()
    {
        if (Shown is { } sprite) Rect.SizeDelta = sprite.Rect.Size / sprite.PixelsPerUnit - (Rect.Size - Rect.SizeDelta);
    }

    /// <summary>What has borders asks for no more than these.</summary>
    public override LayoutSizes SizesAlong(int axis)
    {
        if (Shown is not { } sprite) return new LayoutSizes(0, 0, -1);
        var border = new Vector2(sprite.Border.X + sprite.Border.Z, sprite.Border.Y + sprite.Border.W);
        return new LayoutSizes(0, (sprite.Border == Vector4.Zero ? sprite.Rect.Size : border)[axis] / sprite.PixelsPerUnit, -1);
    }

    public override void BuildMesh(VertexList into)
    {
        var place = Rect.Rect;
        if (place.Width <= 0 || place.Height <= 0) return;
        if (Shown is not { Texture: { } texture } sprite)
        {
            into.AddQuad(place, default, Color);            // a plain sheet of its colour
            return;
        }
        if (PreserveAspect && sprite.Rect is { Width: > 0, Height: > 0 }) place = Fitting(place, sprite.Rect.Width / sprite.Rect.Height);
        if (sprite.Border == Vector4.Zero) into.AddQuad(place, Part(sprite.Rect, texture), Color);
        else Stretched.Build(into, place, sprite, texture, Color, HasMiddle);
    }

    private Rect Fitting(Rect place, float aspect)
    {
        var size = place.Width > place.Height * aspect ? new Vector2(place.Height * aspect, place.Height) : new Vector2(place.Width, place.Width / aspect);
        return new Rect(place.Position + (place.Size - size) * Rect.Pivot, size);
    }

    internal static Rect Part(Rect pixels, Texture of) => new(pixels.X / of.Width, pixels.Y / of.Height, pixels.Width / of.Width, pixels.Height / of.Height);
}

/// <summary>
/// Nine parts: corners keep their size, edges and the middle fill the rest. Parts that repeat do so a whole number of times, so that a row of
/// stitches never ends in half a stitch.
/// </summary>
internal static class Stretched
{
    private const int MostRepeats = 64;

    public static void Build(VertexList into, Rect place, Sprite sprite, Texture texture, Color32 color, bool hasMiddle)
    {
        var border = sprite.Border / sprite.PixelsPerUnit;
        // A rectangle smaller than both borders shrinks them alike.
        float shrink = Math.Min(1, Math.Min(place.Width / Math.Max(1e-3f, border.X + border.Z), place.Height / Math.Max(1e-3f, border.Y + border.W)));
        border *= shrink;
        ReadOnlySpan<float> x = [place.XMin, place.XMin + border.X, place.XMax - border.Z, place.XMax];
        ReadOnlySpan<float> y = [place.YMin, place.YMin + border.Y, place.YMax - border.W, place.YMax];
        var pixels = sprite.Rect;
        ReadOnlySpan<float> u = [pixels.XMin, pixels.XMin + sprite.Border.X, pixels.XMax - sprite.Border.Z, pixels.XMax];
        ReadOnlySpan<float> v = [pixels.YMin, pixels.YMin + sprite.Border.Y, pixels.YMax - sprite.Border.W, pixels.YMax];
        for (int row = 0; row < 3; row++)
            for (int column = 0; column < 3; column++)
            {
                if (row == 1 && column == 1 && !hasMiddle) continue;
                var part = Rect.Between(new(x[column], y[row]), new(x[column + 1], y[row + 1]));
                var from = Rect.Between(new(u[column], v[row]), new(u[column + 1], v[row + 1]));
                if (part.Width <= 0 || part.Height <= 0) continue;
                int across = sprite.Repeats && column == 1 ? Repeats(part.Width, from.Width / sprite.PixelsPerUnit) : 1;
                int up = sprite.Repeats && row == 1 ? Repeats(part.Height, from.Height / sprite.PixelsPerUnit) : 1;
                var uv = Image.Part(from, texture);
                var size = new Vector2(part.Width / across, part.Height / up);
                for (int i = 0; i < across; i++)
                    for (int j = 0; j < up; j++) into.AddQuad(new Rect(part.Position + size * new Vector2(i, j), size), uv, color);
            }
    }

    private static int Repeats(float length, float of) => of <= 0 ? 1 : Math.Clamp((int)MathF.Round(length / of), 1, MostRepeats);
}
