using Kestry.UI;

namespace Kestry.Debugging.Dashboard;

/// <summary>
/// The developer dashboard, a panel in front of everything else. It shows one tab at a time, and a button for each tab
/// that has been opened.
/// </summary>
/// <remarks>Closing the dashboard deletes its tabs, but the panel is kept until the app quits.</remarks>
public sealed class Dashboard : Component
{
    private const string TabButtonUri = "com.kestry.debugging.dashboard/TabButton.prefab";
    private const string SimpleContentUri = "com.kestry.debugging.dashboard/ScrollViewContent/SimpleContent.prefab";
    private const string VerticalLayoutContentUri = "com.kestry.debugging.dashboard/ScrollViewContent/VerticalLayoutGroupContent.prefab";
    private const string NoTab = "No Content Selected", FirstTab = "Home";
    private const float LockedAlpha = 0.3f;

    private static readonly List<IContent> s_tabs = [];

    [Authored] private LayoutRect? _displayParent = null, _tabButtonParent = null, _scrollViewDefaultContent = null;
    [Authored] private CanvasGroup? _canvasGroup = null;
    [Authored] private Dropdown? _tabDropdown = null;
    [Authored] private ScrollRect? _tabScrollView = null;
    [Authored] private FPSDisplay? _fpsDisplay = null;
    [Authored] private KUIEventSystemController? _eventSystem = null;
    [Authored] private TouchShield? _mainTouchBlocker = null;

    private readonly List<TabButton> _tabButtons = [];
    private Handle<SceneObject>? _tabButton, _simpleContent, _verticalLayoutContent;
    private IContent? _activeTab, _loadRequestTab;
    private ScrollContentType _currentContentType;
    private Rect _lastSafeArea;

    static Dashboard() => Statics.Resetting += static () =>
    {
        s_tabs.Clear();
        IsLocked = false;
    };

    /// <summary>Functions that create the game's own tabs. These follow the tabs of the framework.</summary>
    public static IReadOnlyList<Func<IContent>> GameTabs { get; set; } = [];

    public static bool IsLocked { get; private set; }

    // ---- Tabs ----

    private static void CreateTabs()
    {
        if (s_tabs.Count > 0) return;
        s_tabs.AddRange(
        [
            new HomeTab(),
            new EngineConsoleTab(),
            new StatisticsTab(),
            new ExampleContentTab(),
            new ExampleElementTab(),
            new SceneObjectTab()
        ]);
        s_tabs.AddRange(GameTabs.Select(static make => make()));
    }

    public static IContent? GetContent(string name) => s_tabs.Find(tab => tab.ContentName == name);

    /// <summary>
    /// Starts the background work of the dashboard's tabs, such as recording log messages. Only for tabs that the
    /// developer has set to run from launch.
    /// </summary>
    public static void Prewarm()
    {
        foreach (var name in PrewarmList.Read())
        {
            CreateTabs();
            if (GetContent(name) is { } tab) Guard.Run(tab.Load);
        }
    }

    /// <summary>Returns the tabs that have a button, in order.</summary>
    /// <remarks>If two have the same index, the second one is skipped.</remarks>
    private static List<IContent> GetOrderedTabs()
    {
        var withButton = s_tabs.Where(static tab => tab.TabIndex >= 0);
        return [.. withButton.DistinctBy(static tab => tab.TabIndex).OrderBy(static tab => tab.TabIndex)];
    }

    // ---- Opening and closing ----

    /// <summary>Opens the dashboard, or returns to its first tab if it is already open.</summary>
    /// <remarks>If it is locked, this only unlocks it.</remarks>
    public void Activate()
    {
        if (IsLocked)
        {
            SetLocked(false);
            return;
        }
        CreateTabs();
        foreach (var tab in s_tabs) Guard.Run(tab.Load);
        FillDropdown();
        _displayParent!.Object.SetActive(true);
        SetLocked(false);
        LoadTemplates();
        LoadContent(FirstTab);
        InputSystemHandler.ActivateSystem(_eventSystem!.Id);
    }

