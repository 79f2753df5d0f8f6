using Kestry.Core;
using Kestry.Inventory;
using Kestry.UI;
using Kestry.Vellox.Locations;
using Kestry.Vellox.UI;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>Brings its tray to the front. It stands higher while that is open.</summary>
public sealed class EditBarTabButton : Component
{
    private const float ScrollSpeed = 3000;                  // units a second
    /// <summary>Fewer come in from the middle of the tray.</summary>
    private const int MaxItemsToStartScrollInTheMiddle = 9;

    /// <summary>By its id. It lies on the same bar.</summary>
    [Authored] private string _tray = "";
    [Authored] private EditBarTabBadge? _badge = null;
    /// <summary>Where the bar finds its colour in the ramp.</summary>
    [Authored] private float _colorRampValue = 0;
    [Authored] private float _activeYPosition = 0, _inactiveYPosition = 0;

    private KUICarousel? _carousel;
    private bool _isInitialized;

    public event Action<EditBarTabButton>? ButtonPressed;

    public KUICarousel Carousel => _carousel ??= Array.Find(Transform.Parent!.Object.AllInChildren<KUICarousel>(inactive: true), tray => tray.Id == _tray)
        ?? throw new InvalidOperationException($"{Object.Name}: no tray on the bar has the id \"{_tray}\"");
    public string TabInventoryId => Carousel.Settings!.CollectionId;
    public float ColorRampValue => _colorRampValue;
    public int NumItemsInCarousel => Carousel.ItemManager.NumItems;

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
        if (active)
        {
            Carousel.Show(snap: true);
            Initialize();
            Carousel.ItemManager.SetItemsToSeen();
        }
        else Carousel.Hide(snap: true);
        _badge!.Refresh();
    }

    /// <summary>The first time a tray with more in it than can be seen runs along once, to what came last.</summary>
    private void Initialize()
    {
        if (_isInitialized) return;
        _isInitialized = true;
        var tray = Carousel.CarouselRect;
        int earned = Carousel.Items.Count(static item => !item.IsUnearned), seen = tray.VisibleTiles;
        if (earned <= seen) return;
        if (earned < MaxItemsToStartScrollInTheMiddle) tray.SetAutoScrollStartButtonPosition(0.5f);
        tray.InitializeAutoScroll(0, earned - 1 - seen / 2, ScrollSpeed);
        tray.StartAutoScroll();
    }
}

/// <summary>Something new lies in a tray.</summary>
public sealed class EditBarTabBadge : Badge
{
    [Authored] private EditBarTabButton? _tab = null;

    public override bool ShouldShow() => CoreServices.Get<IInventoryService>()?.GetCollection(_tab!.TabInventoryId).GetNewItems().Count > 0;
}

/// <summary>Something new lies in one of the room's trays.</summary>
public sealed class EditButtonBadge : Badge
{
    public override bool ShouldShow() => LocationNotifications.HasNewItems(ELocationID.CrystalLumenhall);
}
