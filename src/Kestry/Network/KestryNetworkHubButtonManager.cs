using Kestry.Patterns.Singleton;

namespace Kestry.KestryNetwork;

/// <summary>The button to the maker's other games. There are none to show, so it never appears.</summary>
public sealed class KestryNetworkHubButtonManager : Singleton<KestryNetworkHubButtonManager>
{
    public void ShowHubButton(string location, Transform? parent = null) { }
    public void RemoveKestryNetworkHubButton(bool clearCache) { }
}
