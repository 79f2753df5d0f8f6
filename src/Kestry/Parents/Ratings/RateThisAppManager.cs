using Kestry.Analytics;
using Kestry.Networking;
using Kestry.Patterns.Singleton;
using Kestry.Ratings.Distribution;
using Kestry.Saving;
using Kestry.UI;

namespace Kestry.Ratings;

/// <summary>
/// Asks players to rate the app in its store, once they have played enough to have an opinion. Players who have rated
/// it are not asked again.
/// </summary>
[UnscaledTime]
public sealed class RateThisAppManager : SingletonComponent<RateThisAppManager>
{
    private const string IsAppRatedKey = "IsAppRated", LoopsKey = "RateThisAppLoopsComplete";

    private RateThisAppConfiguration? _configuration;
    private AppDistributionPlatform? _platform;

    static RateThisAppManager() => Statics.Resetting += static () => HasCompletedInitialCondition = HasStorePage;

    /// <summary>Players are only asked for a rating if this returns true.</summary>
    /// <remarks>By default, it returns whether the app has a store page.</remarks>
    public static Func<bool> HasCompletedInitialCondition { get; set; } = HasStorePage;

    public static bool HasStorePage() => !IsInstanceNull && Instance._configuration is { Url.Length: > 0 };

    public bool IsAppRated
    {
        get => SaveManager.Instance.Load(IsAppRatedKey, false);
        set => SaveManager.Instance.Save(IsAppRatedKey, value);
    }

    /// <summary>Number of completed game loops, each of which ends with a reward.</summary>
    public int GameLoopsCompletedLifetime
    {
        get => SaveManager.Instance.Load(LoopsKey, 0);
        set => SaveManager.Instance.Save(LoopsKey, value, allowICloud: true);
    }

    public int GameLoopsCompletedThisSession { get; private set; }
    /// <summary>How often the player has been asked for a rating in this session.</summary>
    public int TriggersThisSession { get; private set; }

    public override void Initialize()
    {
        base.Initialize();
        _configuration = KUIInitializer.Load<RateThisAppConfiguration>("DynamicConfigs/RateThisApp");
        _platform = AppDistributionPlatform.Create(_configuration);
        _platform.PageOpened += OnPageOpened;
    }

    /// <summary>Counts a completed game loop. Returns true if the player is now asked for a rating.</summary>
    public bool TriggerPopup()
    {
        GameLoopsCompletedThisSession++;
        GameLoopsCompletedLifetime++;
        if (!ShouldShowRateThisApp()) return false;
        TriggerRateThisApp();
        return true;
    }

    public bool ShouldShowRateThisApp()
    {
        if (!KestryInternetReachability.IsInternetReachable || !HasCompletedInitialCondition()) return false;
        if (GameLoopsCompletedLifetime < _configuration!.MinLoopsLifetime) return false;
        if (GameLoopsCompletedThisSession < _configuration.MinLoopsSession) return false;
        return TriggersThisSession < _configuration.MaxPerSession && !IsAppRated;
    }

    /// <summary>Asks for a rating immediately, no matter how much was played.</summary>
    public void TriggerRateThisApp()
    {
        _platform?.TriggerRating();
        TriggersThisSession++;
    }

    /// <summary>Call this when the player has agreed to rate the app.</summary>
    public void HandleRateItPressed()
    {
        OpenRateThisAppUrl();
        KestryTelemetry.LogEvent("RateThisApp");
    }

    public void OpenRateThisAppUrl() => _platform?.OpenProductPage(App.Identifier, null);

    // The app counts as rated when its store page has been opened. If the page could not be opened, the player can't
    // have rated the app.
    private void OnPageOpened() => IsAppRated = true;

    public override string ToString() =>
        $"[RateThisAppManager:\nGameLoopsCompletedLifetime={GameLoopsCompletedLifetime}\nGameLoopsCompletedThisSession={GameLoopsCompletedThisSession}\nTriggersThisSession={TriggersThisSession}]";
}
