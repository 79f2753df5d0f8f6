using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Advertisements;

/// <summary>
/// Remote configuration of one ad service: its ads with their locations and frequencies. Each service has its own file.
/// </summary>
/// <remarks>
/// Not used by this app: SDKPrimaryID, SDKSecondaryID, UseAdvertisementButton, IgnoreFrequencies, Parameters.
/// </remarks>
public abstract class AdWrapperConfiguration : FilterableConfiguration
{
    public override bool IsCacheEnabled => false;

    public bool Enabled { get; private set; }
    public string SDKPrimaryID { get; private set; } = "";
    public string SDKSecondaryID { get; private set; } = "";
    public bool TestModeEnabled { get; private set; }
    /// <summary>If true, only ads that were preloaded are shown.</summary>
    /// <remarks>If false, an ad is loaded when it is requested.</remarks>
    public bool PreloadRequired { get; private set; } = true;
    public bool PreloadOnInitialize { get; private set; }
    /// <summary>Minimum play time, added up over all sessions.</summary>
    public int MinutesBeforeFirstAd { get; private set; }
    public int SecondsBeforeFirstAdForSession { get; private set; }
    public bool UseAdvertisementButton { get; private set; }
    /// <summary>Applies to all ads of the service: see <see cref="AdConfig.AdEntry.ShowExitGate"/>.</summary>
    public bool ShowExitGate { get; private set; } = true;
    /// <summary>Whether ads are also shown during the first launch of the app.</summary>
    /// <remarks>This setting does not affect the hub button.</remarks>
    public bool InterstitialsFirstRun { get; private set; }
    /// <summary>An ad counts as failed if it has not loaded or opened after this many seconds.</summary>
    public int AdHandlerWaitTime { get; private set; } = 10;
    /// <summary>Some ads never report that they have ended. These count as watched after this many seconds.</summary>
    public int AdHandlerCleanupTimer { get; private set; } = 30;
    /// <summary>All ads of the service, each with its location.</summary>
    public IReadOnlyList<AdConfig.AdEntry> Locations { get; private set; } = [AdConfig.AdEntry.Empty];
    /// <summary>The minimum times between two ads do not apply to these locations.</summary>
    public IReadOnlyList<string> IgnoreTimeLocations { get; private set; } = [];
    public IReadOnlyList<string> IgnoreFrequencies { get; private set; } = [];
    public IReadOnlyList<string> Parameters { get; private set; } = [];

    /// <summary>Adds an ad, unless its location already has one.</summary>
    /// <remarks>
    /// The ad is lost when the configuration is read again, for example when the server has responded. So add it before
    /// each request to preload or show it.
    /// </remarks>
    public void AddLocation(AdConfig.AdEntry newLocation)
    {
        if (!Locations.Any(entry => entry.Location == newLocation.Location)) Locations = [.. Locations, newLocation];
    }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document is null || document.Values.Count == 0) return;
        Enabled = document.Read("Enabled", false);
        SDKPrimaryID = document.Read("SDKPrimaryID", "")!;
        SDKSecondaryID = document.Read("SDKSecondaryID", "")!;
        TestModeEnabled = document.Read("TestModeEnabled", false);
        PreloadRequired = document.Read("PreloadRequired", true);
        PreloadOnInitialize = document.Read("PreloadOnInitialize", false);
        MinutesBeforeFirstAd = document.Read("MinutesBeforeFirstAd", 0);
        SecondsBeforeFirstAdForSession = document.Read("SecondsBeforeFirstAdForSession", 0);
        UseAdvertisementButton = document.Read("UseAdvertisementButton", false);
        ShowExitGate = document.Read("ShowExitGate", true);
        AdHandlerWaitTime = document.Read("AdHandlerWaitTime", 10);
        AdHandlerCleanupTimer = document.Read("AdHandlerCleanupTimer", 30);
        ReadFirstRun(document);
        ReadLocations(document);
        IgnoreTimeLocations = ReadStrings(document, "IgnoreTimeLocations");
        IgnoreFrequencies = ReadStrings(document, "IgnoreFrequencies");
        Parameters = ReadStrings(document, "Parameters");
    }

    private void ReadFirstRun(JsonFile document)
    {
        const string name = "InterstitialsFirstRun", oldName = "IntersitialsFirstRun";
        InterstitialsFirstRun = document.Read(document.ContainsKey(name) ? name : oldName, false);
        if (!document.ContainsKey(name) && document.ContainsKey(oldName))
            Log.Warning("One of your AdWrapper configs (AppLovin, Chartboost, MoPub, Vungle) is using the old, incorrect spelling of 'IntersitialsFirstRun'. Please correct it to 'InterstitialsFirstRun'.");
    }

    private void ReadLocations(JsonFile document)
    {
        var locations = document.GetObjectValue("Locations", null);
        if (locations is null) Locations = [AdConfig.AdEntry.Empty];
        if (locations is not ArrayList entries) return;
        var staticCountries = ReadStrings(document, "ShowStaticInterstitialsOnly");
        bool isStatic = staticCountries.Contains(DataServerClient.ClientCountryCode, StringComparer.OrdinalIgnoreCase);
        Locations = [.. entries.Cast<object?>().Select(ReadLocation)];

        AdConfig.AdEntry ReadLocation(object? value)
        {
            var entry = AdConfig.AdEntry.FromHashtable(value as Hashtable);
            return entry with
            {
                ShowExitGate = ShowExitGate,
                EntryPoint = "Interstitial",
                Type = isStatic ? nameof(AdConfig.AdType.Interstitial) : entry.Type
            };
        }
    }

    private static List<string> ReadStrings(JsonFile document, string key) =>
        [.. (document.GetObjectValue(key, null) as ArrayList)?.OfType<string>() ?? []];
}
