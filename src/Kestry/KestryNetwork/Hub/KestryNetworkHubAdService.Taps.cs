using System.Globalization;
using Kestry.AgeGates;
using Kestry.Flow;
using Kestry.Timing;
using Kestry.TouchInput;

namespace Kestry.KestryNetwork;

public enum eStoreLoading { PRELOAD_STORE = 0, OPEN_PRELOADED_STORE = 1, OPEN_STORE = 2 }

// A tap on a toy leads to its page, behind a question for grown-ups.
public sealed partial class KestryNetworkHubAdService
{
    private static readonly Dictionary<string, object> s_storeParameters = [];
    private static CachedAd? s_current;                      // whose page waits for the answer
    private static KestryNetworkHubAgeGate? s_gate;

    /// <summary>Somebody has answered already, and is not asked again before the shelf closes.</summary>
    public static bool SuppressExitGate { get; set; }

    public static event Action? OnAgeGateSuccess;
    public static event Action? OnAgeGateClosed;

    public static void OnInterstitialAdTapped(IconMetadata metadata)
    {
        if (s_shown is not { IsPopup: true } popup) return;
        TellPosition(popup, metadata);
        OnDownloadButtonFired(popup);
    }

    public static void OnHubButtonAdTapped(IconMetadata metadata)
    {
        if (s_shown is not { IsPopup: false } shelf) return;
        var position = TellPosition(shelf, metadata);
        UserActivity.AddHubButtonAppTappedPosition(position);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.ParentPositionNumber, position);
        OnDownloadButtonFired(shelf);
    }

    private static string TellPosition(CachedAd cachedAd, IconMetadata metadata)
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
            LetTouchesIn();
            OpenProductStorePage(cachedAd, eStoreLoading.OPEN_STORE);
            return;
        }
        if (s_gate is not null || cachedAd.TappedIcon is not { } toy) return;
        (s_current, s_gate) = (cachedAd, new());
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.AppName, toy.AppAcronym);
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.Enabled = false;
        if (!s_gate.Show(cachedAd, AgeGateClosed, toy.IconTexture, KestryNetworkCreativesConfiguration.GetAppMetadata(toy.AppAcronym)?.EndCardText ?? "")) AgeGateClosed(AgeGateChallengeResult.Cancelled);
    }

    public static void AgeGateClosed(AgeGateChallengeResult result)
    {
        var asked = s_current;
        (s_gate, s_current) = (null, null);
        LetTouchesIn();
        if (result == AgeGateChallengeResult.Success && asked is not null)
        {
            OpenProductStorePage(asked, eStoreLoading.OPEN_STORE);
            Guard.Raise(OnAgeGateSuccess);
        }
        else Guard.Raise(OnAgeGateClosed);
    }

    private static void LetTouchesIn()
    {
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.Enabled = true;
        EnabledHubTouches();
    }

    /// <summary>The shelf goes, and takes the question along. Its answer counts as none.</summary>
    private static void CloseGate()
    {
        s_current = null;
        s_gate?.Close();
    }

    public static void OpenProductStorePage(CachedAd cachedAd, eStoreLoading loadType)
    {
        ArgumentNullException.ThrowIfNull(cachedAd);
        var (link, kind) = (cachedAd.TappedIcon is { } toy ? KestryNetworkCreativesConfiguration.GetAppMetadata(toy.AppAcronym)?.Url : "", UserActivity.GetValueForKey("cross_promo_type"));
        var prefix = KestryNetworkConfiguration.CampaignTokenPrefix;
        if (!string.IsNullOrEmpty(link)) prefix = prefix.Replace("KQ", "DD", StringComparison.Ordinal);
        var token = string.Join('_', prefix, KestryNetworkUser.PlayerTierByLocale, KestryNetworkUser.PlayerSpendingTier, kind, cachedAd.IsPopup ? "Int" : "But", cachedAd.AdEntry.EntryPoint);
        s_storeParameters.Clear();
        s_storeParameters["utm_campaign"] = token;
        s_storeParameters["utm_medium"] = kind;
        s_storeParameters["utm_source"] = cachedAd.IsPopup ? "HubInterstitial" : "Hub";
        if (loadType != eStoreLoading.PRELOAD_STORE) UserActivity.PromptStore(token);
        OpenPage(link, cachedAd.TappedIcon?.StoreKey, loadType, s_storeParameters);
    }

    /// <param name="link">Of a toy that is in no store.</param>
    internal static void OpenPage(string? link, string? key, eStoreLoading loadType, Dictionary<string, object> parameters)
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

/// <summary>The question before a toy's page. It tells how long somebody has thought about it.</summary>
public sealed class KestryNetworkHubAgeGate
{
    private const string ViewKey = "AGE_GATE";

    private readonly DurationTracker _duration = new();
    private bool _isGivenUp;

    /// <summary>False when no question comes: then nobody answers.</summary>
    public bool Show(CachedAd cachedAd, Action<AgeGateChallengeResult> result, Texture? icon, string appTitle)
    {
        ArgumentNullException.ThrowIfNull(cachedAd);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.EntryPoint, cachedAd.AdEntry.EntryPoint);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.EntryPointDetails, cachedAd.PlacementName);
        // Without a picture of the toy the usual question has to do.
        var gate = new AgeGateBuilder { ChallengeType = icon is null ? AgeGateChallengeType.ExitGate : AgeGateChallengeType.ExitShapeImage };
        if (icon is not null) gate.ChallengeParameters[AgeGateChallengeParameters.Image] = icon;
        gate.ChallengeParameters[AgeGateChallengeParameters.AppName] = appTitle;
        // Where the shelf has a camera of its own, that sees the question, too. On an upright screen it makes room for it.
        var shelf = KestryNetworkHubAdService.MoreKestryAdService?.MoreKestryHub;
        bool isUpright = KestryNetworkHardwareSettings.IsPortrait();
        if (shelf is { HasOwnCamera: true } && !isUpright) gate.ChallengeParameters[AgeGateChallengeParameters.Layer] = KestryNetworkHubInitializer.LayerName;
        gate.Closed += answer =>
        {
            OnClosed(answer);
            if (isUpright) shelf?.SwitchCamera(true);
            result(answer);
        };
        gate.Opened += () =>
        {
            if (isUpright) shelf?.SwitchCamera(false);
            if (_isGivenUp) Close();
        };
        if (!gate.ShowAgeGate()) return false;
        AgeGateTelemetry.OpenExitGate();
        _duration.Begin();
        return true;
    }

    /// <summary>Only the question itself: somebody else's screen may lie over it, or in its place. One that is still on its way closes as soon as it opens.</summary>
    public void Close()
    {
        _isGivenUp = true;
        if (!FlowManager.IsInstanceNull && FlowManager.Instance.CurrentView is { Key: ViewKey }) FlowManager.Instance.TriggerAction("CLOSE");
    }

    private void OnClosed(AgeGateChallengeResult result)
    {
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.Duration, _duration.End().ToString(CultureInfo.InvariantCulture));
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.CloseReason, result.ToString().ToUpperInvariant());
        AgeGateTelemetry.CloseExitGate();
    }
}
