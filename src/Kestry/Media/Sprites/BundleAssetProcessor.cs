using Kestry.Sprites;

namespace Kestry.Assets;

/// <summary>
/// Adapts objects from an asset bundle to this app: replaces their shaders with those of the app, and rebuilds their
/// sprites.
/// </summary>
public sealed class BundleAssetProcessor : IAssetProcessor
{
    private const string FallbackShader = "KestrySprite/UnlitBlendColor";

    public void Process(object? asset, object? source)
    {
        if (((asset as Component)?.Object ?? asset) is not SceneObject root || source is not Bundle) return;
        foreach (var renderer in root.AllInChildren<Renderer>(inactive: true))
        {
            if (renderer.SharedMaterial is not { } material) continue;
            var shader = KestrySprite.FindShader(material.Shader.Name);
            material.Shader = shader ?? KestrySprite.FindShader(FallbackShader)!;
        }
        foreach (var sprite in root.AllInChildren<KestrySprite>(inactive: true))
            sprite.Refresh(checkForOriginalMaterial: true);
    }
}

/// <remarks>Not used by this app.</remarks>
public static class AssetBundleExtensions
{
    /// <summary>Returns null if the bundle has no sprite atlas with this name.</summary>
    public static KestrySpriteAtlasData? LoadAtlasData(this Bundle bundle, string name) =>
        bundle.Load<SceneObject>(name)?.Get<KestrySpriteAtlasData>();
}
