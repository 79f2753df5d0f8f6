using Kestry.Serialization.Json;

namespace Kestry.AssetDelivery;

/// <summary>
/// The ID and key of a bundle in the catalogue, and its path in an asset pack, which is derived from them.
/// </summary>
public sealed class AssetDeliveryLocation
{
    private static readonly string[] s_contentSuffixes = ["_assets", "_scenes"];
    private static readonly char[] s_separators = ['\\', '/'];

    public AssetDeliveryLocation(string internalId, string primaryKey)
    {
        (InternalId, PrimaryKey) = (internalId, primaryKey);
        int suffix = s_contentSuffixes.Max(text => primaryKey.IndexOf(text, StringComparison.OrdinalIgnoreCase));
        AddressableGroupName = suffix > 0 ? LastPart(primaryKey[..suffix]) : "";
        int folderEnd = FindSeparatorBeforeGroup();
        int folderStart = folderEnd > 0 ? internalId.LastIndexOfAny(s_separators, folderEnd - 1) : -1;
        bool isInFolder = folderStart > 0;
        AssetPackFolderName = isInFolder ? internalId[(folderStart + 1)..folderEnd] : internalId;
        BundleLocationInAssetPack = isInFolder ? internalId[(folderEnd + 1)..] : "";
    }

    public AssetDeliveryLocation(Location location) : this(location.InternalId, location.PrimaryKey) { }

    /// <summary>The path of the bundle, such as "/data/Packs/cylinder_assets_all.bundle".</summary>
    public string InternalId { get; }
    /// <summary>The bundle's file name.</summary>
    public string PrimaryKey { get; }
    /// <summary>The asset group in the bundle, such as "cylinder" for "cylinder_assets_all.bundle".</summary>
    public string AddressableGroupName { get; }
    /// <summary>
    /// Name of the folder that contains the bundle, such as "Packs" for "/data/Packs/cylinder_assets_all.bundle".
    /// </summary>
    public string AssetPackFolderName { get; }
    /// <summary>The bundle's path relative to <see cref="AssetPackFolderName"/>.</summary>
    /// <remarks>Empty if the file name contains no asset group.</remarks>
    public string BundleLocationInAssetPack { get; }

    public override string ToString() => KestryJson.JSONEncode(new List<KeyValuePair<string, object?>>
    {
        new("_InternalId", InternalId), new("_PrimaryKey", PrimaryKey), new("_AddressableGroupName", AddressableGroupName),
        new("_AssetPackFolderName", AssetPackFolderName), new("_BundleLocationInAssetPack", BundleLocationInAssetPack), new("_EditorPath", InternalId)
    }, humanReadable: true)!;

    /// <summary>Finds the first file or folder whose name starts with that of the group.</summary>
    /// <remarks>Ignores the folder in which the app is installed, because it may have the same name.</remarks>
    private int FindSeparatorBeforeGroup()
    {
        if (AddressableGroupName.Length == 0) return -1;
        int start = InternalId.StartsWith(App.PackagedFolder, StringComparison.Ordinal) ? App.PackagedFolder.Length : 0;
        return InternalId.Replace('\\', '/').IndexOf('/' + AddressableGroupName, start, StringComparison.Ordinal);
    }

    private static string LastPart(string path) =>
        path.LastIndexOfAny(s_separators) is > 0 and var separator ? path[(separator + 1)..] : path;
}
