namespace Engine;

/// <summary>Shows a sprite, or fills its rectangle with the colour if there is none.</summary>
/// <remarks>
/// A sprite with borders is sliced: only the parts between the borders are stretched or repeated. The corners keep
/// their size, and the edges their thickness.
/// </remarks>
public class Image : Graphic
{
    private const int MaxTiles = 64;

    [Authored] public virtual Sprite? Sprite { get; set => Change(ref field, value); }

    /// <summary>If set, this sprite is drawn instead of <see cref="Sprite"/>.</summary>
    /// <remarks>Used to show the states of a control.</remarks>
    public virtual Sprite? OverrideSprite { get; set => Change(ref field, value); }

    [Authored]
    public virtual bool PreserveAspect
    {
        get;
        set
        {
            field = value;
            MarkDirty();
        }
    }

    /// <summary>True if the part inside the sprite's borders is drawn.</summary>
    /// <remarks>If false, only the borders are drawn, like an empty frame.</remarks>
    [Authored]
    public virtual bool HasMiddle
    {
        get;
        set
        {
            field = value;
            MarkDirty();
        }
    } = true;

    private Sprite? CurrentSprite => IsMissing(OverrideSprite) ? IsMissing(Sprite) ? null : Sprite : OverrideSprite;

    public override Texture? Texture => CurrentSprite?.Texture;

    private void Change(ref Sprite? current, Sprite? value)
    {
        if (ReferenceEquals(current, value)) return;
        current = value;
        MarkDirty();
        MarkLayout();
    }

    /// <summary>Resizes the rectangle to the size of the sprite, without the sprite's margin.</summary>
    public void SetNativeSize()
    {
        if (CurrentSprite is { } sprite) Rect.SizeDelta = SizeWithoutMargin(sprite) - (Rect.Size - Rect.SizeDelta);
    }

    /// <summary>Returns the size that the sprite needs.</summary>
    /// <remarks>A sprite with borders can be stretched, so it only needs enough space for its borders.</remarks>
    public override LayoutSizes SizesAlong(int axis)
    {
        if (CurrentSprite is not { } sprite) return new LayoutSizes(0, 0, -1);
        var (border, margin) = (sprite.Border, sprite.Margin);
        if (border == Vector4.Zero) return new LayoutSizes(0, SizeWithoutMargin(sprite)[axis], -1);
        float width = border.X + border.Z - margin.X - margin.Z;
        float height = border.Y + border.W - margin.Y - margin.W;
        return new LayoutSizes(0, (new Vector2(width, height) / sprite.PixelsPerUnit)[axis], -1);
    }

    /// <summary>Returns the size of a sprite without its margin, in canvas units.</summary>
    private static Vector2 SizeWithoutMargin(Sprite sprite)
    {
        var margin = new Vector2(sprite.Margin.X + sprite.Margin.Z, sprite.Margin.Y + sprite.Margin.W);
        return (sprite.Rect.Size - margin) / sprite.PixelsPerUnit;
    }

    // ---- Shape ----

    public override void BuildMesh(VertexList into)
    {
        var rect = Rect.Rect;
        if (rect.Width <= 0 || rect.Height <= 0) return;
        if (CurrentSprite is not { Texture: { } texture } sprite)
        {
            // Without a sprite, fill the rectangle with the colour if one was set. If not, the sprite may still be
            // loading, so draw nothing.
            if (HasColor && Alpha > 0) into.AddQuad(rect, default, Color);
            return;
        }
        var size = SizeWithoutMargin(sprite);
        if (PreserveAspect && size is { X: > 0, Y: > 0 }) rect = FitAspect(rect, size.X / size.Y);
        if (sprite.Border != Vector4.Zero)
        {
            BuildSliced(into, AddMargin(rect, sprite.Margin / sprite.PixelsPerUnit), sprite, texture);
            return;
        }
        var stretch = rect.Size / Vector2.Max(size, new Vector2(1e-3f)) / sprite.PixelsPerUnit;
        var margin = sprite.Margin * new Vector4(stretch, stretch.X, stretch.Y);
        into.AddQuad(AddMargin(rect, margin), ToUV(sprite.Rect, texture), Color);
    }

