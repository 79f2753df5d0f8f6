using System.Globalization;
using Kestry.Configurations;
using Kestry.Initialization;
using Kestry.Networking;
using Kestry.UserData;

namespace Kestry.Analytics.Amplitude;

/// <summary>Initializes the analytics SDK as soon as its configuration has been loaded from the server.</summary>
/// <remarks>Without an internet connection, the SDK uses the configuration that is stored on this device.</remarks>
public static class AmplitudeWrapper
{
    private static AmplitudeConfiguration? s_configuration;
    private static AmplitudeTelemetryService s_service = null!;

    static AmplitudeWrapper() => Statics.Resetting += static () =>
    {
        s_configuration = null;
        Initialized = false;
        Sdk = null;
    };

    /// <summary>
    /// The SDK that sends the events. If it is null when the module is initialized, the module creates an
    /// <see cref="EventSender"/>.
    /// </summary>
    public static IAmplitudeSdk? Sdk { get; set; }
    public static bool Initialized { get; private set; }

    internal static IAmplitudeSdk? ActiveSdk => Initialized ? Sdk : null;

    public static AmplitudeConfiguration Configuration
    {
        get
        {
            Load();
            return s_configuration!;
        }
    }

    public static void Load()
    {
        if (s_configuration is not null) return;
        s_configuration = DynamicConfiguration.Create<AmplitudeConfiguration>();
        s_service = new AmplitudeTelemetryService();
        TelemetryServiceManager.Add(s_service);
        s_configuration.Updated += ConfigUpdated;
        s_configuration.ServerResponseReceived += OnServerResponseReceived;
        s_service.LogFirstLaunchEvent();
        s_configuration.Load();
    }

    private static void ConfigUpdated(DynamicConfiguration configuration)
    {
        if (!KestryInternetReachability.IsInternetReachable) InitializeSDK();
    }

    private static void OnServerResponseReceived(DynamicConfiguration configuration)
    {
        InitializeSDK();
        s_service.LogInitEvents();
    }

    private static void InitializeSDK()
    {
        if (Initialized || Sdk is null || !Configuration.Enabled) return;
        Initialized = true;
        s_service.IsEnabled = Configuration.TelemetryEnabled;
        Sdk.SetTrackingOptions(Configuration.TrackingOptions);
        Sdk.EnableCoppaControl();
        Sdk.TrackSessionEvents(Configuration.TrackSessionEvents);
        bool isInternal = DynamicConfiguration.IsDeviceAuthenticated();
        var apiKey = isInternal ? Configuration.InternalDevApiKey : Configuration.ApiKey;
        Sdk.Initialize(apiKey, Configuration.UseId ? KestryUserData.Instance.PrivateId : null);
        Sdk.SetServerUrl(Configuration.ServerUrlOverride);
        Sdk.SetLogging(Configuration.DebugLogging);
        Sdk.SetOnceUserProperty("INSTALL_DATE", Clock.UtcNow.Date.ToString("dd/MM/yyyy", CultureInfo.InvariantCulture));
        Sdk.AddUserProperty("TOTAL_NB_SESSIONS", 1);
        s_service.UpdateUserProperties();
    }
}

public sealed class AmplitudeInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => AmplitudeWrapper.Initialized;

    protected override void InitializeModule()
    {
        AmplitudeWrapper.Sdk ??= new EventSender();
        AmplitudeWrapper.Load();
        OnSuccess();
    }
}
