using Kestry.AgeGates;
using Kestry.Core;
using Kestry.Downloads;
using Kestry.Flow;
using Kestry.Localization;
using Kestry.Patterns.Observer;
using Kestry.UI;
using Kestry.Video;

namespace Kestry.KestryNetwork;

/// <summary>A section of the hub.</summary>
/// <remarks>It loads its content first, and reports whether this was successful. It is only shown after that.</remarks>
public abstract class MoreKestryView : SubjectObserver
{
    static MoreKestryView() => Statics.Resetting += static () => LastDownloadRequest = null;

    /// <summary>The last download of an image or video. Files that were already in the cache do not count.</summary>
    public static CachedDownloadRequest? LastDownloadRequest { get; protected set; }

    public event Action<IconMetadata>? ButtonTapped;
    public event Action? OnCachedAdSuccess, OnCachedAdFailed;

    protected CachedAd? CachedAdvertisement { get; private set; }
    protected static ContentProvider? Media => KestryNetworkHubAdService.Media;

    /// <summary>Starts to load the content of this section.</summary>
    public virtual void CachedAd(CachedAd cachedAd) => CachedAdvertisement = cachedAd;
    /// <summary>Fills the section with its content when the hub opens.</summary>
    public virtual void CreateLayout(CachedAd cachedAd) { }
    /// <summary>Seconds until the close button appears.</summary>
    public virtual int CloseButtonTimer() => 0;
    public virtual bool ShouldTurnOffInGameCameras() => false;
    public virtual bool ShouldTurnOffKestryBranding() => false;
    /// <summary>Whether the section has to fit the aspect ratio of the screen. Not used by this app.</summary>
    public virtual bool ShouldCheckForAspect() => true;

    /// <summary>Shows the download button only if the app has a store page.</summary>
    public virtual void SetDownloadButtonStatus(KUIButton? downloadButton)
    {
        if (downloadButton != null)
            downloadButton.Object.SetActive(!string.IsNullOrEmpty(CachedAdvertisement?.App?.StoreKey));
    }

    public virtual void OnButtonClicked(IconMetadata tappedApp) => Guard.Raise(ButtonTapped, tappedApp);

    protected void CacheSuccess() => Guard.Raise(OnCachedAdSuccess);
    protected void CacheFailed() => Guard.Raise(OnCachedAdFailed);

    protected static string Pick(ConfigURIs? creatives) =>
        creatives is null ? "" : AppMetadata.SetWeightSelectedURI(creatives) ?? "";
    protected static Texture? TextureOf(string creative) =>
        creative.Length == 0 ? null : Media?.GetTextureForUri(UriExtensions.BuildAssetUri(creative));
}

/// <summary>The icons of all apps of a campaign.</summary>
public sealed class MoreKestryHubIcons : MoreKestryView
{
    [Authored] private SceneObject? _iconTemplate = null;
    [Authored] private Transform? _iconsContainer = null;

    /// <summary>Always succeeds: the icons were downloaded at launch, and apps without an icon are left out.</summary>
    public override void CachedAd(CachedAd cachedAd)
    {
        base.CachedAd(cachedAd);
        CacheSuccess();
    }

    public override void CreateLayout(CachedAd cachedAd)
    {
        if (_iconTemplate == null) return;
        int position = 0;
        var codes = cachedAd.CurrentServingRequest.Apps;
        foreach (var app in codes.Select(KestryNetworkHubCampaignConfiguration.GetAppMetadata).OfType<AppMetadata>())
        {
            position++;
            var creative = Pick(app.IconURIInfo);
            if (TextureOf(creative) is not { } texture) continue;
            var icon = Objects.Copy(_iconTemplate, _iconsContainer).Get<UIIcon>()!;
            icon.Name = app.Name;
            icon.Object.SetActive(true);
            icon.ButtonTapped += OnButtonClicked;
            icon.SetupIcon(texture, app.StoreKey, app.AppNameLine1, app.AppNameLine2, app.Name, creative, position);
            UserActivity.CreativesDisplayed(app.Name, creative, clearCreativesList: false);
        }
    }
}

