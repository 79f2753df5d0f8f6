namespace Engine;

/// <summary>Draws a sprite as a flat quad.</summary>
public sealed class SpriteRenderer : Renderer
{
    private static readonly Material s_plain = new(Shader.Flat) { Name = "Sprite" };

    private Mesh? _mesh;
    private Sprite? _meshSprite;

    public SpriteRenderer() => SharedMaterials = [s_plain];

    [Authored] public Sprite? Sprite { get; set; }
    [Authored] public Color Color { get; set; } = Color.White;
    [Authored] public bool FlipX { get; set { field = value; _meshSprite = null; } }
    [Authored] public bool FlipY { get; set { field = value; _meshSprite = null; } }

    internal override Color Tint => Color;
    internal override Texture? OwnTexture => Sprite?.Texture;

    public override Mesh? DrawnMesh
    {
        get
        {
            if (Sprite is not { IsGone: false } sprite) return null;
            if (ReferenceEquals(_meshSprite, sprite) && _mesh is not null) return _mesh;
            _meshSprite = sprite;
            return _mesh = Build(sprite);
        }
    }

    private Mesh Build(Sprite sprite)
    {
        var size = sprite.Rect.Size / sprite.PixelsPerUnit;
        Vector2 low = -size * sprite.Pivot, high = low + size;
        int width = sprite.Texture?.Width ?? 1, height = sprite.Texture?.Height ?? 1;
        var textureSize = new Vector2(Math.Max(1, width), Math.Max(1, height));
        Vector2 from = sprite.Rect.Min / textureSize, to = sprite.Rect.Max / textureSize;
        if (FlipX) (from.X, to.X) = (to.X, from.X);
        if (FlipY) (from.Y, to.Y) = (to.Y, from.Y);
        return new Mesh
        {
            Name = sprite.Name,
            Vertices = [new(low, 0), new(low.X, high.Y, 0), new(high, 0), new(high.X, low.Y, 0)],
            Uv = [from, new(from.X, to.Y), to, new(to.X, from.Y)],
            Triangles = [0, 1, 2, 0, 2, 3]
        };
    }
}
