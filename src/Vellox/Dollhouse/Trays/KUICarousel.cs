using Kestry.Core;
using Kestry.States;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>
/// A tray with a card for each thing that the child has of one kind, and, wrapped, for each that is still to be earned. It slides with the panel on
/// which it lies, if that is its own.
/// </summary>
public sealed class KUICarousel : Component, ICarousel
{
    [Authored] private KUICarouselRect? _carouselRect = null;
    [Authored] private CanvasGroup? _canvasGroup = null;
    /// <summary>Covers what is seen of the tray.</summary>
    [Authored] private BoxCollider2D? _boxCollider2D = null;

    private readonly StateMachine _stateMachine = new() { Name = nameof(KUICarousel) };
    private bool _isInitialized;

    /// <summary>A finger has pulled its thing out, and has it now.</summary>
    public event Action<KUICarouselItem, PointerEvent>? OnItemDraggedOut;
    public event Action<KUICarouselItem>? OnItemTapped;

    [Authored] public KUICarouselSettings? Settings { get; set; }
    public new string Id => Settings?.Id ?? "";
    public KUICarouselRect CarouselRect => _carouselRect!;
    public IPanel? Panel { get; private set; }
    public KUICarouselItemManager ItemManager { get; private set; } = null!;
    public IReadOnlyList<KUICarouselItem> Items => ItemManager.Items;
    /// <summary>For the shape of this screen, if there is something to say about it.</summary>
    public AspectRatioKUICarouselSettings? AspectRatioSettings { get; private set; }

    /// <summary>Or on its way there.</summary>
    public bool IsShown => _stateMachine.State is ShownState or ShowingState;

    // ---- Life ----

    protected override void OnWake() => Initialize();

    protected override void Update()
    {
        _stateMachine.Update();
        if (IsShown && ItemManager.ShouldCloseGaps) RefreshContent();
    }

    protected override void OnDestroyed() => CoreServices.Get<ICarouselService>()?.UnregisterCarousel(this);

    /// <summary>Whoever needs it before it wakes may call this.</summary>
    public void Initialize()
    {
        if (_isInitialized) return;
        _isInitialized = true;
        CoreServices.Get<ICarouselService>()?.RegisterCarousel(this);
        Panel = Object.InChildren<IPanel>();
        if (_boxCollider2D != null && CarouselRect.Viewport is { } seen) ResizeColliderToRect(_boxCollider2D, seen);
        ItemManager = new(this);
        foreach (var state in (IState[])[new ShownState(this, _stateMachine), new ShowingState(this, _stateMachine), new HiddenState(this, _stateMachine), new HidingState(this, _stateMachine)]) _stateMachine.Add(state);
        AspectRatioSettings = Settings?.GetAspectRatioCarouselSettings();
        if (AspectRatioSettings is { } shape) CarouselRect.SetSpacing(shape.TileSpacing);
        if (Settings is { StartHidden: false }) Show(snap: true);
        else Hide(snap: true);
    }

    // ---- It comes and goes ----

    public void Show(bool snap)
    {
        if (_stateMachine.State is ShownState) return;
        _stateMachine.SetState(snap ? nameof(ShownState) : nameof(ShowingState));
        RefreshContent();
    }

    public void Hide(bool snap)
    {
        if (_stateMachine.State is not HiddenState) _stateMachine.SetState(snap ? nameof(HiddenState) : nameof(HidingState));
    }

    public void SetTouchesActive(bool active)
    {
        CarouselRect.Enabled = active;
        if (_canvasGroup != null) _canvasGroup.Interactable = active;
    }

    public static void ResizeColliderToRect(BoxCollider2D collider, LayoutRect rect) => (collider.Size, collider.Offset) = (rect.Size, rect.Size * (new Vector2(0.5f) - rect.Pivot));

    // ---- What lies in it ----

    /// <summary>Again after each change of the collection.</summary>
    public void RefreshContent()
    {
        ItemManager.PopulateCarousel();
        ItemManager.LoadVisuals();
    }

    /// <summary>At once.</summary>
    public void SnapToItem(string id, ButtonPosition buttonPosition)
    {
        var item = ItemManager.Items.FirstOrDefault(item => item.Id == id) ?? throw new ArgumentException("Invalid ID");
        CarouselRect.SnapToItem((LayoutRect)item.Transform, buttonPosition);
    }

    // ---- Fingers ----

    /// <summary>Whoever takes something does not want to see the rest.</summary>
    public void OnPressed() => CarouselRect.KillAutoScroll(complete: true);

    public void OnTapped(KUICarouselItem tappedItem)
    {
        ItemManager.Select(tappedItem);
        ItemManager.FreezePositions();
        Guard.Raise(OnItemTapped, tappedItem);
    }

    public void OnDraggedOut(KUIDragOut dragOut, PointerEvent e)
    {
        if (ItemManager.GetDraggedItem(dragOut) is not { } item) return;
        item.EndPress();                                     // it is spent, and no tap any more
        ItemManager.Select(item);
        Guard.Raise(OnItemDraggedOut, item, e);
    }
}
