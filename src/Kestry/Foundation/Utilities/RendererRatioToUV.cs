namespace Kestry.Utilities;

/// <summary>Lays a texture on so that it is not stretched on a thing that is longer than high, or the other way round.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class RendererRatioToUV : Component
{
    [Authored] public string TexturePropertyName = "_MainTex";
    /// <summary>For things whose mesh is a square.</summary>
    [Authored] public bool UseScaleInsteadOfBounds;

    protected override void OnWake()
    {
        if (string.IsNullOrEmpty(TexturePropertyName) || Get<Renderer>() is not { } renderer) return;
        var size = UseScaleInsteadOfBounds ? Transform.WorldScale : renderer.WorldBounds.Size;
        var tiling = size.X > size.Y ? new Vector2(1, size.Y / size.X) : new Vector2(size.X / size.Y, 1);
        renderer.Material?.SetTiling(TexturePropertyName, tiling);
    }
}
