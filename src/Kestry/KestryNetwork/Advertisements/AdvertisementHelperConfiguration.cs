using System.Globalization;
using Kestry.AgeGates;
using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.KestryNetwork;
using Kestry.Serialization.Json;

namespace Kestry.Advertisements;

public static class AdvertisementAdConfig
{
    /// <summary>What parents see before the first ad.</summary>
    /// <remarks>The last two values show a message box and an age gate, in the order of their names.</remarks>
    public enum eWarningViewAction
    {
        NONE = 0,
        AGE_GATE = 1,
        MESSAGE_BOX = 2,
        MESSAGE_BOX_AGE_GATE = 3,
        AGE_GATE_MESSAGE_BOX = 4
    }

    /// <summary>
    /// After an ad at one of the <see cref="LocationsCheckedForCondition"/>, the
    /// <see cref="SkipDisplayForTheseLocations"/> show no more ads.
    /// </summary>
    /// <remarks>The rule does not apply to ads whose <see cref="AdConfig.AdEntry.IsWhiteListed"/> is true.</remarks>
    public readonly record struct ConditionalRule(
        IReadOnlyList<string> LocationsCheckedForCondition,
        IReadOnlyList<string> SkipDisplayForTheseLocations,
        IReadOnlyList<string> ServicesToCheck)
    {
        public static ConditionalRule FromHashtable(Hashtable? table)
        {
            var services = ReadStrings(table, nameof(ServicesToCheck));
            return new(
                ReadStrings(table, nameof(LocationsCheckedForCondition)) ?? ["LocationName1"],
                ReadStrings(table, nameof(SkipDisplayForTheseLocations)) ?? ["LocationName2"],
                services?.ConvertAll(static name => name.ToUpperInvariant()) ?? ["DefaultService1", "DefaultService2"]);
        }

        private static List<string>? ReadStrings(Hashtable? table, string key) =>
            (table?[key] as ArrayList)?.OfType<string>().ToList();
    }
}

/// <summary>
/// Remote configuration for ads of all services: where, how often and by which services they are shown.
/// </summary>
public sealed class AdvertisementHelperConfiguration : FilterableConfiguration
{
    /// <summary>
    /// Order in which services are tried: CYCLE starts with another service each time, WATERFALL always keeps the
    /// listed order.
    /// </summary>
    public enum PriorityType { NONE = 0, CYCLE = 1, WATERFALL = 2 }

    private static readonly string[] s_disabledLocations =
        ["Parent", "Generic_AllTabs", "Generic_Settings", "Generic_StoreBanner", "Generic_Store", "Generic_FAQ"];

    private string _priorityType = nameof(PriorityType.WATERFALL);

    public override string Key => "AdvertisementHelper";
    public override bool IsCacheEnabled => false;

    public bool Enabled { get; private set; }
    /// <summary>Minimum time between two ads, whatever their type and location.</summary>
    public int SecondsBetweenInterstitials { get; private set; }
    /// <summary>Seconds from the end of an ad until <see cref="TimedAdService"/> preloads the next one.</summary>
    public int TimedAdInterval { get; private set; } = 60;
    /// <summary>The names of the ad services that are used, in the order in which they are tried.</summary>
    public IReadOnlyList<string> AdServices { get; private set; } = [];
    public IReadOnlyList<string> ListOfDisabledLocations { get; private set; } = s_disabledLocations;
    /// <summary>
    /// Names of the telemetry events after which <see cref="AdvertisementHelper.ShowTelemetryInterstitial"/> shows an
    /// ad.
    /// </summary>
    public IReadOnlyList<string> ListOfEnabledTelemetryLocations { get; private set; } = [];
    public IReadOnlyList<AdvertisementAdConfig.ConditionalRule> ConditionalLocations { get; private set; } = [];
    public PriorityType AdPriorityType
    {
        get
        {
            bool isValid = Enum.TryParse<PriorityType>(_priorityType, out var type) && Enum.IsDefined(type);
            return isValid ? type : PriorityType.WATERFALL;
        }
    }
    // The next two settings are meant for checking whether preloaded ads are still available. Not used by this app.
    public bool CheckCacheStatusEverySession { get; private set; }
    public double HourlyIntervalToCheckCacheStatus { get; private set; }
    /// <summary>Seconds until the intro view continues without an ad.</summary>
    public int IntroAdvertisementTimeOutTime { get; private set; } = 5;

    // ---- Parents ----

    public bool AdvertisementWarningEnabled { get; private set; }
    public bool AdvertisementWarningShowOnce { get; private set; }
    /// <summary>
    /// The warning is shown every n-th time that its view opens, where n is this number. 0 means never.
    /// </summary>
    /// <remarks>
    /// Ignored if <see cref="AdvertisementWarningShowOnce"/> is true: then the warning is only shown the first time.
    /// </remarks>
    public int AdvertisementWarningFrequency { get; private set; } = 1;
    public AdvertisementAdConfig.eWarningViewAction WarningViewAction { get; private set; }
    public AgeGateChallengeType ChallengeType { get; private set; }
    /// <summary>Whether the app quits if the age gate is not passed.</summary>
    public bool ExitOnAdvertisementAgeGateFail { get; private set; }
    /// <remarks>Not used by this app.</remarks>
    public bool RemoveAdvertisementOnAgeGateFail { get; private set; }
    /// <summary>
    /// In years. Younger players count as underage, but only for ads: see <see cref="AdvertisementHelper.IsUnderage"/>.
    /// </summary>
    public int AdulthoodAge { get; private set; } = 14;
    public bool CanToggleAdvertisement { get; private set; }
    /// <summary>The countries and other settings of each action, by the name of the action.</summary>
    public Hashtable FilterActions { get; private set; } = [];