/// <summary>A popup that advertises a single app with an image or a video, which has to be downloaded first.</summary>
/// <remarks>
/// If the download fails, the popup is not shown, and the advertising campaign continues with the next app.
/// </remarks>
public abstract class MoreKestryPopupView : MoreKestryView
{
    [Authored] private UIIcon? _appIcon = null;
    [Authored] private KUIButton? _downloadButton = null;
    /// <summary>The button on the image or video.</summary>
    [Authored] private KUIButton? _tappableButton = null;

    private string _creative = "", _pendingUri = "";

    protected abstract TappableHubAsset.eType Kind { get; }
    protected abstract ConfigURIs? CreativesOf(AppMetadata app);

    public override bool ShouldTurnOffKestryBranding() => CachedAdvertisement?.App?.HideKestryBranding == true;

    // ---- Loading ----

    public override void CachedAd(CachedAd cachedAd)
    {
        base.CachedAd(cachedAd);
        _creative = cachedAd.App is { } app ? Pick(CreativesOf(app)) : "";
        _pendingUri = _creative.Length > 0 ? UriExtensions.BuildAssetUri(_creative) : "";
        if (_pendingUri.Length == 0 || Media is not { } media)
        {
            Fail();
            return;
        }
        media.DownloadCompleted += OnDownloaded;
        media.DownloadFailed += OnDownloadFailed;
        media.Download(_pendingUri);
    }

    // ContentProvider raises its events for all downloads, not only for the one of this popup.
    private bool IsOwn(CachedDownloadRequest request) => request.RemoteUri.OriginalString == _pendingUri;

    private void OnDownloaded(CachedDownloadRequest request)
    {
        if (!IsOwn(request)) return;
        StopListening();
        if (!request.LoadedFromCache) LastDownloadRequest = request;
        if (TryLoad(request.LocalUri.LocalPath)) CacheSuccess();
        else Fail();
    }

    private void OnDownloadFailed(CachedDownloadRequest request)
    {
        if (!IsOwn(request)) return;
        StopListening();
        Fail();
    }

    private void StopListening()
    {
        if (Media is not { } media) return;
        media.DownloadCompleted -= OnDownloaded;
        media.DownloadFailed -= OnDownloadFailed;
    }

    private void Fail()
    {
        CachedAdvertisement?.CurrentServingRequest.SaveAppCyclePosition();
        CacheFailed();
    }

    /// <summary>Returns false if the file cannot be used as an image or video.</summary>
    protected abstract bool TryLoad(string file);

    // ---- Layout ----

    public override void CreateLayout(CachedAd cachedAd)
    {
        if (cachedAd.App is not { } app) return;
        var icon = Pick(app.IconURIInfo);
        bool hasLink = app.Url.Length > 0;
        if (_appIcon != null)
        {
            _appIcon.ButtonTapped += OnButtonClicked;
            _appIcon.SetupIcon(TextureOf(icon), app.StoreKey, app.AppNameLine1, app.AppNameLine2, app.Name, icon, 1);
            // Without a link, the icon ignores taps: the image behind it and the download button receive them.
            _appIcon.ToggleTouch(hasLink);
            if (hasLink) _appIcon.DisableUI();
        }
        SetDownloadButtonStatus(_downloadButton);
        if (_tappableButton != null) _tappableButton.Interactable = hasLink || !string.IsNullOrEmpty(app.StoreKey);
        cachedAd.CurrentServingRequest.SaveAppCyclePosition();
        UserActivity.CreativesDisplayed(app.Name, _creative, clearCreativesList: true);
    }

    public override void OnButtonClicked(IconMetadata tappedApp)
    {
        if (CachedAdvertisement?.App is { } app)
        {
            UserActivity.CreativesTapped(app.Name, _creative);
            UserActivity.AddToHubTelemery("cross_promo_type", Kind.ToString());
            UserActivity.AddToHubTelemery("app_name", app.Name);
            AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.CreativeName, _creative);
        }
        base.OnButtonClicked(tappedApp);
    }

    protected override void OnDestroyed()
    {
        StopListening();
        base.OnDestroyed();
    }
}

