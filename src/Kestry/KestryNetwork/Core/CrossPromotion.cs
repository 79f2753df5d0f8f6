using Kestry.Advertisements;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Downloads;
using Kestry.Initialization;
using Kestry.Networking;

namespace Kestry.KestryNetwork;

public interface ICrossPromotionService
{
    /// <summary>Downloads images and videos of the publisher's other apps.</summary>
    ContentProvider? MediaProvider { get; }
    void Initialize();
}

public sealed class CrossPromotionService : ICrossPromotionService
{
    public ContentProvider? MediaProvider { get; private set; }

    public void Initialize() => MediaProvider ??= new();
}

public sealed class KestryNetworkCrossPromotionSettings : ModuleSettings;

/// <summary>
/// Starts the promotion of the publisher's other apps in four steps. Each step waits for the server's response to the
/// previous step.
/// </summary>
/// <remarks>
/// First loads the images and videos of the promoted apps, then the countries in which apps are blocked, then the ad
/// settings. Finally starts the modules that show the apps.
/// </remarks>
public sealed class KestryNetworkCrossPromotionInitializer : ModuleInitializer<KestryNetworkCrossPromotionSettings>
{
    private static KestryNetworkCreativesConfiguration? s_creatives;

    /// <summary>Initialized when the ad settings have been received, unless it already is.</summary>
    [Authored] private ModuleInitializer? _networkInitializer = null;
    [Authored] private ModuleInitializer? _advertisementInitializer = null;
    /// <summary>The modules that show promoted apps, in the order in which they are started.</summary>
    [Authored] private List<ModuleInitializer?> _crossPromotionInitializers = [];

    static KestryNetworkCrossPromotionInitializer() => Statics.Resetting += static () => s_creatives = null;

    public override bool IsModuleInitialized => s_creatives is not null;

    protected override void InitializeModule()
    {
        var service = new CrossPromotionService();
        service.Initialize();
        CoreServices.Set<ICrossPromotionService>(service);
        LoadCreatives(KestryInternetReachability.IsInternetReachable);
        KestryInternetReachability.ReachabilityChanged += LoadCreatives;
        AdvertisementHelper.StartPlaytimeTracker();
        OnSuccess();
    }

    private void LoadCreatives(bool isReachable)
    {
        if (!isReachable || s_creatives is not null) return;
        s_creatives = DynamicConfiguration.Create<KestryNetworkCreativesConfiguration>();
        s_creatives.ServerResponseReceived += LoadDistribution;
        s_creatives.ErrorReceived += LoadDistribution;       // continue without new images and videos
        s_creatives.Load();
    }

    private void LoadDistribution(DynamicConfiguration creatives) =>
        KestryNetworkDistributionUtility.LoadConfiguration(StartAdvertisements);

    private void StartAdvertisements(DynamicConfiguration distribution)
    {
        AdvertisementHelper.AdvertisementsReady += StartModules;
        AdvertisementHelper.OnServerResponseReceivedCallback += StartNetwork;
        Start(_advertisementInitializer);
    }

    private void StartNetwork() => Start(_networkInitializer);

    private void StartModules()
    {
        AdvertisementHelper.AdvertisementsReady -= StartModules;
        AdvertisementHelper.OnServerResponseReceivedCallback -= StartNetwork;
        foreach (var module in _crossPromotionInitializers) Start(module);
    }

    private static void Start(ModuleInitializer? module)
    {
        if (module != null) module.Initialize();
    }
}
