using Kestry.Proxies;

namespace Kestry.Vellox.Trotlings.Proxies;

/// <summary>The saved state of a Trotling that is an NPC.</summary>
[Known]
public sealed class TrotlingProxyData : ObjectProxyData;
