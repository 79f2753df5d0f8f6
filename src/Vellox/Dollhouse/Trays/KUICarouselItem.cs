using System.Globalization;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Rewards.Items;
using Kestry.Vellox.Trays;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>A card in a tray. A tap or a pull brings its thing out; what is new shines, and what is still to be earned is wrapped.</summary>
public sealed class KUICarouselItem : Component, IPointerClickHandler
{
    private const float PressedScale = 0.9f;

    [Authored] private KUIDragOut? _dragOut = null;
    /// <summary>All that is seen.</summary>
    [Authored] private Transform? _card = null;
    [Authored] private Image? _picture = null;
    [Authored] private SceneObject? _giftVisual = null, _newVisual = null, _selectedVisual = null, _quantityVisual = null;
    [Authored] private Text? _quantityText = null;
    [Authored] private AudioClip? _sfxPressed = null, _sfxUnearned = null;

    private KUICarousel _carousel = null!;
    private Handle<Texture>? _icon;
    private bool _isPressed, _isDragging;

    /// <summary>Of the item.</summary>
    public new string Id { get; private set; } = "";
    /// <summary>What comes out: the template of a thing, the texture of a paint.</summary>
    public string? ItemGuid { get; private set; }
    public int Quantity { get; private set; }
    public bool IsNew { get; private set; }
    public bool IsUnearned { get; private set; }
    /// <summary>The list of the tray order in which it stands, and where.</summary>
    internal (string Tray, int Index) Place { get; private set; }

    public bool IsSelected
    {
        get;
        internal set
        {
            field = value;
            _selectedVisual!.SetActive(value);
        }
    }

    public bool IsPictured => _icon is not null;

    private string? IconGuid { get; set; }

    internal void Initialize(KUICarousel carousel, string id)
    {
        (_carousel, Id, Object.Name) = (carousel, id, id);
        if (CoreServices.Get<IInventoryService>()?.GetDefinition(id) is VelloxItemDefinition<OrderedItem> definition) (ItemGuid, IconGuid) = (definition.Guid, definition.IconGuid);
        if (CoreServices.Get<ITrayIconOrderService>() is { } order) Place = (order.GetIndexOfItem(id, out var tray), tray) is var (index, key) ? (key, index) : default;
        var (drag, scroll) = (_dragOut!, carousel.CarouselRect);
        drag.OnPointerDownPassThrough.Add(SetPressedDown);
        drag.OnPointerUpPassThrough.Add(SetPressedUp);
        drag.OnBeginDragPassThrough.Add(OnBeginDrag);
        drag.OnBeginDragPassThrough.Add(scroll.OnBeginDrag);
        drag.OnDragPassThrough.Add(scroll.OnDrag);
        drag.OnEndDragPassThrough.Add(scroll.OnEndDrag);
        drag.OnDraggedOut.Add(OnDraggedOut);
    }

    protected override void OnDisabled() => EndPress();
    protected override void OnDestroyed() => UnloadVisual();

    // ---- What it tells ----

    /// <param name="item">None while it is still to be earned.</param>
    internal void Refresh(IItem? item)
    {
        (IsUnearned, IsNew, Quantity) = (item is null, item is { IsNew: true }, item?.Quantity ?? 0);
        _giftVisual!.SetActive(IsUnearned);
        _newVisual!.SetActive(IsNew);
        _quantityVisual!.SetActive(Quantity > 1);
        _quantityText!.Value = Quantity.ToString(CultureInfo.CurrentCulture);
        _dragOut!.Enabled = !IsUnearned;
    }

    /// <summary>It shines on as long as the tray is open.</summary>
    internal void SetSeen() => IsNew = false;

    /// <summary>Cards of felt and paper never lie quite straight.</summary>
    internal void Lie(float degrees) => _card!.LocalRotation = Maths.FromEuler(0, 0, degrees);

    internal void LoadVisual()
    {
        if (IsUnearned || _icon is not null || IconGuid is not { Length: > 0 }) return;
        _icon = Content.Load<Texture>(new AssetReference(IconGuid)).WhenLoaded(texture =>
        {
            _picture!.Sprite = Sprite.Of(texture);
            _picture.Object.SetActive(true);
        });
    }

    internal void UnloadVisual()
    {
        if (_icon is null) return;
        _icon.Release();
        _icon = null;
        if (IsMissing(_picture)) return;
        _picture.Object.SetActive(false);
        _picture.Sprite = null;
    }

    // ---- A finger on it ----

    private void SetPressedDown(PointerEvent e)
    {
        if (!_carousel.TakePress()) return;
        (_isPressed, _isDragging) = (true, false);
        _card!.LocalScale = new(PressedScale);
        PlaySFX(_sfxPressed);
    }

    private void OnBeginDrag(PointerEvent e) => _isDragging = true;

    private void SetPressedUp(PointerEvent e)
    {
        bool isTap = _isPressed && !_isDragging;
        EndPress();
        if (isTap) _carousel.Tap(this);
    }

    /// <summary>The press is spent: its end must not count as a tap, too.</summary>
    private void OnDraggedOut(KUIDragOut drag, PointerEvent e)
    {
        if (!_isPressed) return;
        EndPress();
        _carousel.PullOut(this, e);
    }

    /// <summary>Something is in there, but not yet.</summary>
    public void OnPointerClick(PointerEvent e)
    {
        if (!IsUnearned) return;
        Tweens.Kill(_giftVisual!.Transform, complete: true);
        _giftVisual.Transform.PunchRotation(new(0, 0, 14), 0.6f, 5);
        PlaySFX(_sfxUnearned);
    }

    private static void PlaySFX(AudioClip? clip) => CoreServices.Get<IAudioService>()?.PlaySFX(clip, isStageSFX: false);

    private void EndPress()
    {
        if (!_isPressed) return;
        _isPressed = false;
        _card!.LocalScale = Vector3.One;
        KUICarousel.EndPress();
    }
}
