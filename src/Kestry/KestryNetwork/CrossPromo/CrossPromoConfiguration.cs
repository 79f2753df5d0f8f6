using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.KestryNetwork;
using Kestry.Saving;
using Kestry.Serialization.Json;

namespace Kestry.CrossPromo;

public enum eFrequencyCountType { LAUNCHES = 0, GAME_LOOPS = 1 }
public enum eTrayOrientation { BOTTOM = 0, TOP = 1 }
public enum eAdTextPosition { LEFT = 0, RIGHT = 1 }

/// <summary>Settings of the tray for one location: when it is available, and when it is open from the start.</summary>
public sealed class CrossPromoLocation(Hashtable table)
{
    public bool Enabled { get; } = table.GetValue("Enabled", true);
    /// <summary>The location is skipped until the app is launched for the n-th time.</summary>
    public int SkipUntilSessionCount { get; } = table.GetValue("SkipUntilSessionCount", 0);
    /// <summary>
    /// What the next three settings count: launches of the app, or calls of
    /// <see cref="CrossPromoDrawer.GameLoopCompleted"/>.
    /// </summary>
    public eFrequencyCountType FrequencyCountType { get; } = table.GetValue("FrequencyCountType", eFrequencyCountType.LAUNCHES);
    /// <summary>Until this count is reached, the tray is closed at first, but the player can open it.</summary>
    public int TrayClosedUntilCount { get; } = table.GetValue("TrayClosedUntilCount", 0);
    /// <summary>Until this count is reached, the button that opens the tray is hidden, too.</summary>
    public int TrayHiddenUntilCount { get; } = table.GetValue("TrayHiddenUntilCount", 2);
    /// <summary>
    /// From <see cref="TrayClosedUntilCount"/> on, the tray is already open at every n-th count. 0 means never.
    /// </summary>
    public int TrayOpenFrequency { get; } = table.GetValue("TrayOpenFrequency", 1);
    /// <summary>How often per session the tray may already be open when it appears. 0 means no limit.</summary>
    public int MaxCountOpen { get; } = table.GetValue("MaxCountTrayOpenPerSession", 0);
    /// <summary>How often the tray may be available in one session. 0 means no limit.</summary>
    public int MaxCountAvailable { get; } = table.GetValue("MaxCountTrayAvailablePerSession", 0);
    public bool AllowTrayToClose { get; } = table.GetValue("AllowTrayToClose", false);
    public eTrayOrientation TrayOrientation { get; } = table.GetValue("TrayOrientation", eTrayOrientation.BOTTOM);

    // Counts for the current session: how often the tray was already open when it appeared, and how often it was
    // available.
    public int CurrentCountTrayStartedOpen { get; set; }
    public int CurrentCountTrayWasAvailable { get; set; }

    public bool TrayIsAvailable => MaxCountAvailable == 0 || CurrentCountTrayWasAvailable < MaxCountAvailable;
    public bool TrayCanStartOpen => MaxCountOpen == 0 || CurrentCountTrayStartedOpen < MaxCountOpen;
}

/// <summary>An app in the cross-promotion tray.</summary>
/// <remarks>Its data is always taken from the current <see cref="KestryNetworkCreativesConfiguration"/>.</remarks>
public sealed class CrossPromoAppData(string code)
{
    public AppMetadata? AppMetadata => KestryNetworkCreativesConfiguration.GetAppMetadata(code);
    public string? StoreKey => AppMetadata?.StoreKey;
    public string AppFullTitle => AppMetadata?.EndCardText ?? "";
    public string TrayIconImagePath => AppMetadata?.IconURI ?? "";
    public bool CheckUserInterest => AppMetadata?.CheckUserInterest == true;
    public void CalculateWeightedCreative() => AppMetadata?.IconURIInfo?.CalculateWeightedCreative();
}

/// <summary>
/// Remote configuration of the cross-promotion tray: which apps it shows, in which order, and how it behaves.
/// </summary>
public sealed class CrossPromoConfiguration : FilterableConfiguration
{
    private const string PositionKey = "KestryNetworkDrawerAppPosition";

    private Dictionary<string, CrossPromoLocation> _locations = [];
    private List<string> _order = [];
    private Dictionary<string, CrossPromoAppData> _apps = [];
    private int _cycleIndex;

    public override string Key => "KestryNetworkDrawer";