    public void Deactivate()
    {
        // If a scene has activated another event system since the dashboard was opened, do not deactivate that one.
        if (InputSystemHandler.CurrentSystemId == _eventSystem!.Id) InputSystemHandler.DeactivateCurrentSystem();
        _displayParent!.Object.SetActive(false);
        _mainTouchBlocker!.Object.SetActive(false);
        // If the dashboard stayed locked, the next call of Activate would only unlock it, and not open it.
        IsLocked = false;
        SaveTabs();
        CloseActiveTab();
        _loadRequestTab = null;
        foreach (var button in _tabButtons) Objects.Destroy(button.Object);
        _tabButtons.Clear();
        foreach (var tab in s_tabs)
            if (tab is IDisposable disposable) Guard.Run(disposable.Dispose);
        s_tabs.Clear();
        _tabDropdown!.Options.Clear();
        ResetScrollView();
        ReleaseTemplates();
    }

    private static void SaveTabs()
    {
        foreach (var tab in s_tabs) Guard.Run(tab.Save);
    }

    protected override void OnQuit() => SaveTabs();
    protected override void OnDestroyed() => ReleaseTemplates();

    /// <summary>Called by the lock button.</summary>
    /// <remarks>While the dashboard is locked, it is transparent, and the game below receives touches.</remarks>
    public void OnLockedButtonFired() => SetLocked(true);

    private void SetLocked(bool locked)
    {
        IsLocked = locked;
        _canvasGroup!.Alpha = locked ? LockedAlpha : 1;
        _canvasGroup.Interactable = !locked;
        _canvasGroup.BlocksRays = !locked;
        _mainTouchBlocker!.Object.SetActive(!locked);
    }

    protected override void Update()
    {
        if (Display.Main.SafeArea is var safe && safe == _lastSafeArea) return;
        _lastSafeArea = safe;
        var screen = Display.Main.RenderingSize;
        _displayParent!.Set(
            safe.Position / screen,
            (safe.Position + safe.Size) / screen,
            _displayParent.AnchoredPosition,
            _displayParent.SizeDelta);
    }

    // ---- Templates ----

    private void LoadTemplates()
    {
        if (_tabButton is not null) return;
        _tabButton = Engine.Content.Load<SceneObject>(TabButtonUri).WhenLoaded(_ => ShowOpenTabs());
        _simpleContent = Engine.Content.Load<SceneObject>(SimpleContentUri).WhenLoaded(_ => LoadRequested());
        _verticalLayoutContent = Engine.Content.Load<SceneObject>(VerticalLayoutContentUri)
            .WhenLoaded(_ => LoadRequested());
    }

    private void ReleaseTemplates()
    {
        _tabButton?.Release();
        _simpleContent?.Release();
        _verticalLayoutContent?.Release();
        _tabButton = _simpleContent = _verticalLayoutContent = null;
    }

    private bool HasTemplates =>
        _tabButton?.Result is not null
        && _simpleContent?.Result is not null
        && _verticalLayoutContent?.Result is not null;

    private void ShowOpenTabs()
    {
        var open = GetOrderedTabs();
        for (int i = 0; i < open.Count; i++)
            if (FindButton(open[i]) is null && CreateButton(open[i]) is { } button)
                button.Transform.SiblingIndex = open[i].TabIndex = i;
        LoadRequested();
    }

    private void LoadRequested()
    {
        if (HasTemplates) LoadContent(_loadRequestTab);
    }

    // ---- The active tab ----

    /// <summary>Shows a tab, and adds a button for it if there is none.</summary>
    /// <remarks>If the templates are still loading, the tab is shown after that.</remarks>
    public void LoadContent(string name) => LoadContent(GetContent(name));

    public void LoadContent(IContent? tab)
    {
        if (tab is null) return;
        if (tab == _activeTab)
        {
            SelectTabButton(tab.ContentName);
            return;
        }
        CloseActiveTab();
        _loadRequestTab = HasTemplates ? null : tab;
        if (_loadRequestTab is not null) return;
        _activeTab = tab;
        PrepareScrollView((tab as IScrollableContent)?.ScrollContentType ?? ScrollContentType.None);
        if (Guard.Run(() =>
            {
                tab.Load();
                tab.LoadElements(_tabScrollView!.Content!);
            }))
        {
            if (FindButton(tab) is null) AddButton(tab);
            SelectTabButton(tab.ContentName);
        }
        else
        {
            CloseActiveTab();
            SelectTabButton(NoTab);
        }
    }

