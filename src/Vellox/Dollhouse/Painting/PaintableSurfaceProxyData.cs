using Kestry.Proxies;

namespace Kestry.Vellox.Dollhouse.Painting;

/// <summary>What is stored of a wall or a floor.</summary>
[Known]
public sealed class PaintableSurfaceProxyData : ObjectProxyData
{
    [Authored] public AssetReference? PaintTextureAssetReference { get; set; }
}
