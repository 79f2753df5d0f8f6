using Kestry.Core;

namespace Kestry.AssetDelivery;

/// <summary>Defines which scene is loaded after the first one.</summary>
public sealed class PreloadSettings : SettingsAsset
{
    [Authored] private string _initialScene = PreloadView.InitializationScene;

    public string InitialScene => _initialScene;
}

/// <summary>
/// Runs first when the app starts: gets the asset packs, then loads the scene that initializes the modules.
/// </summary>
public sealed class PreloadView : Component
{
    public const string InitializationScene = "Initialization";

    [Authored] private AssetDeliveryService? _assetDeliveryService = null;

    protected override void OnStart() => StartTask(Preload());

    private IEnumerator Preload()
    {
        _assetDeliveryService!.Object.KeepAcrossScenes();
        CoreServices.Set<IAssetDeliveryService>(_assetDeliveryService);
        // Usually, the next scene replaces the scene of this view. If the app was started with another scene, keep that
        // one, and load the next in addition.
        var mode = Object.Scene == Scene.Active ? LoadMode.Single : LoadMode.Additive;
        yield return _assetDeliveryService.DownloadAssetPacks();
        var settings = Resources.Load<PreloadSettings>("Initialization/PreloadSettings");
        var next = settings is { InitialScene: { Length: > 0 } scene } ? scene : InitializationScene;
        yield return Scene.LoadAsync(next, mode);
        // Unloads the scene of this view, which would otherwise cover the new scene.
        if (mode == LoadMode.Additive) Scene.Unload(Object.Scene!);
    }
}
