using System.Globalization;
using Kestry.Analytics;
using Kestry.Debugging;
using Kestry.Flow;
using Kestry.KestryNetwork;
using Kestry.Networking;
using Kestry.Saving;
using Kestry.UI.Scrollers;

namespace Kestry.CrossPromo;

/// <summary>
/// Opens, closes and hides the tray that promotes the publisher's other apps, and fills it with the icons of these
/// apps.
/// </summary>
public sealed class CrossPromoController : Component
{
    public enum eState
    {
        HIDE_WITH_TRAY_BUTTON = 0,
        HIDE_IMMEDIATE_WITH_TRAY_BUTTON = 1,
        HIDE_WITHOUT_TRAY_BUTTON = 2,
        HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON = 3,
        SHOW = 4
    }
    // The names of these values are sent as telemetry.
    public enum eTelemetryOpenReason { automatic = 0, player = 1, startOpen = 2 }
    public enum eTelemetryCloseReason { automatic = 0, player = 1 }

    private const string LogTag = "CrossPromoDrawer";
    private const string ItemPath = "Prefabs/CrossPromoScrollDataItem";
    private const float AutoScrollDelay = 3, AutoScrollDuration = 2;

    [Authored] private CrossPromoTray? _view = null;
    [Authored] private SceneObject? _itemTemplate = null;
    [Authored] private Transform? _itemsContainer = null;
    [Authored] private ScrollRect? _scroller = null;
    /// <summary>
    /// Only for a tray in world space: the list of its icons, and the object that receives touches for the list.
    /// </summary>
    [Authored] private ScrollItemController? _list = null;
    [Authored] private SceneObject? _listTouch = null;

    // The keys are the codes of the apps. _createdItems includes hidden icons, _items has those in the tray, in order.
    private readonly Dictionary<string, (SceneObject Root, CrossPromoItem Item)> _createdItems = [];
    private readonly Dictionary<string, CrossPromoItem> _items = [];
    private readonly PromotionTextures _textures = new();
    private readonly List<string> _tappedApps = [];
    private CrossPromoConfiguration? _configuration;
    private eTelemetryOpenReason _openReason;
    private DateTime _openedAt;
    private float _idleTime, _scrollIdleTime = AutoScrollDelay, _autoScrollTimeLeft;
    private bool _isAutoOpenPaused = true, _hasContent, _isBackButtonCaptured;

    [Authored] public float ScrollSpeed { get; set; } = 50;

    /// <summary>Raised when the tray closes, with the codes of the apps that were tapped while it was open.</summary>
    public event Action<IReadOnlyList<string>>? OnCrossPromoControllerCloseAction;

    public eState CurrentState { get; private set; } = eState.HIDE_WITHOUT_TRAY_BUTTON;
    public bool IsActive { get; private set; }
    /// <summary>Settings of the tray at the current location.</summary>
    /// <remarks>
    /// Each time the configuration is read, a new object replaces this one. The new object takes over the counts of the
    /// current session.
    /// </remarks>
    public CrossPromoLocation? CurrentLocation =>
        IsActive ? _configuration?.Locations.GetValueOrDefault(CurrentLocationName) : null;
    public string CurrentLocationName { get; private set; } = "";
    public bool TrayHasContent => _hasContent || _configuration?.HideTrayIfNoContent != true;
    /// <summary>The visible part of the tray. It is not a <see cref="Flow.View"/>.</summary>
    internal CrossPromoTray? View => _view.OrNull();

    private int FrequencyCount
    {
        get
        {
            bool countsGameLoops = CurrentLocation?.FrequencyCountType == eFrequencyCountType.GAME_LOOPS;
            string key = countsGameLoops ? CrossPromoDrawer.GameLoopsCountKey : CrossPromoDrawer.LaunchCountKey;
            return SaveManager.Instance.Load(key, 0);
        }
    }

    // ---- Initialization ----

    public void Init(CrossPromoConfiguration configuration)
    {
        _configuration = configuration;
        KestryNetworkHubAdService.Media?.RequiresCachedAssetCleanup();
        KestryInternetReachability.ReachabilityChanged += OnReachabilityChanged;
        if (View is { } view)
        {
            if (_list != null) view.TrayScaleChange += CreateListScaler(_list);
            view.Init(this, configuration);
            view.TrayButtonFired += OnTrayButton;
            view.HideButtonFired += OnCloseButton;
            view.Visible += _ => _listTouch?.SetActive(true);
            view.Invisible += _ =>
            {
                StopScrolling();
                _listTouch?.SetActive(false);
            };
        }
        DownloadTextures(configuration);
    }

