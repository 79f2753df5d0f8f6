using Kestry.Serialization.MessagePack.AOT;

namespace Kestry.Vellox.Props;

public sealed class PropsRoom : Room
{
    public override void AddRecords() => AotResolverGetFormatterHelper.Register<EditModePropData, EditModePropDataFormatter3289440464>();

    internal sealed class EditModePropDataFormatter3289440464() : ProxyDataFormatter<EditModePropData>(
        new Member<int>("OrientationIndex", r => r.OrientationIndex, (r, v) => r.OrientationIndex = v),
        new Member<AssetReference?>("PaintTextureAssetReference", r => r.PaintTextureAssetReference, (r, v) => r.PaintTextureAssetReference = v));
}
