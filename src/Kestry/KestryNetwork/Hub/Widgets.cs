using Kestry.AgeGates;
using Kestry.UI;

namespace Kestry.KestryNetwork;

/// <summary>Describes the icon of a promoted app. Event handlers receive it when the icon is tapped.</summary>
public sealed class IconMetadata
{
    public string AppNameLine1 { get; init; } = "";
    public string AppNameLine2 { get; init; } = "";
    public string? StoreKey { get; init; }
    /// <summary>Short name of the app in remote configuration, such as "BBA".</summary>
    public string AppAcronym { get; init; } = "";
    /// <summary>File name of the icon.</summary>
    public string AppAssetName { get; init; } = "";
    public Texture? IconTexture { get; init; }
    public int AppPosition { get; init; } = 1;
}

public static class TappableHubAsset
{
    /// <summary>What the player has tapped. The names are sent as telemetry values.</summary>
    public enum eType { None = 0, Img = 1, Ico = 2, Vid = 3, Scr = 4, Ban = 5, Log = 6 }

    internal static void ReportTap(eType kind, IconMetadata metadata)
    {
        UserActivity.AddToHubTelemery("cross_promo_type", kind.ToString());
        UserActivity.CreativesTapped(metadata.AppAcronym, metadata.AppAssetName);
        UserActivity.AddToHubTelemery("app_name", metadata.AppAcronym);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.CreativeName, metadata.AppAssetName);
    }
}

/// <summary>Shows the icon and the name of a promoted app, and reports taps. Owns the texture of the icon.</summary>
public class UIIcon : Component
{
    [Authored] protected KUIImage? IconImage = null;
    [Authored] private TappableHubAsset.eType _assetKind = TappableHubAsset.eType.Ico;
    [Authored] private KUIText? _line1 = null;
    [Authored] private KUIText? _line2 = null;
    [Authored] private KUIText? _singleLine = null;

    [Authored] public bool SplitTitle { get; set; } = true;

    public event Action<IconMetadata>? ButtonTapped;

    protected IconMetadata? Metadata { get; set; }

    public virtual void SetupIcon(
        Texture? texture,
        string? storeKey,
        string applNameLine1,
        string applNameLine2,
        string appname,
        string assetName,
        int iconPosition)
    {
        EnableUI();
        Metadata = new()
        {
            IconTexture = texture,
            AppNameLine1 = applNameLine1,
            AppNameLine2 = applNameLine2,
            StoreKey = storeKey,
            AppAcronym = appname,
            AppAssetName = assetName,
            AppPosition = iconPosition
        };
        SetupIcon();
    }

    public virtual void SetupIcon()
    {
        if (Metadata is not { IconTexture: { } texture } icon) return;
        if (IconImage != null) IconImage.Sprite = texture.SpriteFromTexture();
        if (SplitTitle)
        {
            if (_line1 != null) _line1.Value = icon.AppNameLine1;
            if (_line2 != null) _line2.Value = icon.AppNameLine2;
        }
        else if (_singleLine != null) _singleLine.Value = $"{icon.AppNameLine1} {icon.AppNameLine2}".Trim();
    }

    public virtual void EnableUI() => IconImage?.Transform.Parent?.Object.SetActive(true);
    public virtual void DisableUI() => IconImage?.Transform.Parent?.Object.SetActive(false);

    public virtual void ToggleTouch(bool enable)
    {
        if (IconImage != null) IconImage.ReceivesRays = enable;
    }

    /// <summary>Called by the icon's button. Does nothing if the app has neither a store page nor a link.</summary>
    public void OnIconClicked()
    {
        if (Metadata is not { } icon) return;
        bool hasLink = KestryNetworkCreativesConfiguration.GetAppMetadata(icon.AppAcronym) is { Url.Length: > 0 };
        if (string.IsNullOrEmpty(icon.StoreKey) && !hasLink) return;
        TappableHubAsset.ReportTap(_assetKind, icon);
        Guard.Raise(ButtonTapped, icon);
    }

    protected override void OnDestroyed() => Objects.Destroy(Metadata?.IconTexture);
}

/// <summary>Shows the logo of an app instead of its icon.</summary>
/// <remarks>Not used by this app.</remarks>
public class UILogo : UIIcon
{
    private Texture? _logo;

    public virtual void SetupIcon(
        Texture? iconTexture, Texture? logoTexture, string? storeKey, string appname, string assetName)
    {
        Metadata = new()
        {
            IconTexture = iconTexture,
            StoreKey = storeKey,
            AppAcronym = appname,
            AppAssetName = assetName
        };
        _logo = logoTexture;
        SetupIcon();
    }

    public override void SetupIcon()
    {
        if (_logo is not null && IconImage != null) IconImage.Sprite = _logo.SpriteFromTexture();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        Objects.Destroy(_logo);
    }
}

