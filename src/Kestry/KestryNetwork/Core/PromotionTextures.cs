namespace Kestry.KestryNetwork;

/// <summary>
/// Images of promoted apps, each loaded only once. All are kept until <see cref="Destroy"/>, because an image may still
/// be visible after remote configuration has replaced it.
/// </summary>
internal sealed class PromotionTextures
{
    private readonly Dictionary<string, Texture> _byName = [];

    /// <summary>Returns null until the image has been downloaded.</summary>
    public Texture? Get(string? name)
    {
        if (name is not { Length: > 0 } || UriExtensions.BuildAssetUri(name) is not { Length: > 0 } uri) return null;
        if (_byName.TryGetValue(name, out var known)) return known;
        var loaded = KestryNetworkHubAdService.Media?.GetTextureForUri(uri);
        if (loaded is not null) _byName[name] = loaded;
        return loaded;
    }

    public void Destroy()
    {
        foreach (var texture in _byName.Values) Objects.Destroy(texture);
    }
}
