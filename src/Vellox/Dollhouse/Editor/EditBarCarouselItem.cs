using System.Globalization;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Audio;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>A card of the room's trays. What is new shines, and what is still to be earned is wrapped, and rattles.</summary>
public sealed class EditBarCarouselItem : KUICarouselItem, IPointerClickHandler
{
    private const float SelectedItemScalePercentage = 0.9f;

    /// <summary>All that is seen.</summary>
    [Authored] private Transform? _card = null;
    [Authored] private Image? _picture = null;
    [Authored] private SceneObject? _giftVisual = null, _newVisual = null, _selectedVisual = null, _quantityVisual = null;
    [Authored] private Text? _quantityText = null;
    /// <summary>Tells what it is when there is no picture to be had.</summary>
    [Authored] private Text? _debugIDText = null;
    [Authored] private AudioClip? _sfxPressed = null, _sfxUnearned = null;

    private Handle<Texture>? _icon;
    private Vector3 _angle;
    private bool _isSelectedState;                           // a finger is on it

    public bool IsPictured => _icon is not null;

    private static IDollhouseService? Room => CoreServices.Get<IDollhouseService>();

    protected override void OnDisabled() => EndPress();
    protected override void OnDestroyed() => UnloadVisual();

    // ---- What it tells ----

    public override void Initialize(IItem inventoryItem, ItemCollection? earnedItems, bool alwaysShowItem)
    {
        base.Initialize(inventoryItem, earnedItems, alwaysShowItem);
        UpdateBadgeDisplay();
    }

    public override void Refresh(IItem inventoryItem)
    {
        base.Refresh(inventoryItem);
        UpdateBadgeDisplay();
    }

    internal override KUICarouselItem LeaveGap()
    {
        base.LeaveGap();
        UpdateBadgeDisplay();
        return this;
    }

    public void UpdateBadgeDisplay()
    {
        _card!.Object.SetActive(!IsGap);
        _giftVisual!.SetActive(IsUnearned);
        SetTouchesEnabled(!IsUnearned && !IsGap);
        _quantityVisual!.SetActive(!IsUnearned && Quantity > 1);
        _quantityText!.Value = Quantity.ToString(CultureInfo.CurrentCulture);
    }

    /// <summary>Whether its thing can be had. It still answers.</summary>
    public void SetTouchesEnabled(bool isEnabled) => KUIDragOut!.Enabled = isEnabled;

    public override void SetNewItem() => _newVisual!.SetActive(IsNew);

    public override void SetSelected()
    {
        if (!IsUnearned) _selectedVisual!.SetActive(true);
    }

    public override void SetUnselected() => _selectedVisual!.SetActive(false);

    public override void SetupRotationVisuals(Vector3 rotationAngle)
    {
        var before = _angle;
        if (rotationAngle == before) return;
        _card!.LocalEuler = _angle = rotationAngle;
        foreach (var upright in _card.Object.AllInChildren<TextureOrienter>(inactive: true)) upright.MaintainOrientation(rotationAngle - before);
    }

    public override void SetupVisuals(Vector2 baseSize, Vector2 itemSize, Vector3 itemImagePosition)
    {
        if (Get<LayoutElement>() is { } card) (card.PreferredWidth, card.PreferredHeight) = (baseSize.X, baseSize.Y);
        var picture = (LayoutRect)_picture!.Transform;
        picture.Set(new(0.5f), new(0.5f), itemImagePosition.XY(), itemSize);
    }

    public override void LoadVisual()
    {
        if (IsUnearned || _icon is not null || IconGuid is not { Length: > 0 }) return;
        _icon = Content.Load<Texture>(new AssetReference(IconGuid));
        _icon.Completed += OnTextureHandleLoaded;
    }

    private void OnTextureHandleLoaded(Handle<Texture> handle)
    {
        if (IsMissing(this) || !ReferenceEquals(handle, _icon)) return;
        if (handle.Error is { } error) Log.Exception(error);
        if (handle.Result is { } texture) _picture!.Sprite = Sprite.Of(texture);
        _picture!.Object.SetActive(handle.Result is not null);
        if (_debugIDText == null) return;
        _debugIDText.Value = Id;
        _debugIDText.Object.SetActive(handle.Result is null);
    }

    public override void UnloadVisual()
    {
        if (_icon is null) return;
        _icon.Release();
        _icon = null;
        if (IsMissing(_picture)) return;
        _picture.Object.SetActive(false);
        _picture.Sprite = null;
    }

    // ---- A finger on it ----

    /// <summary>One at a time.</summary>
    public override void SetPressedDown()
    {
        if (_isSelectedState || Room is { IsDragging: true } or { IsTrayInteractable: false }) return;
        _isSelectedState = true;
        Room?.IsDragging = true;
        _card!.LocalScale = new(SelectedItemScalePercentage);
        PlaySFX(_sfxPressed);
        base.SetPressedDown();
    }

    public override void SetPressedUp()
    {
        if (_isSelectedState) base.SetPressedUp();
    }

    /// <summary>Along the tray it moves that. Who slips off up or down has tapped.</summary>
    public void OnDrag(PointerEvent e)
    {
        if (Math.Abs(e.Position.X - e.PressPosition.X) >= e.System!.DragThreshold) OnBeginDrag();
    }

    internal override void EndPress()
    {
        base.EndPress();
        if (!_isSelectedState) return;
        _isSelectedState = false;
        _card!.LocalScale = Vector3.One;
        Room?.IsDragging = false;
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
}
