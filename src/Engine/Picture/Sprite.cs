namespace Engine;

/// <summary>A rectangular part of a texture, in pixels, that is displayed as an image of its own.</summary>
public sealed class Sprite : Asset
{
    [Authored] public Texture? Texture { get; set; }
    [Authored] public Rect Rect { get; set; }
    /// <summary>
    /// The point of the sprite that is at the position of its object: (0, 0) is the lower left corner, (1, 1) the upper
    /// right one.
    /// </summary>
    [Authored] public Vector2 Pivot { get; set; } = new(0.5f);
    [Authored] public float PixelsPerUnit { get; set; } = 1;
    /// <summary>Widths of the left, lower, right and upper border, in pixels.</summary>
    /// <remarks>The borders keep their size when the sprite is stretched.</remarks>
    [Authored] public Vector4 Border { get; set; }
    /// <summary>
    /// How far the sprite extends beyond the left, lower, right and upper edge of the rectangle in which it is
    /// displayed, in pixels.
    /// </summary>
    /// <remarks>Used for shadows, for example. The widths in <see cref="Border"/> include this margin.</remarks>
    [Authored] public Vector4 Margin { get; set; }
    /// <summary>True if the edges and the centre are tiled instead of stretched.</summary>
    [Authored] public bool Repeats { get; set; }

    /// <summary>Creates a sprite that shows a whole texture.</summary>
    public static Sprite Of(Texture texture) =>
        new() { Name = texture.Name, Texture = texture, Rect = new(0, 0, texture.Width, texture.Height) };
}
