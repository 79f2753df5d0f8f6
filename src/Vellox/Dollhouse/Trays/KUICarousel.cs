using Kestry.Core;
using Kestry.States;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>
/// A tray with a tile for each item in its collection, and a gift-wrapped tile for each item that the player can still
/// earn.
/// </summary>
/// <remarks>
/// Only the first gift-wrapped tile is visible. If the tray has a panel of its own, it slides in and out with that
/// panel.
/// </remarks>
public sealed class KUICarousel : Component, ICarousel
{
    [Authored] private KUICarouselRect? _carouselRect = null;
    [Authored] private CanvasGroup? _canvasGroup = null;
    /// <summary>The collider for the visible part of the tray.</summary>
    [Authored] private BoxCollider2D? _boxCollider2D = null;
    [Authored] private Listeners<KUICarouselItem, PointerEvent> _onItemDraggedOut = new();
    [Authored] private Listeners<KUICarouselItem> _onItemTapped = new();

    private readonly StateMachine _stateMachine = new() { Name = nameof(KUICarousel) };
    private bool _isInitialized;

    /// <summary>Invoked when an item has been dragged out of the tray. The touch is still active.</summary>
    public Listeners<KUICarouselItem, PointerEvent> OnItemDraggedOut => _onItemDraggedOut;
    public Listeners<KUICarouselItem> OnItemTapped => _onItemTapped;

    [Authored] public KUICarouselSettings? Settings { get; set; }
    public new string Id => Settings?.Id ?? "";
    public KUICarouselRect CarouselRect => _carouselRect!;
    public IPanel? Panel { get; private set; }
    public KUICarouselItemManager ItemManager { get; private set; } = null!;
    public IReadOnlyList<KUICarouselItem> Items => ItemManager.Items;
    /// <summary>The layout for the aspect ratio of this screen. Null to use the default layout.</summary>
    public AspectRatioKUICarouselSettings? AspectRatioSettings { get; private set; }

    /// <summary>Also true while the tray is sliding in.</summary>
    public bool IsShown => _stateMachine.State is ShownState or ShowingState;

    // ---- Lifecycle ----

    protected override void OnWake() => Initialize();

    protected override void Update()
    {
        _stateMachine.Update();
        if (IsShown && ItemManager.ShouldCloseGaps) RefreshContent();
    }

    protected override void OnDestroyed() => CoreServices.Get<ICarouselService>()?.UnregisterCarousel(this);

    /// <summary>Called by <see cref="OnWake"/>.</summary>
    /// <remarks>Can also be called earlier, if the tray is needed before that.</remarks>
    public void Initialize()
    {
        if (_isInitialized) return;
        _isInitialized = true;
        CoreServices.Get<ICarouselService>()?.RegisterCarousel(this);
        Panel = Object.InChildren<IPanel>();
        if (_boxCollider2D != null && CarouselRect.Viewport is { } viewport)
            ResizeColliderToRect(_boxCollider2D, viewport);
        ItemManager = new(this);
        _stateMachine.Add(new ShownState(this, _stateMachine));
        _stateMachine.Add(new ShowingState(this, _stateMachine));
        _stateMachine.Add(new HiddenState(this, _stateMachine));
        _stateMachine.Add(new HidingState(this, _stateMachine));
        AspectRatioSettings = Settings?.GetAspectRatioCarouselSettings();
        if (AspectRatioSettings is { } layout) CarouselRect.SetSpacing(layout.TileSpacing);
        if (Settings is { StartHidden: false }) Show(snap: true);
        else Hide(snap: true);
    }

    // ---- Showing and hiding ----

    public void Show(bool snap)
    {
        if (_stateMachine.State is ShownState) return;
        _stateMachine.SetState(snap ? nameof(ShownState) : nameof(ShowingState));
        RefreshContent();
    }

    public void Hide(bool snap)
    {
        if (_stateMachine.State is not HiddenState)
            _stateMachine.SetState(snap ? nameof(HiddenState) : nameof(HidingState));
    }

    public void SetTouchesActive(bool active)
    {
        CarouselRect.Enabled = active;
        if (_canvasGroup != null) _canvasGroup.Interactable = active;
    }

    public static void ResizeColliderToRect(BoxCollider2D collider, LayoutRect rect) =>
        (collider.Size, collider.Offset) = (rect.Size, rect.Size * (new Vector2(0.5f) - rect.Pivot));

    // ---- Content ----

    /// <summary>Updates the tiles. Call it after each change of the collection.</summary>
    public void RefreshContent()
    {
        ItemManager.PopulateCarousel();
        ItemManager.LoadVisuals();
    }

    /// <summary>Scrolls to an item without animation.</summary>
    public void SnapToItem(string id, ButtonPosition buttonPosition)
    {
        var item = ItemManager.Items.FirstOrDefault(item => item.Id == id) ?? throw new ArgumentException("Invalid ID");
        CarouselRect.SnapToItem((LayoutRect)item.Transform, buttonPosition);
    }

    // ---- Input ----

    /// <summary>
    /// Stops the automatic scroll that shows the content of the tray: the player has already chosen an item.
    /// </summary>
    public void OnPressed() => CarouselRect.KillAutoScroll(complete: true);

    public void OnTapped(KUICarouselItem tappedItem)
    {
        ItemManager.Select(tappedItem);
        ItemManager.FreezePositions();
        _onItemTapped.Invoke(tappedItem);
    }

    public void OnDraggedOut(KUIDragOut dragOut, PointerEvent e)
    {
        if (ItemManager.GetDraggedItem(dragOut) is not { } item) return;
        ItemManager.Select(item);
        _onItemDraggedOut.Invoke(item, e);
    }
}
