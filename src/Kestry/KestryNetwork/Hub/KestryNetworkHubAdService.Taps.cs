using System.Globalization;
using Kestry.AgeGates;
using Kestry.Flow;
using Kestry.Timing;
using Kestry.TouchInput;

namespace Kestry.KestryNetwork;

public enum eStoreLoading { PRELOAD_STORE = 0, OPEN_PRELOADED_STORE = 1, OPEN_STORE = 2 }

// Handles taps on promoted apps: shows an age gate, then opens the store page of the app.
public sealed partial class KestryNetworkHubAdService
{
    private static readonly Dictionary<string, object> s_storeParameters = [];
    private static CachedAd? s_gatedAd;                      // its store page opens when the age gate is passed
    private static KestryNetworkHubAgeGate? s_gate;

    /// <summary>
    /// If true, no age gate is shown until the hub closes, because the player has already passed one.
    /// </summary>
    public static bool SuppressExitGate { get; set; }

    public static event Action? OnAgeGateSuccess;
    /// <summary>
    /// Raised when the age gate closes and no store page opens, usually because the gate was not passed.
    /// </summary>
    public static event Action? OnAgeGateClosed;

    public static void OnInterstitialAdTapped(IconMetadata metadata)
    {
        if (s_shown is not { IsPopup: true } popup) return;
        ReportPosition(popup, metadata);
        OnDownloadButtonFired(popup);
    }

    public static void OnHubButtonAdTapped(IconMetadata metadata)
    {
        if (s_shown is not { IsPopup: false } hub) return;
        var position = ReportPosition(hub, metadata);
        UserActivity.AddHubButtonAppTappedPosition(position);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.ParentPositionNumber, position);
        OnDownloadButtonFired(hub);
    }

    private static string ReportPosition(CachedAd cachedAd, IconMetadata metadata)
    {
        ArgumentNullException.ThrowIfNull(metadata);
        cachedAd.TappedIcon = metadata;
        var position = metadata.AppPosition.ToString(CultureInfo.InvariantCulture);
        UserActivity.AddToHubTelemery("app_postion", position);
        return position;
    }

    public static void OnDownloadButtonFired(CachedAd cachedAd)
    {
        ArgumentNullException.ThrowIfNull(cachedAd);
        cachedAd.NbDownloadTapped++;
        UserActivity.TapCTAKQHub();
        if (!cachedAd.AdEntry.ShowExitGate || SuppressExitGate)
        {
            RestoreTouches();
            OpenProductStorePage(cachedAd, eStoreLoading.OPEN_STORE);
            return;
        }
        if (s_gate is not null || cachedAd.TappedIcon is not { } tappedIcon) return;
        (s_gatedAd, s_gate) = (cachedAd, new());
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.AppName, tappedIcon.AppAcronym);
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.Enabled = false;
        var title = KestryNetworkCreativesConfiguration.GetAppMetadata(tappedIcon.AppAcronym)?.EndCardText ?? "";
        bool isOpen = s_gate.Show(cachedAd, AgeGateClosed, tappedIcon.IconTexture, title);
        if (!isOpen) AgeGateClosed(AgeGateChallengeResult.Cancelled);
    }

    public static void AgeGateClosed(AgeGateChallengeResult result)
    {
        var gatedAd = s_gatedAd;
        (s_gate, s_gatedAd) = (null, null);
        RestoreTouches();
        if (result == AgeGateChallengeResult.Success && gatedAd is not null)
        {
            OpenProductStorePage(gatedAd, eStoreLoading.OPEN_STORE);
            Guard.Raise(OnAgeGateSuccess);
        }
        else Guard.Raise(OnAgeGateClosed);
    }

    private static void RestoreTouches()
    {
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.Enabled = true;
        EnabledHubTouches();
    }

    /// <summary>Closes the age gate when the hub closes.</summary>
    /// <remarks>The store page behind the gate then stays closed, even if the player passes the gate.</remarks>
    private static void CloseGate()
    {
        s_gatedAd = null;
        s_gate?.Close();
    }

    public static void OpenProductStorePage(CachedAd cachedAd, eStoreLoading loadType)
    {
        ArgumentNullException.ThrowIfNull(cachedAd);
        var link = KestryNetworkCreativesConfiguration.GetAppMetadata(cachedAd.TappedIcon?.AppAcronym)?.Url;
        var assetType = UserActivity.GetValueForKey("cross_promo_type");
        var prefix = KestryNetworkConfiguration.CampaignTokenPrefix;
        // The tokens of apps that open a web page instead of a store page begin with "DD".
        if (!string.IsNullOrEmpty(link)) prefix = prefix.Replace("KQ", "DD", StringComparison.Ordinal);
        var token = string.Join('_',
            prefix,
            KestryNetworkUser.PlayerTierByLocale,
            KestryNetworkUser.PlayerSpendingTier,
            assetType,
            cachedAd.IsPopup ? "Int" : "But",
            cachedAd.AdEntry.EntryPoint);
        s_storeParameters.Clear();
        s_storeParameters["utm_campaign"] = token;
        s_storeParameters["utm_medium"] = assetType;
        s_storeParameters["utm_source"] = cachedAd.IsPopup ? "HubInterstitial" : "Hub";
        if (loadType != eStoreLoading.PRELOAD_STORE) UserActivity.PromptStore(token);
        OpenPage(link, cachedAd.TappedIcon?.StoreKey, loadType, s_storeParameters);
    }

    /// <param name="link">Web page to open instead of the store page. Null or empty if there is none.</param>
    internal static void OpenPage(
        string? link, string? key, eStoreLoading loadType, Dictionary<string, object> parameters)
    {
        if (!string.IsNullOrEmpty(link) && loadType != eStoreLoading.PRELOAD_STORE) OpenExternalURL(link);
        else if (!string.IsNullOrEmpty(key) && KestryNetworkService.Distributer is { } store)
            switch (loadType)
            {
                case eStoreLoading.PRELOAD_STORE: store.PreloadProductPage(key, parameters); break;
                case eStoreLoading.OPEN_PRELOADED_STORE: store.OpenPreloadedProductPage(key, parameters); break;
                default: store.OpenProductPage(key, parameters); break;
            }
    }
}

