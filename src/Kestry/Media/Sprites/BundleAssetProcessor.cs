using Kestry.Sprites;

namespace Kestry.Assets;

/// <summary>Makes one with the running program what was packed elsewhere: its shaders are ours.</summary>
public sealed class BundleAssetProcessor : IAssetProcessor
{
    private const string FallbackShader = "KestrySprite/UnlitBlendColor";

    public void Process(object? asset, object? source)
    {
        if (((asset as Component)?.Object ?? asset) is not SceneObject root || source is not Bundle) return;
        foreach (var renderer in root.AllInChildren<Renderer>(inactive: true))
            if (renderer.SharedMaterial is { } material) material.Shader = KestrySprite.FindShader(material.Shader.Name) ?? KestrySprite.FindShader(FallbackShader)!;
        foreach (var sprite in root.AllInChildren<KestrySprite>(inactive: true)) sprite.Refresh(checkForOriginalMaterial: true);
    }
}

/// <remarks>Nobody in this program uses it.</remarks>
public static class AssetBundleExtensions
{
    /// <summary>The sprites of an atlas that lies in the bundle under this name; null for none.</summary>
    public static KestrySpriteAtlasData? LoadAtlasData(this Bundle bundle, string name) => bundle.Load<SceneObject>(name)?.Get<KestrySpriteAtlasData>();
}
