using Kestry.Proxies;

namespace Kestry.Vellox.Trotlings.Proxies;

/// <summary>What is stored of a Trotling that nobody plays.</summary>
[Known]
public sealed class TrotlingProxyData : ObjectProxyData;
