using System.Globalization;
using Kestry.Analytics;
using Kestry.Debugging;
using Kestry.Flow;
using Kestry.KestryNetwork;
using Kestry.Networking;
using Kestry.Saving;
using Kestry.UI.Scrollers;

namespace Kestry.CrossPromo;

/// <summary>Decides when the tray is open, closed or away, and puts the toys into it.</summary>
public sealed class CrossPromoController : Component
{
    public enum eState { HIDE_WITH_TRAY_BUTTON = 0, HIDE_IMMEDIATE_WITH_TRAY_BUTTON = 1, HIDE_WITHOUT_TRAY_BUTTON = 2, HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON = 3, SHOW = 4 }
    // Sent by name.
    public enum eTelemetryOpenReason { automatic = 0, player = 1, startOpen = 2 }
    public enum eTelemetryCloseReason { automatic = 0, player = 1 }

    private const string LogTag = "CrossPromoDrawer";
    private const string ItemPath = "Prefabs/CrossPromoScrollDataItem";
    private const float IdleBeforePush = 3, PushSeconds = 2;

    [Authored] private CrossPromoTray? _view = null;
    [Authored] private SceneObject? _itemTemplate = null;
    [Authored] private Transform? _itemsContainer = null;
    [Authored] private ScrollRect? _scroller = null;
    /// <summary>For a tray in the world, and what feels the finger there.</summary>
    [Authored] private ScrollItemController? _list = null;
    [Authored] private SceneObject? _listTouch = null;
    [Authored] public float ScrollSpeed { get; set; } = 50;

    private readonly Dictionary<string, (SceneObject Whole, CrossPromoItem Item)> _made = [];       // all there ever were
    private readonly Dictionary<string, CrossPromoItem> _items = [];               // those that lie in the tray, in its order
    private readonly SharedTextures _pictures = new();
    private readonly List<string> _tapped = [];
    private CrossPromoConfiguration? _configuration;
    private eTelemetryOpenReason _openReason;
    private DateTime _openedAt;
    private float _idle, _scrollIdle = IdleBeforePush, _pushed;
    private bool _isAutoOpenPaused = true, _hasContent, _hasBackButton;

    /// <summary>With the codes of the toys that were tapped since the last time.</summary>
    public event Action<IReadOnlyList<string>>? OnCrossPromoControllerCloseAction;

    public eState CurrentState { get; private set; } = eState.HIDE_WITHOUT_TRAY_BUTTON;
    public bool IsActive { get; private set; }
    /// <summary>Each reading of the document brings another one, which goes on counting.</summary>
    public CrossPromoLocation? CurrentLocation => IsActive ? _configuration?.Locations.GetValueOrDefault(CurrentLocationName) : null;
    public string CurrentLocationName { get; private set; } = "";
    public bool TrayHasContent => _hasContent || _configuration?.HideTrayIfNoContent != true;
    internal CrossPromoTray? View => _view != null ? _view : null;

    private int Count => SaveManager.Instance.Load(CurrentLocation?.FrequencyCountType == eFrequencyCountType.GAME_LOOPS ? CrossPromoDrawer.GameLoopsCountKey : CrossPromoDrawer.LaunchCountKey, 0);

    // ---- Start ----

