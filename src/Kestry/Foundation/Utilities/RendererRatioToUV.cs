namespace Kestry.Utilities;

/// <summary>
/// Adjusts the texture tiling to the aspect ratio of the object, so that the texture is not stretched.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class RendererRatioToUV : Component
{
    [Authored] public string TexturePropertyName = "_MainTex";
    /// <summary>Uses the object's scale as its size. Meant for objects whose mesh is a square.</summary>
    [Authored] public bool UseScaleInsteadOfBounds;

    protected override void OnWake()
    {
        if (string.IsNullOrEmpty(TexturePropertyName) || Get<Renderer>() is not { } renderer) return;
        var size = UseScaleInsteadOfBounds ? Transform.WorldScale : renderer.WorldBounds.Size;
        var tiling = size.X > size.Y ? new Vector2(1, size.Y / size.X) : new Vector2(size.X / size.Y, 1);
        renderer.Material?.SetTiling(TexturePropertyName, tiling);
    }
}
