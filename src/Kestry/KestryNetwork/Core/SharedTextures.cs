namespace Kestry.KestryNetwork;

/// <summary>Pictures of other toys, each loaded once. They last as long as their owner: another document may name others while somebody still shows these.</summary>
internal sealed class SharedTextures
{
    private readonly Dictionary<string, Texture> _byName = [];

    /// <summary>Null as long as it is not on this device.</summary>
    public Texture? Get(string? name)
    {
        if (name is not { Length: > 0 } || UriExtensions.BuildAssetUri(name) is not { Length: > 0 } uri) return null;
        if (!_byName.TryGetValue(name, out var picture) && KestryNetworkHubAdService.Media?.GetTextureForUri(uri) is { } loaded) picture = _byName[name] = loaded;
        return picture;
    }

    public void Destroy()
    {
        foreach (var picture in _byName.Values) Objects.Destroy(picture);
    }
}
