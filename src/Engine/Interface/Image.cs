namespace Engine;

/// <summary>
/// Shows a sprite. One with borders is stretched between them only, so that corners and stitches keep their size. Without a sprite it is a sheet of the
/// colour that it was given; until it was given any, it waits for its picture and shows nothing.
/// </summary>
public class Image : Graphic
{
    private const int MostTiles = 64;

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

    /// <summary>Takes the size that its picture has.</summary>
    public void SetNativeSize()
    {
        if (Shown is { } sprite) Rect.SizeDelta = FaceOf(sprite) - (Rect.Size - Rect.SizeDelta);
    }

    /// <summary>What has borders asks for no more than these.</summary>
    public override LayoutSizes SizesAlong(int axis)
    {
        if (Shown is not { } sprite) return new LayoutSizes(0, 0, -1);
        var (border, margin) = (sprite.Border, sprite.Margin);
        var corners = new Vector2(border.X + border.Z - margin.X - margin.Z, border.Y + border.W - margin.Y - margin.W) / sprite.PixelsPerUnit;
        return new LayoutSizes(0, (border == Vector4.Zero ? FaceOf(sprite) : corners)[axis], -1);
    }

    /// <summary>Its size without what hangs out.</summary>
    private static Vector2 FaceOf(Sprite sprite) =>
        (sprite.Rect.Size - new Vector2(sprite.Margin.X + sprite.Margin.Z, sprite.Margin.Y + sprite.Margin.W)) / sprite.PixelsPerUnit;

    // ---- Shape ----

    public override void BuildMesh(VertexList into)
    {
        var place = Rect.Rect;
        if (place.Width <= 0 || place.Height <= 0) return;
        if (Shown is not { Texture: { } texture } sprite)
        {
            if (HasColor && Alpha > 0) into.AddQuad(place, default, Color);
            return;
        }
        var face = FaceOf(sprite);
        if (PreserveAspect && face is { X: > 0, Y: > 0 }) place = Fitting(place, face.X / face.Y);
        if (sprite.Border != Vector4.Zero) BuildGrown(into, Around(place, sprite.Margin / sprite.PixelsPerUnit), sprite, texture);
        else
        {
            var stretch = place.Size / Vector2.Max(face, new Vector2(1e-3f)) / sprite.PixelsPerUnit;
            into.AddQuad(Around(place, sprite.Margin * new Vector4(stretch, stretch.X, stretch.Y)), Part(sprite.Rect, texture), Color);
        }
    }

    private Rect Fitting(Rect place, float aspect)
    {
        var size = place.Width > place.Height * aspect ? new Vector2(place.Height * aspect, place.Height) : new Vector2(place.Width, place.Width / aspect);
        return new Rect(place.Position + (place.Size - size) * Rect.Pivot, size);
    }

    private static Rect Around(Rect place, Vector4 margin) =>
        Engine.Rect.Between(place.Min - new Vector2(margin.X, margin.Y), place.Max + new Vector2(margin.Z, margin.W));

    private static Rect Part(Rect pixels, Texture of) => new(pixels.X / of.Width, pixels.Y / of.Height, pixels.Width / of.Width, pixels.Height / of.Height);

    /// <summary>Nine parts: corners keep their size, edges and the middle fill the rest.</summary>
    private void BuildGrown(VertexList into, Rect place, Sprite sprite, Texture texture)
    {
        // A rectangle smaller than both borders shrinks them alike.
        var border = sprite.Border / sprite.PixelsPerUnit;
        border *= Math.Min(1, Math.Min(place.Width / Math.Max(1e-3f, border.X + border.Z), place.Height / Math.Max(1e-3f, border.Y + border.W)));
        ReadOnlySpan<float> x = [place.XMin, place.XMin + border.X, place.XMax - border.Z, place.XMax];
        ReadOnlySpan<float> y = [place.YMin, place.YMin + border.Y, place.YMax - border.W, place.YMax];
        var pixels = sprite.Rect;
        ReadOnlySpan<float> u = [pixels.XMin, pixels.XMin + sprite.Border.X, pixels.XMax - sprite.Border.Z, pixels.XMax];
        ReadOnlySpan<float> v = [pixels.YMin, pixels.YMin + sprite.Border.Y, pixels.YMax - sprite.Border.W, pixels.YMax];
        for (int row = 0; row < 3; row++)
            for (int column = 0; column < 3; column++)
            {
                if (row == 1 && column == 1 && !HasMiddle) continue;
                var part = Engine.Rect.Between(new(x[column], y[row]), new(x[column + 1], y[row + 1]));
                var from = Engine.Rect.Between(new(u[column], v[row]), new(u[column + 1], v[row + 1]));
                if (part.Width <= 0.01f || part.Height <= 0.01f) continue;
                var tile = part.Size;
                if (sprite.Repeats && column == 1) tile.X = TileSize(part.Width, from.Width / sprite.PixelsPerUnit);
                if (sprite.Repeats && row == 1) tile.Y = TileSize(part.Height, from.Height / sprite.PixelsPerUnit);
                AddTiles(into, part, from, tile, texture);
            }
    }

    private static float TileSize(float length, float of) => of <= 0 ? length : Math.Max(of, length / MostTiles);

    /// <summary>The last tile of a row is cut, not squeezed: grain has the same size everywhere.</summary>
    private void AddTiles(VertexList into, Rect part, Rect from, Vector2 tile, Texture texture)
    {
        for (float x = 0; x < part.Width - 0.01f; x += tile.X)
            for (float y = 0; y < part.Height - 0.01f; y += tile.Y)
            {
                var size = Vector2.Min(tile, part.Size - new Vector2(x, y));
                into.AddQuad(new Rect(part.Position + new Vector2(x, y), size), Part(new Rect(from.Position, from.Size * size / tile), texture), Color);
            }
    }
}
