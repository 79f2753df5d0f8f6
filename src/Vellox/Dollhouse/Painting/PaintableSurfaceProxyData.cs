using Kestry.Proxies;

namespace Kestry.Vellox.Dollhouse.Painting;

/// <summary>The saved data of a wall or floor.</summary>
[Known]
public sealed class PaintableSurfaceProxyData : ObjectProxyData
{
    [Authored] public AssetReference? PaintTextureAssetReference { get; set; }
}
