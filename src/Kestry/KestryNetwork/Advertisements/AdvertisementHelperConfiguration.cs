using System.Globalization;
using Kestry.AgeGates;
using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.KestryNetwork;
using Kestry.Serialization.Json;

namespace Kestry.Advertisements;

public static class AdvertisementAdConfig
{
    /// <summary>What a parent meets before the first advertisement.</summary>
    public enum eWarningViewAction { NONE = 0, AGE_GATE = 1, MESSAGE_BOX = 2, MESSAGE_BOX_AGE_GATE = 3, AGE_GATE_MESSAGE_BOX = 4 }

    /// <summary>Once something was shown at one of the first places, only what is exempt may be shown at the second ones.</summary>
    public readonly record struct ConditionalRule(IReadOnlyList<string> LocationsCheckedForCondition, IReadOnlyList<string> SkipDisplayForTheseLocations, IReadOnlyList<string> ServicesToCheck)
    {
        public static ConditionalRule FromHashtable(Hashtable? table) => new(
            Texts(table, nameof(LocationsCheckedForCondition)) ?? ["LocationName1"],
            Texts(table, nameof(SkipDisplayForTheseLocations)) ?? ["LocationName2"],
            Texts(table, nameof(ServicesToCheck))?.Select(static name => name.ToUpperInvariant()).ToList() ?? ["DefaultService1", "DefaultService2"]);

        private static List<string>? Texts(Hashtable? table, string key) => (table?[key] as ArrayList)?.OfType<string>().ToList();
    }
}

/// <summary>Whether, where, how often and by whom anything is shown at all.</summary>
public sealed class AdvertisementHelperConfiguration : FilterableConfiguration
{
    /// <summary>In which order the services are asked: the next one first each time, or always as listed.</summary>
    public enum PriorityType { NONE = 0, CYCLE = 1, WATERFALL = 2 }

    private static readonly string[] s_disabledLocations = ["Parent", "Generic_AllTabs", "Generic_Settings", "Generic_StoreBanner", "Generic_Store", "Generic_FAQ"];

    private string _priorityType = nameof(PriorityType.WATERFALL);
    private Hashtable _filterActions = [];

    public override string Key => "AdvertisementHelper";
    public override bool IsCacheEnabled => false;

    public bool Enabled { get; private set; }
    /// <summary>Of any kind, at any place.</summary>
    public int SecondsBetweenInterstitials { get; private set; }
    public int TimedAdInterval { get; private set; } = 60;
    public IReadOnlyList<string> AdServices { get; private set; } = [];
    public IReadOnlyList<string> ListOfDisabledLocations { get; private set; } = s_disabledLocations;
    public IReadOnlyList<string> ListOfEnabledTelemetryLocations { get; private set; } = [];
    public IReadOnlyList<AdvertisementAdConfig.ConditionalRule> ConditionalLocations { get; private set; } = [];
    public PriorityType AdPriorityType => Enum.TryParse<PriorityType>(_priorityType, out var type) && Enum.IsDefined(type) ? type : PriorityType.WATERFALL;
    public bool CheckCacheStatusEverySession { get; private set; }
    public double HourlyIntervalToCheckCacheStatus { get; private set; }
    /// <summary>Seconds.</summary>
    public int IntroAdvertisementTimeOutTime { get; private set; } = 5;

    // ---- Parents ----

    public bool AdvertisementWarningEnabled { get; private set; }
    public bool AdvertisementWarningShowOnce { get; private set; }
    public int AdvertisementWarningFrequency { get; private set; } = 1;
    public AdvertisementAdConfig.eWarningViewAction WarningViewAction { get; private set; }
    public AgeGateChallengeType ChallengeType { get; private set; }
    public bool ExitOnAdvertisementAgeGateFail { get; private set; }
    public bool RemoveAdvertisementOnAgeGateFail { get; private set; }
    public int AdulthoodAge { get; private set; } = 14;
    public bool CanToggleAdvertisement { get; private set; }

