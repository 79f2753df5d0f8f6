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

/// <summary>What the framework does by itself around the first scene. The program asks for it before it loads that scene.</summary>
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
