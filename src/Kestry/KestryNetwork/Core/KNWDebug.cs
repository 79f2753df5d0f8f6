using Kestry.Advertisements;

namespace Kestry.KestryNetwork;

/// <summary>Debug menu with a button that opens the ad console.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class KNWDebug : Component
{
    [Authored] private SceneObject? _debugMenu = null;
    [Authored] private Button? _showAdConsole = null;

    protected override void OnWake()
    {
        _debugMenu?.SetActive(false);
        _showAdConsole?.Click.Add(ToggleAdConsole);
    }

    private static void ToggleAdConsole() =>
        AdvertisementConsole.ToggleGUIConsole(!AdvertisementConsole.ShowGUIConsole);
}

/// <summary>Component of the buttons for cloud saves in the debug menu.</summary>
/// <remarks>It has no code: the scene defines what the buttons do.</remarks>
public sealed class KQCloudStorageDebugButtons : Component;
