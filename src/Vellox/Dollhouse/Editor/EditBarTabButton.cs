using Kestry.Core;
using Kestry.Inventory;
using Kestry.UI;
using Kestry.Vellox.Locations;
using Kestry.Vellox.UI;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>A tab on the edit bar. Opens its tray. The tab of the open tray is raised above the other tabs.</summary>
public sealed class EditBarTabButton : Component
{
    private const float ScrollSpeed = 3000;                  // canvas units per second

    /// <summary>ID of the tray that this tab opens. The tray has to be on the same bar as the tab.</summary>
    [Authored] private string _tray = "";
    [Authored] private EditBarTabBadge? _badge = null;
    /// <summary>Visible while the tab is not open.</summary>
    [Authored] private SceneObject? _tabShadow = null;
    /// <summary>Colour of the edit bar while this tab is open, as a position in the colour ramp.</summary>
    [Authored] private float _colorRampValue = 0;
    [Authored] private float _activeYPosition = 0, _inactiveYPosition = 0;

    private KUICarousel? _carousel;
    private bool _isInitialized;

    public event Action<EditBarTabButton>? ButtonPressed;

    public KUICarousel Carousel => _carousel ??=
        Array.Find(Transform.Parent!.Object.AllInChildren<KUICarousel>(inactive: true), tray => tray.Id == _tray)
        ?? throw new InvalidOperationException($"{Object.Name}: the bar has no tray with the ID \"{_tray}\". Check the field \"_tray\" of the tab.");
    public string TabInventoryId => Carousel.Settings!.CollectionId;
    public float ColorRampValue => _colorRampValue;
    public int NumItemsInCarousel => Carousel.ItemManager.NumItems;

    protected override void OnWake()
    {
        if (TabInventoryId.Length == 0)
            Log.Error($"{Object.Name}: Collection ID is null or empty. Set \"CollectionId\" in the settings of the tray \"{_tray}\".");
    }

    protected override void OnEnabled()
    {
        Get<IKUIButton>()!.Released += OnReleased;
        _badge!.Refresh();
    }

    protected override void OnDisabled() => Get<IKUIButton>()!.Released -= OnReleased;

    private void OnReleased(IKUIButton button) => Guard.Raise(ButtonPressed, this);

    public void SetTabActive(bool active)
    {
        var rect = (LayoutRect)Transform;
        rect.AnchoredPosition = rect.AnchoredPosition with { Y = active ? _activeYPosition : _inactiveYPosition };
        _tabShadow!.SetActive(!active);
        if (active)
        {
            Carousel.Show(snap: true);
            Initialize();
            Carousel.ItemManager.SetItemsToSeen();
        }
        else Carousel.Hide(snap: true);
        _badge!.Refresh();
    }

    /// <summary>
    /// When the tray is opened for the first time, scrolls once to the item that was earned last, unless all earned
    /// items fit into the tray.
    /// </summary>
    /// <remarks>
    /// It scrolls by a single tile. If more tiles passed the same position within a second, the tray would flash,
    /// because the gaps between them are dark.
    /// </remarks>
    private void Initialize()
    {
        if (_isInitialized) return;
        _isInitialized = true;
        var tray = Carousel.CarouselRect;
        int earned = Carousel.Items.Count(static item => !item.IsUnearned), visible = tray.VisibleTiles;
        if (earned <= visible) return;
        int end = earned - 1 - visible / 2;
        tray.InitializeAutoScroll(end - 1, end, ScrollSpeed);
        tray.StartAutoScroll();
    }
}

/// <summary>The badge of a tab. Visible while the tray of that tab contains new items.</summary>
public sealed class EditBarTabBadge : Badge
{
    [Authored] private EditBarTabButton? _tab = null;

    public override bool ShouldShow() =>
        CoreServices.Get<IInventoryService>()?.GetCollection(_tab!.TabInventoryId).GetNewItems().Count > 0;
}

/// <summary>The badge of the edit button. Visible while any tray of the room contains new items.</summary>
public sealed class EditButtonBadge : Badge
{
    public override bool ShouldShow() => LocationNotifications.HasNewItems(ELocationID.CrystalLumenhall);
}
