using System.Globalization;
using Kestry.Inventory;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>
/// A button for one item in a tray. Dragging the finger off the button takes the item out of the tray. Dragging within
/// the button scrolls the tray.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class EditBarButton : Component,
    IPointerDownHandler, IPointerExitHandler, IPointerUpHandler, IDragHandler, IBeginDragHandler, IEndDragHandler
{
    [Authored] private SceneObject? _counterBacking = null;
    [Authored] private Text? _counterText = null, _debugIDText = null;
    [Authored] private Image? _itemImage = null;

    private Action<EditBarButton>? _onDragOutCallback;
    private ScrollRect? _scrollRectParent;
    private Handle<Texture>? _textureHandle;
    private bool _touchedDown;

    public IItem? LinkedItem { get; private set; }
    public Image? ItemImage => _itemImage;

    /// <param name="assetGroupRootPath">
    /// Folder of the icons, which are named by item ID. If null or empty, the button shows the ID instead.
    /// </param>
    public void Initialize(
        IItem linkedItem,
        ScrollRect scrollRectParent,
        Action<EditBarButton> onDragOutCallback,
        string? assetGroupRootPath)
    {
        ArgumentNullException.ThrowIfNull(linkedItem);
        ArgumentNullException.ThrowIfNull(scrollRectParent);
        ArgumentNullException.ThrowIfNull(onDragOutCallback);
        Cleanup();
        (LinkedItem, _scrollRectParent, _onDragOutCallback) = (linkedItem, scrollRectParent, onDragOutCallback);
        ShowId(string.IsNullOrEmpty(assetGroupRootPath));
        if (!string.IsNullOrEmpty(assetGroupRootPath))
        {
            _textureHandle = Content.Load<Texture>(assetGroupRootPath + linkedItem.ID);
            _textureHandle.Completed += OnTextureLoaded;
        }
        _counterBacking?.SetActive(linkedItem.Quantity > 1);
        if (_counterText != null) _counterText.Value = linkedItem.Quantity.ToString(CultureInfo.CurrentCulture);
    }

    private void OnTextureLoaded(Handle<Texture> loaded)
    {
        if (IsMissing(this) || !ReferenceEquals(loaded, _textureHandle)) return;
        if (loaded.Result is { } texture && _itemImage != null) _itemImage.Sprite = Sprite.Of(texture);
        ShowId(loaded.Result is null);
    }

    private void ShowId(bool isShown)
    {
        if (_debugIDText == null) return;
        _debugIDText.Object.SetActive(isShown);
        _debugIDText.Value = LinkedItem!.ID ?? "";
    }

    public void Cleanup()
    {
        _textureHandle?.Release();
        _textureHandle = null;
    }

    protected override void OnDestroyed() => Cleanup();

    // ---- Input ----

    public void OnPointerDown(PointerEvent e) => _touchedDown = true;
    public void OnPointerUp(PointerEvent e) => _touchedDown = false;

    public void OnPointerExit(PointerEvent e)
    {
        if (_touchedDown) Guard.Raise(_onDragOutCallback, this);
    }

    public void OnBeginDrag(PointerEvent e) => _scrollRectParent?.OnBeginDrag(e);
    public void OnDrag(PointerEvent e) => _scrollRectParent?.OnDrag(e);
    public void OnEndDrag(PointerEvent e) => _scrollRectParent?.OnEndDrag(e);
}