    public bool Enabled { get; private set; } = true;
    /// <summary>If true, the landing page (<see cref="CrossPromoView"/>) opens the next view immediately.</summary>
    public bool SkipLandingPage { get; private set; }
    public bool ShowAgeGate { get; private set; } = true;
    public bool ShowAgeGateImage { get; private set; } = true;
    /// <summary>Seconds for which the age gate shows the result of an answer.</summary>
    public float AgeGateMessageDisplayDelay { get; private set; } = 1;
    /// <summary>Seconds until the tray opens by itself. 0 means never.</summary>
    public float AutoOpenTime { get; private set; } = 15;
    /// <summary>Recommended size of the icons in pixels, for a display with 132 dpi.</summary>
    public int StandardImageResolution { get; private set; } = 128;
    /// <summary>Seconds in which the landing page (<see cref="CrossPromoView"/>) fades in.</summary>
    public float CrossPromoSceneFadeInTime { get; private set; } = 1;
    // This app does not use these two tokens.
    public string AppCampaignToken { get; private set; } = "";
    public string ProviderToken { get; private set; } = "";
    /// <summary>
    /// On a screen with this aspect ratio, the tray has the size of its template, multiplied by
    /// <see cref="TrayScaler"/>.
    /// </summary>
    public float TrayTargetAspectRatio { get; private set; } = 1.333333f;
    public float TrayScaler { get; private set; } = 1;
    public string AdTextLocalizationKey { get; private set; } = "AD_WORD";
    public string AdText { get; private set; } = "AD";
    /// <summary>Name of the image that gives all icons the same shape.</summary>
    public string MaskImagePath { get; private set; } = "";
    public string HighlightImagePath { get; private set; } = "";
    public eAdTextPosition AdTextPosition { get; private set; }
    public bool HideTrayIfNoContent { get; private set; }
    /// <summary>Seconds in which the tray slides in or out.</summary>
    public float TrayPopUpTime { get; private set; } = 0.3f;
    /// <summary>Has no effect: icons are only added to the tray after they have been loaded.</summary>
    public bool DisableAppButtonUntilLoaded { get; private set; }
    /// <summary>Whether apps that are already on the device are moved to the end of the tray.</summary>
    public bool ReprioritizeInstalledApps { get; private set; } = true;
    public bool ShowInstalledApps { get; private set; }
    /// <summary>0 means no limit.</summary>
    public int MaxNbIconInTray { get; private set; }
    public bool AutoScrollingEnabled { get; private set; }
    /// <summary>
    /// Name of a <see cref="KestryNetworkHubCycle.eType"/>, which defines the app with which the tray starts.
    /// </summary>
    public string CycleType { get; private set; } = nameof(KestryNetworkHubCycle.eType.NoCycle);
    /// <summary>
    /// If true, parents have to pass the age gate only before the first store page. They have to pass it again after
    /// the tray with the apps has been disabled.
    /// </summary>
    public bool SuppressExitGate { get; private set; }
    public bool DestroyCrossPromoOnDisable { get; private set; } = true;

    public IReadOnlyDictionary<string, CrossPromoLocation> Locations => _locations;
    /// <summary>Codes of the apps, in the order in which the tray shows them.</summary>
    public IReadOnlyList<string> AppDetails => _order;
    public CrossPromoAppData? this[string? code] => code is null ? null : _apps.GetValueOrDefault(code);
    public List<string> TextureUris => GetRemoteTextureUris();