    protected override void OnDisabled() => SetBackButtonCaptured(false);

    protected override void OnDestroyed()
    {
        KestryInternetReachability.ReachabilityChanged -= OnReachabilityChanged;
        _textures.Destroy();
    }

    // ---- Locations ----

    public void Enable(string location, CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        if (string.IsNullOrEmpty(location) || configuration.Locations.GetValueOrDefault(location) is not { } settings)
        {
            Tracewell.LogErrorFormat(LogTag,
                "Location '{0}' was triggered to be Enabled but that location was not found in the CrossPromo.json",
                location);
            return;
        }
        if (IsActive && CurrentLocationName == location)
        {
            Tracewell.LogErrorFormat(LogTag,
                "Location '{0}' has already been Enabled and another Enable on this location was attempted. "
                + "Make sure to call Disable() before trying to Enable another location.",
                location);
            return;
        }
        if (IsActive)
        {
            Tracewell.LogWarningFormat(LogTag,
                "Location '{0}' has already been Enabled and an Enable on location {1} was attempted. "
                + "Calling Disable() on Location '{0}'. Make sure to Disable a location before Enabling another.",
                CurrentLocationName, location);
            Disable();
        }
        else if (!settings.Enabled)
        {
            Disable();
            return;
        }
        IsActive = true;
        CurrentLocationName = location;
        View?.SetToAnchor(settings.TrayOrientation);
        if (!settings.TrayIsAvailable) return;
        settings.CurrentCountTrayWasAvailable++;
        if (!KestryInternetReachability.IsInternetReachable) return;
        _isAutoOpenPaused = false;
        EvaluateStart();
    }

    /// <summary>Decides whether the tray is open, closed or hidden when it appears at a location.</summary>
    private void EvaluateStart()
    {
        if (CurrentLocation is not { } location) return;
        int count = FrequencyCount;
        if (count < location.TrayHiddenUntilCount)
        {
            ChangeState(eState.HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON, false);
            return;
        }
        int countSinceClosed = count - location.TrayClosedUntilCount;
        if (countSinceClosed < 0)
        {
            ChangeState(eState.HIDE_WITH_TRAY_BUTTON, false);
            return;
        }
        if (!location.TrayCanStartOpen || location.TrayOpenFrequency == 0) return;
        if (countSinceClosed % location.TrayOpenFrequency != 0) return;
        location.CurrentCountTrayStartedOpen++;
        Open(eTelemetryOpenReason.startOpen);
    }

    public void Disable()
    {
        IsActive = false;
        _isAutoOpenPaused = true;
        if (View is { IsVisible: false } view) view.SetVisible(true, true);
        if (CurrentState == eState.SHOW) ReportClosed(eTelemetryCloseReason.automatic);
        ChangeState(eState.HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON, false);
    }

    // ---- Opening and closing ----

    public void ChangeState(eState newState, bool forceChange)
    {
        if (newState == CurrentState && !forceChange) return;
        CurrentState = newState;
        switch (newState)
        {
            case eState.SHOW: Show(); break;
            case eState.HIDE_WITH_TRAY_BUTTON: Hide(hideImmediately: false, hideTrayButton: false); break;
            case eState.HIDE_IMMEDIATE_WITH_TRAY_BUTTON: Hide(hideImmediately: true, hideTrayButton: false); break;
            case eState.HIDE_WITHOUT_TRAY_BUTTON: Hide(hideImmediately: false, hideTrayButton: true); break;
            case eState.HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON: Hide(hideImmediately: true, hideTrayButton: true); break;
        }
    }

    public void Show()
    {
        if (!TrayHasContent) return;
        PauseScrolling = _configuration?.AutoScrollingEnabled != true;
        View?.Show();
    }

    public void Hide(bool hideImmediately, bool hideTrayButton)
    {
        _idleTime = 0;
        PauseScrolling = true;
        View?.Hide(hideImmediately, hideTrayButton, TrayHasContent);
        Guard.Raise(OnCrossPromoControllerCloseAction, [.. _tappedApps]);
        _tappedApps.Clear();
    }

    public void SetVisible(bool visible, bool instant)
    {
        View?.SetVisible(visible, instant);
        if (visible && !instant) ChangeState(CurrentState, true);
    }