/// <summary>The age gate before the store page of a promoted app. Also reports how long the gate was open.</summary>
public sealed class KestryNetworkHubAgeGate
{
    private const string ViewKey = "AGE_GATE";

    private readonly DurationTracker _duration = new();
    private bool _isCancelled;

    /// <summary>Returns false if no age gate opens. The callback is not called in this case.</summary>
    public bool Show(CachedAd cachedAd, Action<AgeGateChallengeResult> result, Texture? icon, string appTitle)
    {
        ArgumentNullException.ThrowIfNull(cachedAd);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.EntryPoint, cachedAd.AdEntry.EntryPoint);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.EntryPointDetails, cachedAd.PlacementName);
        var gate = new AgeGateBuilder { ChallengeType = AgeGateChallengeType.ExitShapeImage };
        gate.ChallengeParameters[AgeGateChallengeParameters.Image] = icon;
        gate.ChallengeParameters[AgeGateChallengeParameters.AppName] = appTitle;
        // The hub, which advertises the publisher's other apps, can have its own camera. In landscape mode, this camera
        // also renders the age gate.
        var hub = KestryNetworkHubAdService.MoreKestryAdService?.MoreKestryHub;
        bool isPortrait = KestryNetworkHardwareSettings.IsPortrait();
        if (hub is { HasOwnCamera: true } && !isPortrait)
            gate.ChallengeParameters[AgeGateChallengeParameters.Layer] = KestryNetworkHubInitializer.LayerName;
        gate.Closed += challengeResult =>
        {
            OnClosed(challengeResult);
            if (isPortrait) hub?.SwitchCamera(true);
            result(challengeResult);
        };
        gate.Opened += () =>
        {
            // In portrait mode, the game's cameras render the gate, and the camera of the hub is turned off.
            if (isPortrait) hub?.SwitchCamera(false);
            if (_isCancelled) Close();
        };
        if (!gate.ShowAgeGate()) return false;
        AgeGateTelemetry.OpenExitGate();
        _duration.Begin();
        return true;
    }

    /// <summary>
    /// Closes the age gate, but not another view that has covered or replaced it. A gate that is still opening is
    /// closed as soon as it is open.
    /// </summary>
    public void Close()
    {
        _isCancelled = true;
        if (!FlowManager.IsInstanceNull && FlowManager.Instance.CurrentView is { Key: ViewKey })
            FlowManager.Instance.TriggerAction("CLOSE");
    }

    private void OnClosed(AgeGateChallengeResult result)
    {
        var duration = _duration.End().ToString(CultureInfo.InvariantCulture);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.Duration, duration);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.CloseReason, result.ToString().ToUpperInvariant());
        AgeGateTelemetry.CloseExitGate();
    }
}