    private KestryNetworkHubCycle.eType Cycle => KestryNetworkHubCycle.CycleType(CycleType);

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document is null || document.Values.Count == 0) return;
        // A new configuration can rotate the apps in the tray, so that another one is first. Reading the same
        // configuration again must not change the order.
        bool isNew = !document.IsEqualByValue(Configuration) || _order.Count == 0;
        Enabled = document.Read("Enabled", true);
        SkipLandingPage = document.Read("SkipLandingPage", false);
        ShowAgeGate = document.Read("ShowAgeGate", true);
        ShowAgeGateImage = document.Read("ShowAgeGateImage", true);
        AgeGateMessageDisplayDelay = document.Read("AgeGateMessageDisplayDelay", 1f);
        AutoOpenTime = document.Read("AutoOpenTime", 15f);
        StandardImageResolution = document.Read("StandardImageResolution", 128);
        CrossPromoSceneFadeInTime = document.Read("CrossPromoSceneFadeInTime", 1f);
        AppCampaignToken = document.Read("AppCampaignToken", "")!;
        ProviderToken = document.Read("ProviderToken", "")!;
        TrayTargetAspectRatio = document.Read("TrayTargetAspectRatio", 1.333333f);
        TrayScaler = document.Read("TrayScaler", 1f);
        AdTextLocalizationKey = document.Read("AdTextLocalizationKey", "AD_WORD")!;
        AdText = document.Read("AdText", "AD")!;
        MaskImagePath = document.Read("Mask", "")!;
        HighlightImagePath = document.Read("Highlight", "")!;
        AdTextPosition = document.Read("AdTextPosition", eAdTextPosition.LEFT);
        HideTrayIfNoContent = document.Read("HideTrayIfNoContent", false);
        TrayPopUpTime = document.Read("TrayPopUpTime", 0.3f);
        DisableAppButtonUntilLoaded = document.Read("DisableAppButtonUntilLoaded", false);
        ReprioritizeInstalledApps = document.Read("ReprioritizeInstalledApps", true);
        ShowInstalledApps = document.Read("ShowInstalledApps", false);
        MaxNbIconInTray = document.Read("MaxNbIconToShow", 0);
        AutoScrollingEnabled = document.Read("AutoScrollingEnabled", true);
        CycleType = document.Read("CycleType", nameof(KestryNetworkHubCycle.eType.NoCycle))!;
        SuppressExitGate = document.Read("SuppressExitGateOnSuccess", false);
        DestroyCrossPromoOnDisable = document.Read("DestroyCrossPromoOnDisable", true);
        ReadLocations(document.GetObjectValue("Locations", null) as Hashtable ?? []);
        ReadApps(document.GetObjectValue("AppDetails", null) as ArrayList ?? [], isNew);
    }

    private void ReadLocations(Hashtable table)
    {
        var oldLocations = _locations;
        _locations = [];
        foreach (DictionaryEntry entry in table)
        {
            if (entry is not { Key: string name, Value: Hashtable members }) continue;
            var location = _locations[name] = new(members);
            if (!oldLocations.TryGetValue(name, out var old)) continue;
            location.CurrentCountTrayStartedOpen = old.CurrentCountTrayStartedOpen;
            location.CurrentCountTrayWasAvailable = old.CurrentCountTrayWasAvailable;
        }
    }

    private void ReadApps(ArrayList codes, bool isNew)
    {
        _order = [];
        foreach (var code in codes.OfType<string>().Distinct())
        {
            if (!ShowInstalledApps && AppFilter.IsAppInstalled(code)) continue;
            if (!KestryNetworkDistributionUtility.IsAppAvailable(code)) continue;
            if (MaxNbIconInTray != 0 && _order.Count >= MaxNbIconInTray) break;
            if (KestryNetworkCreativesConfiguration.GetAppMetadata(code) is not null) _order.Add(code);
        }
        if (ReprioritizeInstalledApps) _order = [.. _order.OrderBy(AppFilter.IsAppInstalled)];
        RotateApps(isNew);
        _apps = _order.ToDictionary(static code => code, static code => new CrossPromoAppData(code));
    }

    private void RotateApps(bool isNew)
    {
        if (_order.Count == 0) return;
        if (Cycle == KestryNetworkHubCycle.eType.ResumeCycle)
            _cycleIndex = SaveManager.Instance.Load(PositionKey, _cycleIndex);
        else if (Cycle == KestryNetworkHubCycle.eType.NoCycle)
            _cycleIndex = 0;
        else if (isNew)
            _cycleIndex++;
        if (_cycleIndex < 0 || _cycleIndex >= _order.Count) _cycleIndex = 0;
        _order = [.. _order.Skip(_cycleIndex), .. _order.Take(_cycleIndex)];
        KestryNetworkHubCampaignConfiguration.PlaceDesignatedApp(_order);
    }

    /// <summary>Saves the index of the app with which the tray starts.</summary>
    public void SaveAppCycleSettings()
    {
        // Move on to the next app first, so that the tray starts with another app each time.
        if (Cycle == KestryNetworkHubCycle.eType.ResumeCycle)
            _cycleIndex = _order.Count == 0 ? _cycleIndex + 1 : (_cycleIndex + 1) % _order.Count;
        SaveManager.Instance.Save(PositionKey, _cycleIndex);
    }

    public List<string> GetRemoteTextureUris()
    {
        var uris = new List<string>();
        foreach (var code in _order)
            UriExtensions.BuildAssetUri(KestryNetworkCreativesConfiguration.GetAppMetadata(code)?.IconURIInfo, uris);
        UriExtensions.BuildAssetUri(MaskImagePath, uris);
        UriExtensions.BuildAssetUri(HighlightImagePath, uris);
        return uris;
    }
}
