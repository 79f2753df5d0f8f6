using Kestry.Advertisements;

namespace Kestry.KestryNetwork;

/// <summary>A developer's menu. Its button shows what happens to advertisements.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class KNWDebug : Component
{
    [Authored] private SceneObject? _debugMenu = null;
    [Authored] private Button? _showAdConsole = null;

    protected override void OnWake()
    {
        _debugMenu?.SetActive(false);
        _showAdConsole?.Click.Add(static () => AdvertisementConsole.ToggleGUIConsole(!AdvertisementConsole.ShowGUIConsole));
    }
}

/// <summary>Marks the buttons of that menu that are for cloud saves. What they do is wired in the scene.</summary>
public sealed class KQCloudStorageDebugButtons : Component;