    public void Init(CrossPromoConfiguration configuration)
    {
        _configuration = configuration;
        KestryNetworkHubAdService.Media?.RequiresCachedAssetCleanup();
        KestryInternetReachability.ReachabilityChanged += OnReachabilityChanged;
        if (View is { } view)
        {
            if (_list != null) view.TrayScaleChange += FitList(_list);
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

    protected override void OnDisabled() => HoldBackButton(false);

    protected override void OnDestroyed()
    {
        KestryInternetReachability.ReachabilityChanged -= OnReachabilityChanged;
        _pictures.Destroy();
    }

    // ---- Where it is wanted ----

    public void Enable(string location, CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        if (string.IsNullOrEmpty(location) || configuration.Locations.GetValueOrDefault(location) is not { } wanted)
        {
            Tracewell.LogErrorFormat(LogTag, "Location '{0}' was triggered to be Enabled but that location was not found in the CrossPromo.json", location);
            return;
        }
        if (IsActive && CurrentLocationName == location)
        {
            Tracewell.LogErrorFormat(LogTag, "Location '{0}' has already been Enabled and another Enable on this location was attempted. Make sure to call Disable() before trying to Enable another location.", location);
            return;
        }
        if (IsActive)
        {
            Tracewell.LogWarningFormat(LogTag, "Location '{0}' has already been Enabled and an Enable on location {1} was attempted. Calling Disable() on Location '{0}'. Make sure to Disable a location before Enabling another.",
                CurrentLocationName, location);
            Disable();
        }
        else if (!wanted.Enabled)
        {
            Disable();
            return;
        }
        (IsActive, CurrentLocationName) = (true, location);
        View?.SetToAnchor(wanted.TrayOrientation);
        if (!wanted.TrayIsAvailable) return;
        wanted.CurrentCountTrayWasAvailable++;
        if (!KestryInternetReachability.IsInternetReachable) return;
        _isAutoOpenPaused = false;
        EvaluateStart();
    }

    private void EvaluateStart()
    {
        if (CurrentLocation is not { } location) return;
        int count = Count, since = count - location.TrayClosedUntilCount;
        if (count < location.TrayHiddenUntilCount) ChangeState(eState.HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON, false);
        else if (since < 0) ChangeState(eState.HIDE_WITH_TRAY_BUTTON, false);
        else if (location.TrayCanStartOpen && location.TrayOpenFrequency != 0 && since % location.TrayOpenFrequency == 0)
        {
            location.CurrentCountTrayStartedOpen++;
            Open(eTelemetryOpenReason.startOpen);
        }
    }

    public void Disable()
    {
        (IsActive, _isAutoOpenPaused) = (false, true);
        if (View is { IsVisible: false } view) view.SetVisible(true, true);
        if (CurrentState == eState.SHOW) TellClosed(eTelemetryCloseReason.automatic);
        ChangeState(eState.HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON, false);
    }

    // ---- Open and closed ----

    public void ChangeState(eState newState, bool forceChange)
    {
        if (newState == CurrentState && !forceChange) return;
        CurrentState = newState;
        if (newState == eState.SHOW) Show();
        else
            Hide(newState is eState.HIDE_IMMEDIATE_WITH_TRAY_BUTTON or eState.HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON,
                newState is eState.HIDE_WITHOUT_TRAY_BUTTON or eState.HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON);
    }

    public void Show()
    {
        if (!TrayHasContent) return;
        PauseScrolling = _configuration?.AutoScrollingEnabled != true;
        View?.Show();
    }

    public void Hide(bool hideImmediately, bool hideTrayButton)
    {
        _idle = 0;
        PauseScrolling = true;
        View?.Hide(hideImmediately, hideTrayButton, TrayHasContent);
        Guard.Raise(OnCrossPromoControllerCloseAction, [.. _tapped]);
        _tapped.Clear();
    }

    public void SetVisible(bool visible, bool instant)
    {
        View?.SetVisible(visible, instant);
        if (visible && !instant) ChangeState(CurrentState, true);
    }

    private void Open(eTelemetryOpenReason reason)
    {
        (_openReason, _openedAt) = (reason, Clock.UtcNow);
        KestryTelemetry.LogEvent("DisplayCrossPromoDrawer", new() { ["location"] = CurrentLocationName, ["open_reason"] = reason.ToString(), ["nb_icon_displayed"] = Text(_items.Count) });
        ChangeState(eState.SHOW, false);
    }

    private void TellClosed(eTelemetryCloseReason reason) => KestryTelemetry.LogEvent("CloseCrossPromoDrawer", new()
    {
        ["location"] = CurrentLocationName, ["duration"] = Text((int)Math.Round((Clock.UtcNow - _openedAt).TotalSeconds)), ["open_reason"] = _openReason.ToString(), ["close_reason"] = reason.ToString(),
        ["nb_icon_displayed"] = Text(_items.Count), ["nb_icon_tapped"] = Text(_tapped.Count)
    });

    private static string Text(int number) => number.ToString(CultureInfo.InvariantCulture);

    private void OnTrayButton()
    {
        if (CurrentState != eState.SHOW) Open(eTelemetryOpenReason.player);
        else if (CurrentLocation?.AllowTrayToClose == true) OnCloseButton();
    }

    private void OnCloseButton()
    {
        TellClosed(eTelemetryCloseReason.player);
        ChangeState(eState.HIDE_WITH_TRAY_BUTTON, false);
    }

    private static bool IsCovered => CrossPromoDrawer.Instance.HostView is { IsCovered: true };

    /// <summary>While it is open the button closes it, and does not ask whether to leave the page.</summary>
    private void HoldBackButton(bool isWanted)
    {
        if (isWanted == _hasBackButton || FlowManager.IsInstanceNull) return;
        _hasBackButton = isWanted;
        if (isWanted) FlowManager.Instance.CaptureBackButton(this, OnCloseButton);
        else FlowManager.Instance.ReleaseBackButton(this);
    }

    protected override void Update()
    {
        HoldBackButton(View is { IsTrayOpen: true, IsVisible: true, CanBeClosed: true } && !IsCovered);
        if (!PauseScrolling && View is { IsVisible: true } && CanScroll) ScrollByItself();
        if (_configuration is not { AutoOpenTime: > 0 } || _isAutoOpenPaused || CurrentState == eState.SHOW || IsCovered) return;
        _idle += Clock.Delta;
        if (_idle <= _configuration.AutoOpenTime) return;
        _idle = 0;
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
        if (CurrentState == eState.SHOW) TellClosed(eTelemetryCloseReason.automatic);
        ChangeState(eState.HIDE_WITHOUT_TRAY_BUTTON, false);
        KestryNetworkNativeUtilities.CloseStore();
    }

    // ---- It scrolls by itself ----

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
        (_scrollIdle, _pushed) = (0, 0);
        if (_scroller != null) _scroller.Velocity = Vector2.Zero;
        if (_list is { IsScrolling: true }) _list.StopScroll();
    }

    private bool CanScroll => _list != null ? _list.IsScrollable : _scroller is { Content: { } content } && content.Rect.Width > ((LayoutRect)_scroller.Transform).Rect.Width;
    private bool IsScrolling => _list != null ? _list.IsScrolling : _scroller!.Velocity != Vector2.Zero;

    /// <summary>After a while a soft push shows that there is more.</summary>
    private void ScrollByItself()
    {
        if (_pushed > 0)
        {
            _pushed -= Clock.Delta;
            float speed = ScrollSpeed * (1 - Math.Max(0, _pushed) / PushSeconds);
            if (_list != null) _list.ScrollLoop(speed, ScrollSpeed >= 0);
            else _scroller!.Velocity = new(-speed, 0);
        }
        else if (IsScrolling) _scrollIdle = 0;
        else if ((_scrollIdle += Clock.Delta) > IdleBeforePush) (_scrollIdle, _pushed) = (0, PushSeconds);
    }

    // ---- Toys ----

    private static Action<float> FitList(ScrollItemController list)
    {
        float designed = list.FixedPadding;
        return scale =>
        {
            list.FixedPadding = designed * scale;
            list.ResetScrollController();
        };
    }

    /// <summary>Shows those whose picture is here. The others come the next time.</summary>
    public void DownloadTextures(CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        foreach (var uri in configuration.GetRemoteTextureUris()) KestryNetworkHubAdService.Media?.Download(uri, null, new(UriExtensions.BuildAssetUri("")));
        configuration.Load();
        configuration.SaveAppCycleSettings();
        bool hadContent = TrayHasContent;
        FillTray(configuration);
        View?.UpdateTrayButton();
        if (!IsActive || hadContent && TrayHasContent) return;
        if (!TrayHasContent)
        {
            if (CurrentState == eState.SHOW) TellClosed(eTelemetryCloseReason.automatic);
            ChangeState(eState.HIDE_WITHOUT_TRAY_BUTTON, false);
        }
        else if (CurrentState == eState.SHOW) Show();
        else EvaluateStart();
    }

    /// <summary>Nobody goes for good: who is listed again comes back, and a question for grown-ups may be about one of them.</summary>
    private void FillTray(CrossPromoConfiguration configuration)
    {
        if (_list != null) _list.ClearScrollController();    // it gives back what it shows of them
        _items.Clear();
        foreach (var code in configuration.AppDetails)
        {
            var toy = configuration[code]!;
            toy.CalculateWeightedCreative();
            var icon = _pictures.Get(toy.TrayIconImagePath);
            if (!_made.ContainsKey(code) && (icon is null || !Make(code))) continue;
            var (whole, item) = _made[code];
            whole.Transform.SiblingIndex = int.MaxValue;
            item.SetStore(code, toy.StoreKey);
            item.SetTextures(icon, _pictures.Get(configuration.MaskImagePath), _pictures.Get(configuration.HighlightImagePath));
            _items[code] = item;
        }
        foreach (var (code, (whole, _)) in _made) whole.SetActive(_items.ContainsKey(code));
        _hasContent = _items.Count > 0;
        if (_list != null) _list.ScrollData = _itemsContainer?.Get<ScrollData>();
        DrawerUserActivity.AddTelemetry("nb_icons_displayed", Text(_items.Count));
        DrawerUserActivity.AddTelemetry("list_icons_displayed", string.Join(',', _items.Keys));
    }

    private bool Make(string code)
    {
        var template = _itemTemplate != null ? _itemTemplate : Resources.Exists(ItemPath) ? Resources.Load<SceneObject>(ItemPath) : null;
        if (template == null) return false;
        var whole = Objects.Copy(template, _itemsContainer);
        whole.SetActive(true);
        whole.Name = code;
        var item = whole.InChildren<CrossPromoItem>(inactive: true)!;
        item.ParentScrollDataItem = whole.Get<ScrollDataItem>();
        if (item.ParentScrollDataItem is { } place) place.ItemID = code;
        item.ButtonFired += OnTapped;
        _made[code] = (whole, item);
        return true;
    }

    private void OnTapped(string code)
    {
        _tapped.Add(code);
        var position = Text(_items.Keys.ToList().IndexOf(code) + 1);
        DrawerUserActivity.AddTelemetry("app_position", position);
        DrawerUserActivity.AddDrawerAppTappedPosition(position);
        AgeGates.AgeGateTelemetry.AddProperty(AgeGates.AgeGateTelemetry.Keys.ParentPositionNumber, position);
    }
}