public class MoreKestryImagePopupView : MoreKestryPopupView
{
    [Authored] private KUIImage? _staticImage = null;

    protected override TappableHubAsset.eType Kind => TappableHubAsset.eType.Img;
    protected override ConfigURIs? CreativesOf(AppMetadata app) => app.ImageURIInfo;

    protected override bool TryLoad(string file) =>
        (CachedAdvertisement!.Image = ContentProvider.LoadTexture(file)) is not null;

    public override void CreateLayout(CachedAd cachedAd)
    {
        base.CreateLayout(cachedAd);
        if (_staticImage != null && cachedAd.Image is { } texture) _staticImage.Sprite = texture.SpriteFromTexture();
    }
}

/// <summary>The image popup for portrait screens.</summary>
/// <remarks>The panel is shorter, because the image leaves less space below it.</remarks>
public sealed class MoreKestryPortraitImagePopupView : MoreKestryImagePopupView
{
    private const float HeightChange = -308;

    public override void CreateLayout(CachedAd cachedAd)
    {
        if (Transform.Parent?.Get<UIContentContainer>() is { } container)
        {
            container.AdjustPanelHeight(HeightChange);
            container.AdjustBlurbPosition(HeightChange);
        }
        base.CreateLayout(cachedAd);
    }
}

public class MoreKestryVideoPopupView : MoreKestryPopupView
{
    [Authored] private KestryNetworkVideoPlayer? _player = null;

    private IAppDistributor? _store;
    private View? _observedView;

    protected override TappableHubAsset.eType Kind => TappableHubAsset.eType.Vid;
    protected override ConfigURIs? CreativesOf(AppMetadata app) => app.VideoURIInfo;

    public override bool ShouldTurnOffInGameCameras() => true;
    public override bool ShouldCheckForAspect() => false;

    protected override bool TryLoad(string file)
    {
        var video = Resources.Create<VideoResource>();
        (video.Source, video.Url, video.IsLooping) = (VideoSource.Url, file, true);
        CachedAdvertisement!.Video = video;
        return true;
    }

    public override void CreateLayout(CachedAd cachedAd)
    {
        base.CreateLayout(cachedAd);
        KestryNetworkHubAdService.OnAgeGateSuccess += Pause;
        KestryNetworkHubAdService.OnAgeGateClosed += Resume;
        if ((_store = KestryNetworkService.Distributer) is not null) _store.StoreViewOpened += OnStoreView;
        if (!FlowManager.IsInstanceNull) _observedView = FlowManager.Instance.CurrentView;
        if (_observedView != null) _observedView.RegisterObserver(this);
        if (_player != null) _player.ShowVideoAd(cachedAd);
    }

    public override void OnNotify(ISubject subject, object? args)
    {
        base.OnNotify(subject, args);
        if (subject is View { State: ViewStateId.FocusLost }) Pause();
    }

    private void OnStoreView(bool isOpen)
    {
        if (isOpen) Pause();
        else Resume();
    }

    private void Pause() => _player?.Player?.Pause();
    private void Resume() => _player?.Player?.Resume();

    protected override void OnDestroyed()
    {
        KestryNetworkHubAdService.OnAgeGateSuccess -= Pause;
        KestryNetworkHubAdService.OnAgeGateClosed -= Resume;
        if (_store is not null) _store.StoreViewOpened -= OnStoreView;
        // Registered when the video started; another view may be open by now.
        if (_observedView != null) _observedView.UnregisterObserver(this);
        base.OnDestroyed();
    }
}

/// <summary>A video popup that appears by itself. Remote configuration defines when its close button appears.</summary>
public class MoreKestryVideoTriggerView : MoreKestryVideoPopupView
{
    public override int CloseButtonTimer() => CachedAdvertisement?.AdEntry.CloseButtonTimer ?? 0;
}

public sealed class MoreKestryPortraitVideoView : MoreKestryVideoTriggerView
{
    private const float HeightChange = -268;

