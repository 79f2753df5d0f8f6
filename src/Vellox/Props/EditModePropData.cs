using Kestry.Proxies;

namespace Kestry.Vellox.Props;

/// <summary>What is stored of a thing that the child has put into the room.</summary>
[Known]
public sealed class EditModePropData : ObjectProxyData
{
    /// <summary>Which way it is turned.</summary>
    [Authored] public int OrientationIndex { get; set; }
    [Authored] public AssetReference? PaintTextureAssetReference { get; set; }
}
