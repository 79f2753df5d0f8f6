using Kestry.Serialization.MessagePack.AOT;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Characters;

public sealed class CharactersFeature : Feature
{
    public override void AddFormatters() =>
        AotResolverGetFormatterHelper.Register<TrotlingProxyData, TrotlingProxyDataFormatter>();

    internal sealed class TrotlingProxyDataFormatter : ProxyDataFormatter<TrotlingProxyData>;
}
