using Kestry.Analytics;
using Kestry.Networking;
using Kestry.Patterns.Singleton;
using Kestry.Ratings.Distribution;
using Kestry.Saving;
using Kestry.UI;

namespace Kestry.Ratings;

/// <summary>Asks for a rating in the shop, once somebody has played enough to have an opinion. Who has rated is never asked again.</summary>
[UnscaledTime]
public sealed class RateThisAppManager : SingletonComponent<RateThisAppManager>
{
    private const string IsAppRatedKey = "IsAppRated", LoopsKey = "RateThisAppLoopsComplete";

    private RateThisAppConfiguration? _configuration;
    private AppDistributionPlatform? _platform;

    static RateThisAppManager() => Statics.Resetting += static () => HasCompletedInitialCondition = HasStorePage;

    /// <summary>What must be so before anybody is asked. The usual condition is that there is a page to rate on.</summary>
    public static Func<bool> HasCompletedInitialCondition { get; set; } = HasStorePage;

    public static bool HasStorePage() => !IsInstanceNull && Instance._configuration is { Url.Length: > 0 };

    public bool IsAppRated
    {
        get => SaveManager.Instance.Load(IsAppRatedKey, false);
        set => SaveManager.Instance.Save(IsAppRatedKey, value);
    }

    /// <summary>A loop of the game ends with its reward.</summary>
    public int GameLoopsCompletedLifetime
    {
        get => SaveManager.Instance.Load(LoopsKey, 0);
        set => SaveManager.Instance.Save(LoopsKey, value, allowICloud: true);
    }

    public int GameLoopsCompletedThisSession { get; private set; }
    public int TriggersThisSession { get; private set; }

    public override void Initialize()
    {
        base.Initialize();
        _configuration = KUIInitializer.Load<RateThisAppConfiguration>("DynamicConfigs/RateThisApp");
        _platform = AppDistributionPlatform.Create(_configuration);
        _platform.PageOpened += OnPageOpened;
    }

    /// <summary>Another loop of the game is complete. True when the player is asked now.</summary>
    public bool TriggerPopup()
    {
        GameLoopsCompletedThisSession++;
        GameLoopsCompletedLifetime++;
        if (!ShouldShowRateThisApp()) return false;
        TriggerRateThisApp();
        return true;
    }

    public bool ShouldShowRateThisApp() =>
        KestryInternetReachability.IsInternetReachable && HasCompletedInitialCondition()
        && GameLoopsCompletedLifetime >= _configuration!.MinLoopsLifetime && GameLoopsCompletedThisSession >= _configuration.MinLoopsSession
        && TriggersThisSession < _configuration.MaxPerSession && !IsAppRated;

    /// <summary>Asks at once, whatever was played.</summary>
    public void TriggerRateThisApp()
    {
        _platform?.TriggerRating();
        TriggersThisSession++;
    }

    /// <summary>Somebody wants to rate.</summary>
    public void HandleRateItPressed()
    {
        OpenRateThisAppUrl();
        KestryTelemetry.LogEvent("RateThisApp");
    }

    public void OpenRateThisAppUrl() => _platform?.OpenProductPage(App.Identifier, null);

    // A page that nobody could open has not been rated on.
    private void OnPageOpened() => IsAppRated = true;

    public override string ToString() =>
        $"[RateThisAppManager:\nGameLoopsCompletedLifetime={GameLoopsCompletedLifetime}\nGameLoopsCompletedThisSession={GameLoopsCompletedThisSession}\nTriggersThisSession={TriggersThisSession}]";
}
