using Kestry.AgeGates;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Initialization;
using Kestry.Networking;
using Kestry.Patterns.Singleton;
using Kestry.UserData;

namespace Kestry.KestryNetwork;

public interface IKestryNetworkService
{
    /// <summary>Loads the data about this installation, and finds the publisher's other apps on this device.</summary>
    void LoadProfile();
    void SaveUserData();
    void Initialize();
}

/// <summary>
/// Gives access to what is needed to promote the publisher's other apps: data about this installation, the app store
/// and remote configuration.
/// </summary>
public sealed class KestryNetworkService : IKestryNetworkService
{
    private AppsQueryService? _apps;

    static KestryNetworkService() => Statics.Resetting += static () =>
    {
        User = null;
        Distributer = null;
        Configuration = null;
    };

    public static KestryNetworkUser? User { get; private set; }
    public static IAppDistributor? Distributer { get; private set; }
    public static KestryNetworkConfiguration? Configuration { get; private set; }

    public void LoadProfile()
    {
        var user = User = new KestryNetworkUser();
        KestryUserData.Instance.LoadData(() =>
            user.UserTelemetry.KestryIDCreated = KestryUserData.Instance.NewPrivateId);
        _apps = new AppsQueryService();
        user.UserTelemetry.ListOfInstalledApps = _apps.GetListOfInstalledApps();
        AgeGateTelemetry.SetListOfInstalledApps(user.UserTelemetry.ListOfInstalledApps);
    }

    public void SaveUserData() => User?.SaveTelemetry();

    public void Initialize()
    {
        KestryInternetReachability.ReachabilityChanged += isReachable =>
        {
            if (isReachable) CreateConfig();
        };
        User?.InitializeUserTelemetry(KestryNetworkInitializer.ProjectId);
        CreateConfig();
        Distributer = new GooglePlay();
        ApplicationPauseRelay.PrewarmInstance();
    }

    private void CreateConfig()
    {
        if (Configuration is not null) return;
        Configuration = DynamicConfiguration.Create<KestryNetworkConfiguration>();
        Configuration.Updated += OnConfigUpdated;
        Configuration.Load();
        if (!DataServerClient.IsInstanceNull) DataServerClient.Instance.Add(new KestryNetworkParameterProvider());
    }

    private void OnConfigUpdated(DynamicConfiguration configuration)
    {
        if (User is null || _apps is null) return;
        User.UserTelemetry.ListOfInstalledApps = _apps.QuerySchemeToAppAcronym(KestryNetworkConfiguration.PackageIdMap);
    }
}

/// <summary>Raises an event when the app goes to the background and when it returns.</summary>
[UnscaledTime]
public sealed class ApplicationPauseRelay : SingletonComponent<ApplicationPauseRelay>
{
    static ApplicationPauseRelay() => Statics.Resetting += static () => OnApplicationPaused = null;

    public static event Action<bool>? OnApplicationPaused;

    protected override void OnPaused(bool isPaused) => Guard.Raise(OnApplicationPaused, isPaused);
}

public sealed class KestryNetworkSettings : ModuleSettings
{
    /// <summary>Short code of this app. The default is the code that belongs to its package name.</summary>
    [Authored] public string ProjectID { get; set; } = KestryAndroidPackageIds.All.GetValueOrDefault(App.Identifier, "");
}

public sealed class KestryNetworkInitializer : ModuleInitializer<KestryNetworkSettings>
{
    static KestryNetworkInitializer() => Statics.Resetting += static () => ProjectId = "";

    public static string ProjectId { get; private set; } = "";

    public override bool IsModuleInitialized => CoreServices.Get<IKestryNetworkService>() is not null;

    protected override void InitializeModule()
    {
        var service = new KestryNetworkService();
        CoreServices.Set<IKestryNetworkService>(service);
        if (string.IsNullOrEmpty(Settings!.ProjectID))
        {
            Log.Warning($$"""This app has no project ID, so the publisher's other apps are not promoted. To set one, create "Settings/{{nameof(KestryNetworkSettings)}}.asset.json": {"type": "{{nameof(KestryNetworkSettings)}}", "ProjectID": "ABC"}""");
            throw new ApplicationException("Please set Project Id in KestryNetworkSettings scriptable object, this is important for the KNW modules");
        }
        ProjectId = Settings.ProjectID;
        service.LoadProfile();
        service.Initialize();
        OnSuccess();
    }
}