    private Rect FitAspect(Rect rect, float aspect)
    {
        bool isTooWide = rect.Width > rect.Height * aspect;
        var size = isTooWide
            ? new Vector2(rect.Height * aspect, rect.Height)
            : new Vector2(rect.Width, rect.Width / aspect);
        return new Rect(rect.Position + (rect.Size - size) * Rect.Pivot, size);
    }

    private static Rect AddMargin(Rect rect, Vector4 margin) =>
        Engine.Rect.Between(rect.Min - new Vector2(margin.X, margin.Y), rect.Max + new Vector2(margin.Z, margin.W));

    private static Rect ToUV(Rect pixels, Texture texture) => new(
        pixels.X / texture.Width,
        pixels.Y / texture.Height,
        pixels.Width / texture.Width,
        pixels.Height / texture.Height);

    /// <summary>Builds nine parts: corners keep their size, edges and the middle fill the rest.</summary>
    private void BuildSliced(VertexList into, Rect rect, Sprite sprite, Texture texture)
    {
        // If two opposite borders together are larger than the rectangle, all borders shrink by the same factor.
        var border = sprite.Border / sprite.PixelsPerUnit;
        float maxScaleX = rect.Width / Math.Max(1e-3f, border.X + border.Z);
        float maxScaleY = rect.Height / Math.Max(1e-3f, border.Y + border.W);
        border *= Math.Min(1, Math.Min(maxScaleX, maxScaleY));
        ReadOnlySpan<float> x = [rect.XMin, rect.XMin + border.X, rect.XMax - border.Z, rect.XMax];
        ReadOnlySpan<float> y = [rect.YMin, rect.YMin + border.Y, rect.YMax - border.W, rect.YMax];
        var pixels = sprite.Rect;
        var cut = sprite.Border;
        ReadOnlySpan<float> u = [pixels.XMin, pixels.XMin + cut.X, pixels.XMax - cut.Z, pixels.XMax];
        ReadOnlySpan<float> v = [pixels.YMin, pixels.YMin + cut.Y, pixels.YMax - cut.W, pixels.YMax];
        for (int row = 0; row < 3; row++)
            for (int column = 0; column < 3; column++)
            {
                if (row == 1 && column == 1 && !HasMiddle) continue;
                var part = Engine.Rect.Between(new(x[column], y[row]), new(x[column + 1], y[row + 1]));
                var source = Engine.Rect.Between(new(u[column], v[row]), new(u[column + 1], v[row + 1]));
                if (part.Width <= 0.01f || part.Height <= 0.01f) continue;
                var tile = part.Size;
                if (sprite.Repeats && column == 1) tile.X = TileSize(part.Width, source.Width / sprite.PixelsPerUnit);
                if (sprite.Repeats && row == 1) tile.Y = TileSize(part.Height, source.Height / sprite.PixelsPerUnit);
                AddTiles(into, part, source, tile, texture);
            }
    }

    private static float TileSize(float length, float tileLength) =>
        tileLength <= 0 ? length : Math.Max(tileLength, length / MaxTiles);

    /// <summary>
    /// Fills a rectangular part of the image with tiles. The last tile of a row is cut off, not squeezed, so that the
    /// texture has the same scale everywhere.
    /// </summary>
    private void AddTiles(VertexList into, Rect part, Rect source, Vector2 tile, Texture texture)
    {
        for (float x = 0; x < part.Width - 0.01f; x += tile.X)
            for (float y = 0; y < part.Height - 0.01f; y += tile.Y)
            {
                var size = Vector2.Min(tile, part.Size - new Vector2(x, y));
                var area = new Rect(part.Position + new Vector2(x, y), size);
                var pixels = new Rect(source.Position, source.Size * size / tile);
                into.AddQuad(area, ToUV(pixels, texture), Color);
            }
    }
}
