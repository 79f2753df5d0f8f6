using Kestry.Proxies;

namespace Kestry.Vellox.Props;

/// <summary>The saved state of an item that the player has placed in the room.</summary>
[Known]
public sealed class EditModePropData : ObjectProxyData
{
    /// <summary>Index of the rotation that the player has chosen.</summary>
    [Authored] public int OrientationIndex { get; set; }
    [Authored] public AssetReference? PaintTextureAssetReference { get; set; }
}
