using Kestry.Serialization.MessagePack.AOT;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Characters;

public sealed class CharactersRoom : Room
{
    public override void AddRecords() => AotResolverGetFormatterHelper.Register<TrotlingProxyData, TrotlingProxyDataFormatter>();

    internal sealed class TrotlingProxyDataFormatter : ProxyDataFormatter<TrotlingProxyData>;
}
