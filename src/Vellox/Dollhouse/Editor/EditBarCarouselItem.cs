using System.Globalization;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Audio;
using Kestry.Vellox.UI.Carousel;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>A tile in the trays of the room.</summary>
/// <remarks>New items have a badge. Items that are not earned yet are gift-wrapped.</remarks>
public sealed class EditBarCarouselItem : KUICarouselItem, IPointerClickHandler
{
    private const float PressedScale = 0.9f;
    /// <summary>Seconds until the loading visual appears. If an icon loads faster, it would only flicker.</summary>
    private const float LoadingVisualDelay = 0.3f;

    /// <summary>Parent of all visible parts of the tile.</summary>
    [Authored] private Transform? _card = null;
    [Authored] private Image? _picture = null;
    [Authored] private SceneObject? _giftVisual = null, _newVisual = null, _selectedVisual = null, _quantityVisual = null;
    [Authored] private SceneObject? _loadingVisual = null;
    /// <summary>Hidden while the tile is pressed.</summary>
    [Authored] private SceneObject? _shadowVisual = null;
    [Authored] private Text? _quantityText = null;
    /// <summary>Shows the item ID if the icon could not be loaded.</summary>
    [Authored] private Text? _debugIDText = null;
    [Authored] private AudioClip? _sfxPressed = null, _sfxUnearned = null;
    /// <summary>Tells players who tap a gift-wrapped tile how they can earn its item.</summary>
    [Authored] private VoiceoverResource? _howToEarn = null;

    private Handle<Texture>? _icon;
    private Vector3 _angle;
    private bool _isPressed;
    private readonly List<int> _pointers = [];               // the IDs of the fingers on the tile

    public bool HasIcon => _icon is not null;

    private static IDollhouseService? Room => CoreServices.Get<IDollhouseService>();

    protected override void OnDisabled()
    {
        _pointers.Clear();
        EndPress();
    }

    protected override void OnDestroyed() => UnloadVisual();

    // ---- Content ----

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

    /// <summary>Sets whether the item can be taken out of the tray. The tile reacts to clicks in any case.</summary>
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
        foreach (var upright in _card.Object.AllInChildren<TextureOrienter>(inactive: true))
            upright.MaintainOrientation(rotationAngle - before);
    }

    public override void SetupVisuals(Vector2 baseSize, Vector2 itemSize, Vector3 itemImagePosition)
    {
        if (Get<LayoutElement>() is { } layout)
            (layout.PreferredWidth, layout.PreferredHeight) = (baseSize.X, baseSize.Y);
        var iconRect = (LayoutRect)_picture!.Transform;
        iconRect.Set(new(0.5f), new(0.5f), itemImagePosition.XY(), itemSize);
    }

    public override void LoadVisual()
    {
        if (IsUnearned || _icon is not null || IconGuid is not { Length: > 0 }) return;
        _icon = Content.Load<Texture>(new AssetReference(IconGuid));
        _icon.Completed += OnTextureHandleLoaded;
        SetLoadingVisual(true);
    }

    private void OnTextureHandleLoaded(Handle<Texture> handle)
    {
        if (IsMissing(this) || !ReferenceEquals(handle, _icon)) return;
        SetLoadingVisual(false);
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
        SetLoadingVisual(false);
        _picture.Object.SetActive(false);
        _picture.Sprite = null;
        if (_debugIDText != null) _debugIDText.Object.SetActive(false);
    }

    private void SetLoadingVisual(bool isLoading)
    {
        var visual = _loadingVisual!.Transform;
        Tweens.Kill(visual);
        _loadingVisual.SetActive(isLoading);
        if (!isLoading) return;
        visual.LocalScale = Vector3.Zero;
        visual.ScaleTo(Vector3.One, 0.2f).Delay(LoadingVisualDelay);
    }

    // ---- Input ----

    /// <summary>Ignored while another tile is pressed.</summary>
    public override void SetPressedDown()
    {
        if (_isPressed || Room is { IsDragging: true } or { IsTrayInteractable: false }) return;
        _isPressed = true;
        Room?.IsDragging = true;
        _card!.LocalScale = new(PressedScale);
        _shadowVisual!.SetActive(false);
        PlaySFX(_sfxPressed);
        base.SetPressedDown();
    }

    public override void SetPressedUp()
    {
        if (_isPressed) base.SetPressedUp();
    }

    public void OnPointerDown(PointerEvent e)
    {
        _pointers.Add(e.PointerId);
        // Ends the lock by another tile, because a hand may only rest on that one.
        Room?.IsDragging = false;
        SetPressedDown();
    }

    /// <summary>Ends the press.</summary>
    /// <remarks>It is not a tap if the touch was cancelled, for example because another view has opened.</remarks>
    public void OnPointerUp(PointerEvent e)
    {
        _pointers.Remove(e.PointerId);
        if (e.EligibleForClick) SetPressedUp();
        else if (_pointers.Count == 0) EndPress();
    }

    /// <summary>A press becomes a drag only if the finger moves along the tray.</summary>
    /// <remarks>After a small movement up or down, it still counts as a tap.</remarks>
    public void OnDrag(PointerEvent e)
    {
        if (_isPressed && !IsTouchHeld() && Math.Abs(e.Position.X - e.PressPosition.X) >= e.System!.DragThreshold)
            OnBeginDrag();
    }

    internal override void EndPress()
    {
        base.EndPress();
        if (!_isPressed) return;
        _isPressed = false;
        _card!.LocalScale = Vector3.One;
        _shadowVisual!.SetActive(true);
        Room?.IsDragging = false;
    }

    /// <summary>Makes the gift-wrapped tile of an unearned item rattle.</summary>
    /// <remarks>The narrator explains how to earn the item, unless she has just done so.</remarks>
    public void OnPointerClick(PointerEvent e)
    {
        if (!IsUnearned) return;
        Tweens.Kill(_giftVisual!.Transform, complete: true);
        _giftVisual.Transform.PunchRotation(new(0, 0, 14), 0.6f, 5);
        PlaySFX(_sfxUnearned);
        VoiceoverManager.Instance.PlayIfSilent(_howToEarn);
    }

    private static void PlaySFX(AudioClip? clip) => CoreServices.Get<IAudioService>()?.PlaySFX(clip, isStageSFX: false);
}
