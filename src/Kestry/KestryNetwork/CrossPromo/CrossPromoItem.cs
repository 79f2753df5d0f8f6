using System.Globalization;
using Kestry.AgeGates;
using Kestry.Analytics;
using Kestry.KestryNetwork;
using Kestry.Purchasing;
using Kestry.Timing;
using Kestry.UI;
using Kestry.UI.Components;
using Kestry.UI.Scrollers;

namespace Kestry.CrossPromo;

/// <summary>The icon of a promoted app in the tray. A tap opens the app's store page, after an age gate.</summary>
public sealed class CrossPromoItem : Component
{
    [Authored] private KUIButton? _button = null;
    [Authored] private KUIImage? _icon = null;
    [Authored] private KUIImage? _highlight = null;
    // Only needed for a tray in world space: the button and the two renderers.
    [Authored] public UIButton? Button;
    [Authored] private Renderer? _iconRenderer = null;
    [Authored] private Renderer? _highlightRenderer = null;

    private readonly DurationTracker _gateDuration = new();
    private readonly Dictionary<string, object> _storeParameters = [];
    private Texture? _iconTexture;
    private string _code = "";
    private string? _storeKey;
    private bool _isGateOpen;

    /// <summary>Raised with the code of the app when its icon is tapped.</summary>
    public event Action<string>? ButtonFired;

    private static CrossPromoDrawer Drawer => CrossPromoDrawer.Instance;

    public static float ScreenScale => GraphicExtensions.ScreenScale;
    public static Vector3 GetButtonResolution() =>
        GraphicExtensions.GetIconResolution(Drawer.Configuration?.StandardImageResolution ?? 0);

    public static string? GetStoreRegionCode() =>
        StoreLocalization.Locale.CountryCode is { Length: > 0 } country ? country.ToLowerInvariant() : null;

    /// <summary>
    /// The entry of the tray's list that contains this icon. Null if the tray is not in world space, because only trays
    /// in world space have such a list.
    /// </summary>
    public ScrollDataItem? ParentScrollDataItem { get; internal set; }

    protected override void OnWake()
    {
        _button?.Click.Add(OnFired);
        if (Button != null) Button.ButtonFiredResponse += OnFired;
    }

    public void SetStore(string code, string? storeKey) => (_code, _storeKey) = (code, storeKey);

    /// <summary>Shows these textures, but does not destroy them: the caller still owns them.</summary>
    /// <remarks>If the icon is null, the current icon stays.</remarks>
    public void SetTextures(Texture? icon, Texture? mask, Texture? highlight)
    {
        _iconTexture = icon ?? _iconTexture;
        if (_icon != null)
        {
            if (icon is not null) _icon.Sprite = icon.SpriteFromTexture();
            if (mask is not null) _icon.Material?.Set("_SrcTex", mask);
        }
        if (_iconRenderer is { Material: { } iconMaterial })
        {
            if (icon is not null) iconMaterial.MainTexture = icon;
            if (mask is not null) iconMaterial.Set("_SrcTex", mask);
        }
        if (highlight is not null && _highlightRenderer is { Material: { } highlightMaterial })
            highlightMaterial.MainTexture = highlight;
        if (_highlight == null) return;
        _highlight.Object.SetActive(highlight is not null);  // without a texture, the highlight would be a white square
        if (highlight is not null) _highlight.Sprite = highlight.SpriteFromTexture();
    }

    private void OnFired()
    {
        if (_isGateOpen || Drawer.Configuration is not { } configuration || configuration[_code] is not { } app) return;
        Guard.Raise(ButtonFired, _code);
        // The icon was chosen at random when the tray was filled. If remote configuration was read again since then,
        // this choice is lost, so choose again.
        if (app.TrayIconImagePath.Length == 0) app.CalculateWeightedCreative();
        var path = app.TrayIconImagePath;
        DrawerUserActivity.AddTelemetry("app_name", path.Split('_')[0]);
        DrawerUserActivity.AddTelemetry("app_name_details", path);
        KestryTelemetry.LogEvent("TapIconCrossPromoDrawer", new() { ["app"] = _code });
        DrawerUserActivity.IconTapped(_code, path);
        if (configuration.ShowAgeGate && !Drawer.SuppressExitGate) OpenAgeGate(configuration, app);
        else OpenProductPage(eStoreLoading.OPEN_STORE);
    }

    // ---- Age gate ----

    private void OpenAgeGate(CrossPromoConfiguration configuration, CrossPromoAppData app)
    {
        var gate = new AgeGateBuilder { ChallengeType = AgeGateChallengeType.ExitShapeImage };
        if (configuration.ShowAgeGateImage) gate.ChallengeParameters[AgeGateChallengeParameters.Image] = _iconTexture;
        gate.ChallengeParameters[AgeGateChallengeParameters.MessageDelay] = configuration.AgeGateMessageDisplayDelay;
        gate.ChallengeParameters[AgeGateChallengeParameters.AppName] = app.AppFullTitle;
        gate.FlowParameters[AgeGateParameters.FiringLocation] = Drawer.CurrentLocationName;
        gate.Succeeded += AgeGateSucceeded;
        gate.Closed += OnAgeGateClosed;
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.EntryPoint, "Drawer");
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.EntryPointDetails, Drawer.CurrentLocationName);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.CreativeName, app.TrayIconImagePath);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.AppName, _code);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.HubType, "Drawer");
        if (!gate.ShowAgeGate()) return;
        _isGateOpen = true;
        _gateDuration.Begin();
        AgeGateTelemetry.OpenExitGate();
    }

    private void AgeGateSucceeded()
    {
        OpenProductPage(eStoreLoading.OPEN_STORE);
        if (!CrossPromoDrawer.IsInstanceNull) Drawer.ShouldSuppressExitGate();
    }

    private void OnAgeGateClosed(AgeGateChallengeResult result)
    {
        _isGateOpen = false;
        var duration = _gateDuration.End().ToString(CultureInfo.InvariantCulture);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.CloseReason, result.ToString().ToUpperInvariant());
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.Duration, duration);
        AgeGateTelemetry.CloseExitGate();
    }

    // ---- Store page ----

    public void OpenProductPage(eStoreLoading loadType)
    {
        var location = CrossPromoDrawer.IsInstanceNull ? "" : Drawer.CurrentLocationName;
        var token = string.Join('_',
            KestryNetworkConfiguration.CampaignTokenPrefix,
            KestryNetworkUser.PlayerTierByLocale,
            KestryNetworkUser.PlayerSpendingTier,
            "Ico_Dra",
            location);
        _storeParameters.Clear();
        _storeParameters["utm_campaign"] = token;
        _storeParameters["utm_medium"] = "Ico";
        _storeParameters["utm_source"] = "Drawer";
        string? link = null;
        if (string.IsNullOrEmpty(_storeKey))
        {
            link = KestryNetworkCreativesConfiguration.GetAppMetadata(_code)?.Url;
            if (string.IsNullOrEmpty(link)) return;
        }
        if (loadType != eStoreLoading.PRELOAD_STORE)
        {
            DrawerUserActivity.PromptStore(token);
            DrawerUserActivity.OpenKQPromptDrawer();
        }
        KestryNetworkHubAdService.OpenPage(link, _storeKey, loadType, _storeParameters);
    }
}
