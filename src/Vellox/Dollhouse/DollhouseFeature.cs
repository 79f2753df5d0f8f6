using Kestry.Serialization.MessagePack.AOT;
using Kestry.Vellox.Dollhouse.Painting;

namespace Kestry.Vellox.Dollhouse;

public sealed class DollhouseFeature : Feature
{
    public override void AddFormatters() => AotResolverGetFormatterHelper
        .Register<PaintableSurfaceProxyData, PaintableSurfaceProxyDataFormatter2696098045>();

    /// <summary>Reads and writes save data.</summary>
    /// <remarks>Never change the names or the order of the values, because they are part of the save format.</remarks>
    internal sealed class PaintableSurfaceProxyDataFormatter2696098045()
        : ProxyDataFormatter<PaintableSurfaceProxyData>(
        new Member<AssetReference?>("PaintTextureAssetReference", r => r.PaintTextureAssetReference, (r, v) => r.PaintTextureAssetReference = v));
}
