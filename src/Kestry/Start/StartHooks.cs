using Kestry.AgeGates;
using Kestry.AssetDelivery;
using Kestry.Assets;
using Kestry.Initialization;
using Kestry.Networking;
using Kestry.Ntp;
using Kestry.Pausing;
using Kestry.UI;
using Kestry.Utilities;

namespace Kestry;

/// <summary>
/// Registers the framework's startup code, which runs before and after the objects of the first scene wake. Must be
/// called before that scene is loaded.
/// </summary>
public static class StartHooks
{
    public static void Add()
    {
        StoredRecords.Register();
        BundleResources.AssetProcessors = [new BundleAssetProcessor()];
        App.Starting += UpdateRunner.CreateInstance;
        App.Starting += DefaultAssets.Add;
        App.Starting += InitializationSceneLoader.InitializeOnLoad;
        App.Starting += AnimationPauseHandler.Initialize;
        App.Starting += KestryAssetBundleProvider.Register;
        App.Starting += KestryInternetReachability.PrewarmInstance;
        App.Starting += KUIInitializer.OnApplicationLaunch;
        App.Starting += AgeGateInitializer.OnApplicationLaunch;
        App.Started += SyncAddressables.Init;
        App.Started += ValidatedTime.PrewarmInstance;
    }
}