    private void CloseActiveTab()
    {
        if (_activeTab is not { } tab) return;
        _activeTab = null;
        Guard.Run(tab.Save);
        Guard.Run(tab.UnloadElements);
    }

    // ---- Scroll view ----

    private void PrepareScrollView(ScrollContentType type)
    {
        if (type == _currentContentType) return;
        ResetScrollView();
        if (type == ScrollContentType.None) return;
        _currentContentType = type;
        var template = type == ScrollContentType.VerticalLayoutGroup ? _verticalLayoutContent : _simpleContent;
        _tabScrollView!.Content = (LayoutRect)Objects.Copy(template!.Result!, _tabScrollView.Viewport).Transform;
    }

    private void ResetScrollView()
    {
        if (_currentContentType != ScrollContentType.None) Objects.Destroy(_tabScrollView!.Content!.Object);
        _currentContentType = ScrollContentType.None;
        _tabScrollView!.Content = _scrollViewDefaultContent;
    }

    // ---- Dropdown of all tabs ----

    private void FillDropdown()
    {
        var list = _tabDropdown!;
        if (list.Options.Count == 0)
        {
            var shownTabs = s_tabs.Where(static tab => tab.DisplayInDashboard);
            var names = shownTabs.Select(static tab => new DropdownOption { Text = tab.ContentName });
            list.Options = [new() { Text = NoTab }, .. names];
        }
        list.SetWithoutNotice(0);
        list.RefreshShownValue();
        list.Changed.Remove(OnTabChosen);
        list.Changed.Add(OnTabChosen);
    }

    private void OnTabChosen(int option)
    {
        var name = _tabDropdown!.Options[option].Text;
        SelectTabButton(name);
        CloseActiveTab();
        LoadContent(name);
    }

    // ---- Tab buttons ----

    /// <summary>Marks a tab as the active one, both among the buttons and in the dropdown.</summary>
    public void SelectTabButton(string name)
    {
        foreach (var button in _tabButtons) button.IsSelected = button.TabName == name;
        _tabDropdown!.SetWithoutNotice(Math.Max(0, _tabDropdown.Options.FindIndex(option => option.Text == name)));
    }

    private TabButton? FindButton(IContent tab) => _tabButtons.Find(button => button.TabName == tab.ContentName);

    private void AddButton(IContent tab)
    {
        if (CreateButton(tab) is not { } button) return;
        if (tab.TabIndex < 0) tab.TabIndex = _tabButtons.Count - 1;
        button.Transform.SiblingIndex = tab.TabIndex;
    }

    private TabButton? CreateButton(IContent tab)
    {
        var buttonObject = Objects.Copy(_tabButton!.Result!, _tabButtonParent);
        if (buttonObject.Get<TabButton>() is not { } button)
        {
            Tracewell.LogError($"\"{TabButtonUri}\" has no {nameof(TabButton)} component, so the tab \"{tab.ContentName}\" has no button");
            return null;
        }
        button.TabName = tab.ContentName;
        button.Chosen += chosen => LoadContent(chosen.TabName);
        button.Closed += RemoveTabButton;
        _tabButtons.Add(button);
        return button;
    }

    /// <summary>Removes a button and closes the gap. The tab's content stays until another tab is shown.</summary>
    private void RemoveTabButton(TabButton button)
    {
        if (GetContent(button.TabName) is { } tab) tab.TabIndex = -1;
        _tabButtons.Remove(button);
        Objects.Destroy(button.Object);
        var remaining = GetOrderedTabs();
        for (int i = 0; i < remaining.Count; i++) remaining[i].TabIndex = i;
    }

    // ---- Frame rate ----

    public void ToggleFPSDisplay(bool on) => _fpsDisplay?.Object.SetActive(on);
    public bool GetFPSDisplayState() => _fpsDisplay is { Object.ActiveSelf: true };

    public void ToggleFPSDisplayBackground(bool on)
    {
        if (_fpsDisplay is { FPSBackground: { } background }) background.Enabled = on;
    }

    public bool GetFPSDisplayBackgroundState() => _fpsDisplay is { FPSBackground.Enabled: true };
}