    /// <summary>
    /// Returns the countries that the remote configuration lists for an action, such as "EnabledMixedAudienceAgeGate".
    /// </summary>
    public IReadOnlyList<string> CountriesFilteredByAction(string action)
    {
        var countries = (FilterActions[action] as Hashtable)?["Countries"] as ArrayList;
        return countries?.OfType<string>().ToList() ?? [];
    }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document is null || document.Values.Count == 0) return;
        Enabled = document.Read("Enabled", false);
        var cooldowns = document.GetObjectValue("CooldownIntervals", null) as Hashtable;
        SecondsBetweenInterstitials = GetCooldown(cooldowns ?? new Hashtable { ["1"] = 60 });
        TimedAdInterval = document.Read("BaseTimedAdCooldown", 60) + SecondsBetweenInterstitials;
        AdvertisementWarningEnabled = document.Read("AdvertisementWarningEnabled", false);
        ChallengeType = document.Read("ChallengeType", AgeGateChallengeType.Default);
        ExitOnAdvertisementAgeGateFail = document.Read("ExitOnAdvertisementAgeGateFail", false);
        RemoveAdvertisementOnAgeGateFail = document.Read("RemoveAdvertisementOnAgeGateFail", false);
        AdvertisementWarningShowOnce = document.Read("AdvertisementWarningShowOnce", false);
        AdvertisementWarningFrequency = document.Read("AdvertisementWarningFrequency", 1);
        var services = ReadStrings(document, "ListOfAdServices") ?? ["DefaultService"];
        AdServices = [.. services.Select(static name => ServiceName(name.ToUpperInvariant()))];
        ListOfDisabledLocations = ReadStrings(document, "ListOfDisabledLocations") ?? [.. s_disabledLocations];
        ListOfEnabledTelemetryLocations = ReadStrings(document, "ListOfEnabledTelemetryLocations") ?? [];
        FilterActions = document.GetObjectValue("FilterActions", null) as Hashtable ?? [];
        CheckCacheStatusEverySession = document.Read("CheckCacheStatusEverySession", false);
        _priorityType = document.Read("PriorityType", nameof(PriorityType.WATERFALL))?.ToUpperInvariant() ?? "";
        HourlyIntervalToCheckCacheStatus = document.Read("HourlyIntervalToCheckCacheStatus", 0.0);
        AdulthoodAge = document.Read("AdulthoodAge", 14);
        IntroAdvertisementTimeOutTime = document.Read("IntroAdvertisementTimeOutTime", 5);
        var rules = (document.GetObjectValue("ConditionalLocations", null) as ArrayList ?? []).Cast<object?>();
        ConditionalLocations =
            [.. rules.Select(static rule => AdvertisementAdConfig.ConditionalRule.FromHashtable(rule as Hashtable))];
        WarningViewAction = document.Read("WarningViewAction", AdvertisementAdConfig.eWarningViewAction.NONE);
        CanToggleAdvertisement = document.Read("CanToggleAdvertisement", false);
    }

    /// <summary>
    /// Returns the minimum time between two ads in seconds, which depends on how often the app has been launched.
    /// </summary>
    /// <remarks>
    /// For example, {"1": 60, "10": 30} means 60 seconds at first, and 30 seconds from the tenth launch on.
    /// </remarks>
    private static int GetCooldown(Hashtable intervals)
    {
        int launches = KestryNetworkService.User?.UserTelemetry.TotalNbLaunch ?? 0;
        return intervals.Cast<DictionaryEntry>()
            .Select(static pair => (From: ParseInt(pair.Key), Seconds: ParseInt(pair.Value)))
            .Where(interval => interval.From <= launches)
            .OrderBy(static interval => interval.From)
            .LastOrDefault().Seconds;

        static int ParseInt(object? value)
        {
            var culture = CultureInfo.InvariantCulture;
            var text = Convert.ToString(value, culture);
            return int.TryParse(text, NumberStyles.Any, culture, out int number) ? number : 0;
        }
    }

    private static string ServiceName(string name)
    {
        if (name != "KESTRYNETWORKHUB") return name;
        Log.Error("Please check ListOfAdServices and change KestryNetworkHub to CrossPromo "
            + "inside AdvertisementHelper.json");
        return "CROSSPROMO";
    }

    private static List<string>? ReadStrings(JsonFile document, string key) =>
        (document.GetObjectValue(key, null) as ArrayList)?.OfType<string>().ToList();
}
