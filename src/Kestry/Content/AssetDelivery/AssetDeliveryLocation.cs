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
        AssetPackFolderName = FolderOf(internalId, AddressableGroupName);
        int start = internalId.IndexOf(AssetPackFolderName, StringComparison.Ordinal) + AssetPackFolderName.Length + 1;
        BundleLocationInAssetPack = start < internalId.Length ? internalId[start..] : "";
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

    private static string FolderOf(string internalId, string groupName)
    {
        int group = internalId.IndexOf(groupName, StringComparison.Ordinal);
        if (group <= 0) return internalId;
        var parentPath = internalId[..(group - 1)];
        int separator = parentPath.LastIndexOfAny(s_separators);
        return separator > 0 ? parentPath[(separator + 1)..] : internalId;
    }

    private static string LastPart(string path) =>
        path.LastIndexOfAny(s_separators) is > 0 and var separator ? path[(separator + 1)..] : path;
}
