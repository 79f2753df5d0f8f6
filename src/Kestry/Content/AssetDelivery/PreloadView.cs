using Kestry.Core;

namespace Kestry.AssetDelivery;

/// <summary>Which scene follows the first one.</summary>
public sealed class PreloadSettings : SettingsAsset
{
    [Authored] private string _initialScene = PreloadView.InitializationScene;

    public string InitialScene => _initialScene;
}

/// <summary>The very first step of the program: has the packs of content brought, then goes on to the scene in which the modules start.</summary>
public sealed class PreloadView : Component
{
    public const string InitializationScene = "Initialization";

    [Authored] private AssetDeliveryService? _assetDeliveryService = null;

    protected override void OnStart() => StartTask(Preload());

    private IEnumerator Preload()
    {
        _assetDeliveryService!.Object.KeepAcrossScenes();
        CoreServices.Set<IAssetDeliveryService>(_assetDeliveryService);
        // The run began in another scene: that one stays, and the modules start beside it.
        var mode = Object.Scene == Scene.Active ? LoadMode.Single : LoadMode.Additive;
        yield return _assetDeliveryService.DownloadAssetPacks();
        var settings = Resources.Load<PreloadSettings>("Initialization/PreloadSettings");
        yield return Scene.LoadAsync(settings is { InitialScene: { Length: > 0 } scene } ? scene : InitializationScene, mode);
        if (mode == LoadMode.Additive) Scene.Unload(Object.Scene!);         // or its picture would cover that other scene
    }
}
