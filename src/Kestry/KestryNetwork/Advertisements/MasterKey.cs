using System.Security.Cryptography;
using System.Text;
using Kestry.Serialization.Json;

namespace Kestry.Advertisements;

/// <summary>A list of IDs for a third-party ad service, packaged with the app.</summary>
/// <remarks>A hash proves that the list is complete and unchanged.</remarks>
public sealed class MasterKey
{
    public sealed class KeyInfo(Hashtable? table)
    {
        public IReadOnlyList<string> Ids { get; } = [.. (table?["ids"] as ArrayList)?.OfType<string>() ?? []];
        public string Hash { get; } = table?["hash"] as string ?? "";
    }

    private readonly KeyInfo? _keys;
    private string _computedHash = "";

    public MasterKey(string path)
    {
        if (!string.IsNullOrEmpty(path) && Resources.Exists(path) && Resources.Load<TextAsset>(path) is { } file)
            _keys = new(KestryJson.JSONDecode(file.Text) as Hashtable);
    }

    public IReadOnlyList<string> AppKeys => _keys?.Ids ?? [];
    public bool IsSupported => _keys is not null;

    public void Load(string salt)
    {
        if (_keys is not null)
            _computedHash = AdKeyEncryption.SHA1HashStringForUTF8String(salt, string.Concat(_keys.Ids));
    }

    public bool SecuritySignMatch() => _keys is { Hash.Length: > 0 } && _computedHash == _keys.Hash;
}

public static class AdKeyEncryption
{
    /// <summary>Returns a SHA-512 hash, despite its name.</summary>
    public static string SHA1HashStringForUTF8String(string salt, string data) =>
        Convert.ToHexStringLower(SHA512.HashData(Encoding.UTF8.GetBytes(data + salt)));
}