/// <summary>Shows a banner and the icon of a promoted app, and reports taps. Owns the texture of the banner.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class UIBanner : Component
{
    [Authored] private KUIImage? _icon = null;
    [Authored] private KUIImage? _banner = null;
    [Authored] private TappableHubAsset.eType _assetKind = TappableHubAsset.eType.Ban;
    private Texture? _bannerTexture;
    private IconMetadata? _metadata;

    public event Action<IconMetadata>? ButtonTapped;

    public void SetupBanner(Texture? icon, Texture? banner, string? storeKey, string bannerName, string assetName)
    {
        SetupBanner(new IconMetadata
        {
            AppAcronym = bannerName,
            StoreKey = storeKey,
            IconTexture = icon,
            AppAssetName = assetName
        });
        _bannerTexture = banner;
        if (_banner != null && banner is not null) _banner.Sprite = banner.SpriteFromTexture();
    }

    public void SetupBanner(IconMetadata metadata)
    {
        ArgumentNullException.ThrowIfNull(metadata);
        _metadata = metadata;
        if (_icon != null && metadata.IconTexture is { } icon) _icon.Sprite = icon.SpriteFromTexture();
    }

    public void OnIconClicked()
    {
        if (_metadata is null) return;
        TappableHubAsset.ReportTap(_assetKind, _metadata);
        Guard.Raise(ButtonTapped, _metadata);
    }

    protected override void OnDestroyed() => Objects.Destroy(_bannerTexture);
}

/// <summary>Fades an image in, quickly at first and then more and more slowly.</summary>
public sealed class UIImageAlpha : Component
{
    [Authored] private KUIImage? _target = null;
    [Authored] private float _startAlpha = 0;
    [Authored] private float _endAlpha = 1;
    /// <summary>Seconds until about two thirds of the fade are done, so a higher value is slower.</summary>
    [Authored] private float _speed = 3;
    private float _initialAlpha;
    private TaskHandle? _fade;

    protected override void OnWake() => _initialAlpha = _target?.Alpha ?? 0;

    public void StartFadeIn()
    {
        if (_target == null) return;
        _fade?.Stop();
        _fade = StartTask(Fade(_target));
    }

    private IEnumerator Fade(KUIImage target)
    {
        float alpha = _startAlpha;
        while (alpha < _endAlpha - 0.005f)
        {
            target.Alpha = alpha;
            yield return null;
            alpha += (_endAlpha - alpha) * Math.Clamp(MathF.Sin(Clock.Delta / _speed), 0, 1);
        }
        target.Alpha = _endAlpha;
    }

    protected override void OnDisabled()
    {
        if (_target != null) _target.Alpha = _initialAlpha;
    }
}

/// <summary>Moves a highlight across an image every few seconds.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class UIShineEffect : Component
{
    private const float PauseSeconds = 3, TravelDistance = 1.5f;

    [Authored] private KUIImage? _image = null;
    [Authored] private float _shiningTime = 0.5f;
    [Authored] private float _shineLocation = 0.2f;
    [Authored] private float _shineWidth = 0.2f;

    protected override void OnEnabled()
    {
        if (_image?.Material is not { } material) return;
        material.Set("_ShineLocation", _shineLocation);
        material.Set("_ShineWidth", _shineWidth);
        StartTask(Shine(material));
    }

    private IEnumerator Shine(Material material)
    {
        while (true)
        {
            yield return Wait.Seconds(PauseSeconds);
            for (float passed = 0; passed <= _shiningTime; passed += Clock.Delta)
            {
                material.Set("_ShineLocation", TravelDistance * Math.Clamp(passed / _shiningTime, 0, 1));
                yield return null;
            }
            // Moves the highlight out of the image, where it stays during the pause.
            material.Set("_ShineLocation", TravelDistance);
        }
    }
}

/// <summary>A label that marks a view as advertising.</summary>
/// <remarks>Its background is resized to the length of the text in the player's language.</remarks>
public sealed class UILocalizedAdText : Component
{
    private const float CharacterWidth = 6;

    [Authored] private KUIText? _adText = null;
    [Authored] private KUIImage? _colorFill = null;
    private float _initialLeft;

    protected override void OnWake() => _initialLeft = Fill?.OffsetMin.X ?? 0;

    private LayoutRect? Fill => _colorFill?.Transform as LayoutRect;

    public void UpdateAdText()
    {
        if (_adText == null || Fill is not { } fill) return;
        fill.OffsetMin = fill.OffsetMin with { X = _initialLeft - _adText.Value.Length * CharacterWidth };
    }
}

/// <summary>
/// Adjusts the height of a popup's panel, and of the container of its sections, to the image or video.
/// </summary>
public sealed class UIContentContainer : Component
{
    [Authored] private LayoutRect? _panel = null;
    [Authored] private LayoutRect? _blurb = null;

    public void AdjustPanelHeight(float offSetHeight) => Adjust(_panel, offSetHeight);
    /// <summary>Changes the height of the container of the sections, not its position.</summary>
    public void AdjustBlurbPosition(float offSetHeight) => Adjust(_blurb, offSetHeight);

    private static void Adjust(LayoutRect? rect, float height)
    {
        if (rect != null) rect.SizeDelta += new Vector2(0, height);
    }
}

/// <summary>Moves the lower edge of the icon list if the hub also contains other sections.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class UIResizeScrollRect : Component
{
    private const float BottomOffset = -275;

    [Authored] private LayoutRect? _scrollArea = null;

    protected override void OnStart()
    {
        if (_scrollArea != null && Transform.Parent is { ChildCount: > 1 })
            _scrollArea.OffsetMin = _scrollArea.OffsetMin with { Y = BottomOffset };
    }
}