    /// <summary>The countries that an action of the document is for.</summary>
    public IReadOnlyList<string> CountriesFilteredByAction(string action) => ((_filterActions[action] as Hashtable)?["Countries"] as ArrayList)?.OfType<string>().ToList() ?? [];

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document is null || document.Values.Count == 0) return;
        Enabled = document.Read("Enabled", false);
        SecondsBetweenInterstitials = Cooldown(document.GetObjectValue("CooldownIntervals", null) as Hashtable ?? new Hashtable { ["1"] = 60 });
        TimedAdInterval = document.Read("BaseTimedAdCooldown", 60) + SecondsBetweenInterstitials;
        AdvertisementWarningEnabled = document.Read("AdvertisementWarningEnabled", false);
        ChallengeType = document.Read("ChallengeType", AgeGateChallengeType.Default);
        ExitOnAdvertisementAgeGateFail = document.Read("ExitOnAdvertisementAgeGateFail", false);
        RemoveAdvertisementOnAgeGateFail = document.Read("RemoveAdvertisementOnAgeGateFail", false);
        AdvertisementWarningShowOnce = document.Read("AdvertisementWarningShowOnce", false);
        AdvertisementWarningFrequency = document.Read("AdvertisementWarningFrequency", 1);
        AdServices = [.. (Texts(document, "ListOfAdServices") ?? ["DefaultService"]).Select(static name => ServiceName(name.ToUpperInvariant()))];
        ListOfDisabledLocations = Texts(document, "ListOfDisabledLocations") ?? [.. s_disabledLocations];
        ListOfEnabledTelemetryLocations = Texts(document, "ListOfEnabledTelemetryLocations") ?? [];
        _filterActions = document.GetObjectValue("FilterActions", null) as Hashtable ?? [];
        CheckCacheStatusEverySession = document.Read("CheckCacheStatusEverySession", false);
        _priorityType = document.Read("PriorityType", nameof(PriorityType.WATERFALL))?.ToUpperInvariant() ?? "";
        HourlyIntervalToCheckCacheStatus = document.Read("HourlyIntervalToCheckCacheStatus", 0.0);
        AdulthoodAge = document.Read("AdulthoodAge", 14);
        IntroAdvertisementTimeOutTime = document.Read("IntroAdvertisementTimeOutTime", 5);
        ConditionalLocations = [.. (document.GetObjectValue("ConditionalLocations", null) as ArrayList ?? []).Cast<object?>().Select(static rule => AdvertisementAdConfig.ConditionalRule.FromHashtable(rule as Hashtable))];
        WarningViewAction = document.Read("WarningViewAction", AdvertisementAdConfig.eWarningViewAction.NONE);
        CanToggleAdvertisement = document.Read("CanToggleAdvertisement", false);
    }

    /// <summary>Seconds by the number of launches from which on they hold.</summary>
    private static int Cooldown(Hashtable intervals)
    {
        int launches = KestryNetworkService.User?.UserTelemetry.TotalNbLaunch ?? 0;
        return intervals.Cast<DictionaryEntry>().Select(static pair => (From: Whole(pair.Key), Seconds: Whole(pair.Value))).Where(interval => interval.From <= launches)
            .OrderBy(static interval => interval.From).LastOrDefault().Seconds;

        static int Whole(object? value) => int.TryParse(Convert.ToString(value, CultureInfo.InvariantCulture), NumberStyles.Any, CultureInfo.InvariantCulture, out int number) ? number : 0;
    }

    private static string ServiceName(string name)
    {
        if (name != "KESTRYNETWORKHUB") return name;
        Log.Error("Please check ListOfAdServices and change KestryNetworkHub to CrossPromo inside AdvertisementHelper.json");
        return "CROSSPROMO";
    }

    private static List<string>? Texts(JsonFile document, string key) => (document.GetObjectValue(key, null) as ArrayList)?.OfType<string>().ToList();
}