    public override void CreateLayout(CachedAd cachedAd)
    {
        if (Transform.Parent?.Get<UIContentContainer>() is { } container)
        {
            container.AdjustBlurbPosition(HeightChange);
            container.AdjustPanelHeight(HeightChange);
        }
        base.CreateLayout(cachedAd);
    }
}

/// <summary>The surface on which a video is shown, and the video player that it uses.</summary>
public sealed class UIScreen : Component
{
    [Authored] private KestryVideoPlayer? _videoPlayer = null;

    public KestryVideoPlayer? VidePlayer => _videoPlayer.OrNull();
}

/// <summary>
/// Holds a reference to the <see cref="UIScreen"/> on which a <see cref="KestryNetworkVideoPlayer"/> shows its videos.
/// </summary>
public sealed class PlayerScreenLoader : Component
{
    [Authored] private UIScreen? _screen = null;

    public UIScreen? PlayableScreen => _screen.OrNull();
}

/// <summary>Plays the video of a popup in a loop.</summary>
public sealed class KestryNetworkVideoPlayer : Component
{
    [Authored] private SceneObject? _content = null;
    [Authored] private PlayerScreenLoader? _loader = null;

    public KestryVideoPlayer? Player => _loader != null ? _loader.PlayableScreen?.VidePlayer : null;

    public void ShowVideoAd(CachedAd? cachedAd)
    {
        if (Player is not { } player) throw new InvalidOperationException($"\"{Name}\" has no video player.");
        if (cachedAd?.Video is not { } video)
        {
            Debugging.Tracewell.LogError("KestryNetwork", "No video or ad available");
            return;
        }
        _content?.SetActive(true);
        // While the ad is open, the game's sounds are paused by group. The video's sound must not be in a group: it
        // would be paused, too, and stop the video.
        player.AudioSource?.Group = null;
        player.Play(video);
    }

    public void StopVideoPlayback() => Player?.Stop();

    public void ClosePlayer()
    {
        StopVideoPlayback();
        _content?.SetActive(false);
    }
}

/// <summary>
/// Downloads the title of the hub, which lists the publisher's other apps. The title is an image in the player's
/// language, and is downloaded again when the language changes.
/// </summary>
public sealed class LocalizedHeaderRequest
{
    private const string File = "Localization/MoreKestryBanner/MoreKestryMagic_{0}.png";

    static LocalizedHeaderRequest() => Statics.Resetting += static () => HeaderRemoteURL = "";

    public static string HeaderRemoteURL { get; private set; } = "";

    public void Init()
    {
        if (CoreServices.Get<ILocalizationService>() is { } localization)
            localization.LocaleUpdated += _ => CacheHeader();
        CacheHeader();
    }

    public void CacheHeader()
    {
        if (KestryNetworkCreativesConfiguration.HubUIAssetPath is not { Length: > 0 } folder) return;
        var language = KestryNetworkHubButtonManager.GetActiveLanguageTag()?.ToUpperInvariant() ?? "EN";
        HeaderRemoteURL = folder + string.Format(System.Globalization.CultureInfo.InvariantCulture, File, language);
        KestryNetworkHubAdService.Media?.Download(HeaderRemoteURL);
    }
}

/// <summary>
/// Shows the localized title of the hub, and owns its texture. The template's own image stays visible until the title
/// has been downloaded.
/// </summary>
public sealed class UIMoreKestryHeader : Component
{
    [Authored] private KUIImage? _header = null;
    private Texture? _texture;

    public void SetLocalizedHeader()
    {
        if (_header == null || _texture is not null || LocalizedHeaderRequest.HeaderRemoteURL.Length == 0) return;
        _texture = KestryNetworkHubAdService.Media?.GetTextureForUri(LocalizedHeaderRequest.HeaderRemoteURL);
        if (_texture is not null) _header.Sprite = _texture.SpriteFromTexture();
    }

    public void ToggleUI(bool show)
    {
        if (_header != null) _header.Enabled = show;
    }

    protected override void OnDestroyed() => Objects.Destroy(_texture);
}