    private void Open(eTelemetryOpenReason reason)
    {
        _openReason = reason;
        _openedAt = Clock.UtcNow;
        KestryTelemetry.LogEvent("DisplayCrossPromoDrawer", new()
        {
            ["location"] = CurrentLocationName,
            ["open_reason"] = reason.ToString(),
            ["nb_icon_displayed"] = Format(_items.Count)
        });
        ChangeState(eState.SHOW, false);
    }

    private void ReportClosed(eTelemetryCloseReason reason)
    {
        double seconds = (Clock.UtcNow - _openedAt).TotalSeconds;
        KestryTelemetry.LogEvent("CloseCrossPromoDrawer", new()
        {
            ["location"] = CurrentLocationName,
            ["duration"] = Format((int)Math.Round(seconds)),
            ["open_reason"] = _openReason.ToString(),
            ["close_reason"] = reason.ToString(),
            ["nb_icon_displayed"] = Format(_items.Count),
            ["nb_icon_tapped"] = Format(_tappedApps.Count)
        });
    }

    private static string Format(int number) => number.ToString(CultureInfo.InvariantCulture);

    private void OnTrayButton()
    {
        if (CurrentState != eState.SHOW) Open(eTelemetryOpenReason.player);
        else if (CurrentLocation?.AllowTrayToClose == true) OnCloseButton();
    }

    private void OnCloseButton()
    {
        ReportClosed(eTelemetryCloseReason.player);
        ChangeState(eState.HIDE_WITH_TRAY_BUTTON, false);
    }

    private static bool IsCovered => CrossPromoDrawer.Instance.HostView is { IsCovered: true };

    /// <summary>
    /// While the tray is open, the back button closes it, instead of asking whether to leave the view.
    /// </summary>
    private void SetBackButtonCaptured(bool isCaptured)
    {
        if (isCaptured == _isBackButtonCaptured || FlowManager.IsInstanceNull) return;
        _isBackButtonCaptured = isCaptured;
        if (isCaptured) FlowManager.Instance.CaptureBackButton(this, OnCloseButton);
        else FlowManager.Instance.ReleaseBackButton(this);
    }

    protected override void Update()
    {
        SetBackButtonCaptured(View is { IsTrayOpen: true, IsVisible: true, CanBeClosed: true } && !IsCovered);
        if (!PauseScrolling && View is { IsVisible: true } && CanScroll) AutoScroll();
        if (_configuration is not { AutoOpenTime: > 0 } || _isAutoOpenPaused) return;
        if (CurrentState == eState.SHOW || IsCovered) return;
        _idleTime += Clock.Delta;
        if (_idleTime <= _configuration.AutoOpenTime) return;
        _idleTime = 0;
        Open(eTelemetryOpenReason.automatic);
    }

    private void OnReachabilityChanged(bool isReachable)
    {
        _isAutoOpenPaused = !isReachable || !IsActive;
        if (isReachable)
        {
            if (IsActive) ChangeState(eState.HIDE_WITH_TRAY_BUTTON, false);
            DownloadTextures(_configuration!);
            return;
        }
        if (CurrentState == eState.SHOW) ReportClosed(eTelemetryCloseReason.automatic);
        ChangeState(eState.HIDE_WITHOUT_TRAY_BUTTON, false);
        KestryNetworkNativeUtilities.CloseStore();
    }

    // ---- Automatic scrolling ----

    public bool PauseScrolling
    {
        get;
        set
        {
            field = value;
            if (value) StopScrolling();
        }
    } = true;

    public void StopScrolling()
    {
        (_scrollIdleTime, _autoScrollTimeLeft) = (0, 0);
        if (_scroller != null) _scroller.Velocity = Vector2.Zero;
        if (_list is { IsScrolling: true }) _list.StopScroll();
    }

    private bool CanScroll
    {
        get
        {
            if (_list != null) return _list.IsScrollable;
            if (_scroller is not { Content: { } content }) return false;
            return content.Rect.Width > ((LayoutRect)_scroller.Transform).Rect.Width;
        }
    }

    private bool IsScrolling => _list != null ? _list.IsScrolling : _scroller!.Velocity != Vector2.Zero;

