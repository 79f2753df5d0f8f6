namespace Engine;

/// <summary>A part of a texture, in pixels, that is shown as a picture of its own.</summary>
public sealed class Sprite : Asset
{
    [Authored] public Texture? Texture { get; set; }
    [Authored] public Rect Rect { get; set; }
    [Authored] public Vector2 Pivot { get; set; } = new(0.5f);
    [Authored] public float PixelsPerUnit { get; set; } = 1;
    /// <summary>Left, bottom, right, top: what keeps its size when the sprite is stretched.</summary>
    [Authored] public Vector4 Border { get; set; }
    /// <summary>Left, bottom, right, top: what hangs out of the rectangle that it is shown in, such as an edge and its shadow. The border counts it in.</summary>
    [Authored] public Vector4 Margin { get; set; }
    /// <summary>Edges and middle are repeated, not stretched.</summary>
    [Authored] public bool Repeats { get; set; }

    /// <summary>The whole of a texture.</summary>
    public static Sprite Of(Texture texture) => new() { Name = texture.Name, Texture = texture, Rect = new(0, 0, texture.Width, texture.Height) };
}