    /// <summary>
    /// When the list has not moved for some time, scrolls it a little, to show that there are more apps.
    /// </summary>
    private void AutoScroll()
    {
        if (_autoScrollTimeLeft > 0)
        {
            _autoScrollTimeLeft -= Clock.Delta;
            float speed = ScrollSpeed * (1 - Math.Max(0, _autoScrollTimeLeft) / AutoScrollDuration);
            if (_list != null) _list.ScrollLoop(speed, ScrollSpeed >= 0);
            else _scroller!.Velocity = new(-speed, 0);
            return;
        }
        _scrollIdleTime = IsScrolling ? 0 : _scrollIdleTime + Clock.Delta;
        if (_scrollIdleTime <= AutoScrollDelay) return;
        _scrollIdleTime = 0;
        _autoScrollTimeLeft = AutoScrollDuration;
    }

    // ---- Promoted apps ----

    private static Action<float> CreateListScaler(ScrollItemController list)
    {
        float designedPadding = list.FixedPadding;
        return scale =>
        {
            list.FixedPadding = designedPadding * scale;
            list.ResetScrollController();
        };
    }

    /// <summary>Downloads the icons, and fills the tray with those that are already available.</summary>
    /// <remarks>The others appear when the tray is filled again.</remarks>
    public void DownloadTextures(CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        foreach (var uri in configuration.GetRemoteTextureUris())
            KestryNetworkHubAdService.Media?.Download(uri, null, new(UriExtensions.BuildAssetUri("")));
        configuration.Load();
        configuration.SaveAppCycleSettings();
        bool hadContent = TrayHasContent;
        FillTray(configuration);
        View?.UpdateTrayButton();
        if (!IsActive || hadContent && TrayHasContent) return;
        if (!TrayHasContent)
        {
            if (CurrentState == eState.SHOW) ReportClosed(eTelemetryCloseReason.automatic);
            ChangeState(eState.HIDE_WITHOUT_TRAY_BUTTON, false);
        }
        else if (CurrentState == eState.SHOW) Show();
        else EvaluateStart();
    }

    /// <summary>Shows the icons of the configured apps and hides all others.</summary>
    private void FillTray(CrossPromoConfiguration configuration)
    {
        if (_list != null) _list.ClearScrollController();    // releases the old icons
        _items.Clear();
        foreach (var code in configuration.AppDetails)
        {
            var app = configuration[code]!;
            app.CalculateWeightedCreative();
            var icon = _textures.Get(app.TrayIconImagePath);
            if (!_createdItems.ContainsKey(code) && (icon is null || !CreateItem(code))) continue;
            var (root, item) = _createdItems[code];
            root.Transform.SiblingIndex = int.MaxValue;
            item.SetStore(code, app.StoreKey);
            var mask = _textures.Get(configuration.MaskImagePath);
            item.SetTextures(icon, mask, _textures.Get(configuration.HighlightImagePath));
            _items[code] = item;
        }
        // Hide the other icons instead of destroying them: their apps may be listed again later, and an open age gate
        // may still refer to one of them.
        foreach (var (code, (root, _)) in _createdItems) root.SetActive(_items.ContainsKey(code));
        _hasContent = _items.Count > 0;
        if (_list != null) _list.ScrollData = _itemsContainer?.Get<ScrollData>();
        DrawerUserActivity.AddTelemetry("nb_icons_displayed", Format(_items.Count));
        DrawerUserActivity.AddTelemetry("list_icons_displayed", string.Join(',', _items.Keys));
    }

    private bool CreateItem(string code)
    {
        var template = _itemTemplate;
        if (template == null && Resources.Exists(ItemPath)) template = Resources.Load<SceneObject>(ItemPath);
        if (template == null) return false;
        var root = Objects.Copy(template, _itemsContainer);
        root.SetActive(true);
        root.Name = code;
        var item = root.InChildren<CrossPromoItem>(inactive: true)!;
        item.ParentScrollDataItem = root.Get<ScrollDataItem>();
        if (item.ParentScrollDataItem is { } scrollDataItem) scrollDataItem.ItemID = code;
        item.ButtonFired += OnTapped;
        _createdItems[code] = (root, item);
        return true;
    }

    private void OnTapped(string code)
    {
        _tappedApps.Add(code);
        var position = Format(_items.Keys.ToList().IndexOf(code) + 1);
        DrawerUserActivity.AddTelemetry("app_position", position);
        DrawerUserActivity.AddDrawerAppTappedPosition(position);
        AgeGates.AgeGateTelemetry.AddProperty(AgeGates.AgeGateTelemetry.Keys.ParentPositionNumber, position);
    }
}
