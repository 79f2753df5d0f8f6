using Kestry.Analytics;
using Kestry.Audio;
using Kestry.Patterns.Observer;
using Kestry.TouchInput;
using Kestry.UI.Components;

namespace Kestry.UI.Scrollers;

/// <summary>
/// Shows the items of a list in a small number of containers. Creates and fills these containers, and handles touches
/// on them. Scrolling is added by derived classes.
/// </summary>
/// <remarks>
/// The list is also called a scroll controller or an item controller. In names of members, "component" means an item.
/// </remarks>
public class BaseItemController : SubjectObserver
{
    private readonly List<Renderer> _renderers = [];
    private ScrollData? _scrollData;

    [Authored] protected ScrollData? InitialScrollData;
    [Authored] protected Transform? _beginClippingPoint;
    [Authored] protected Transform? _endClippingPoint;
    // The fields are authored, not their properties: copying a list reads all authored members, and reading these
    // properties can create new objects.
    [Authored] private Transform? _centerPoint = null;
    [Authored] private SceneObject? _itemContainersParent = null;
    [Authored] protected List<AudioClip> SFXSelectionItems = [];

    /// <summary>Index of the selected container. -1 until <see cref="FindSelectedComponent"/> was called.</summary>
    public int SelectedIndex { get; protected set; } = -1;
    // Authored, so that a copied list refers to its copied containers, and can destroy them before it creates new ones.
    [Authored] public List<SceneObject> ItemContainers { get; private set; } = [];
    public bool IsInitialized { get; private set; }
    /// <summary>Maximum number of containers, unless more items are visible at the same time.</summary>
    [Authored] public int NbItemContainer { get; set; } = 10;
    /// <summary>
    /// Whether the list initially shows its first item next to <see cref="BeginClippingPoint"/>. Otherwise, the first
    /// item is initially at the centre.
    /// </summary>
    [Authored] public bool FirstItemAtBegin { get; set; } = true;
    /// <summary>The size of all items.</summary>
    /// <remarks>If the width or the height is 0, each item has its own width or height.</remarks>
    [Authored] public Vector2 FixedColliderSize { get; set; }
    [Authored] public TouchPriority TouchPriority { get; set; } = TouchPriority.Interface6;
    [Authored] public bool HandleMultipleTouch { get; set; } = true;
    /// <summary>Whether touches on items can begin while the list is moving.</summary>
    [Authored] public virtual bool AllowInputOnControllerMove { get; set; }
    /// <inheritdoc cref="ItemContainer.MoveThreshold"/>
    [Authored] public float MoveThreshold { get; set; }
    [Authored] public bool IsVertical { get; set; }
    /// <inheritdoc cref="ItemContainer.DetectButtons"/>
    [Authored] public bool DetectButtonsInItemContainer { get; set; }
    /// <summary>Whether taps on buttons within the items are reported to telemetry.</summary>
    [Authored] public bool LogButtonEvents { get; set; }
    /// <summary>Gap between two items, in world units.</summary>
    /// <remarks>Some lists calculate their gaps instead, to fill the view.</remarks>
    [Authored] public virtual float FixedPadding { get; set; } = 50;

    /// <summary>Name of the layer for the objects that show the items.</summary>
    [Authored]
    public string LayerMask
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            SetLayerMask();
        }
    } = "GUI";

    /// <summary>Marks the top or left edge of the visible part of the list.</summary>
    public Transform? BeginClippingPoint { get => _beginClippingPoint; set => _beginClippingPoint = value; }
    /// <summary>Marks the bottom or right edge of the visible part of the list.</summary>
    public Transform? EndClippingPoint { get => _endClippingPoint; set => _endClippingPoint = value; }

    /// <summary>
    /// Position of the selected item. By default, halfway between <see cref="BeginClippingPoint"/> and
    /// <see cref="EndClippingPoint"/>.
    /// </summary>
    public Transform? CenterPoint
    {
        get
        {
            if (_centerPoint == null && BeginClippingPoint is { } begin && EndClippingPoint is { } end)
            {
                _centerPoint = Objects.New("CenterPoint", begin.Parent).Transform;
                _centerPoint.Position = (begin.Position + end.Position) / 2;
            }
            return _centerPoint;
        }
        set => _centerPoint = value;
    }

    public SceneObject? ItemContainersParent
    {
        get
        {
            if (_itemContainersParent == null) _itemContainersParent = Objects.New("ItemContainer", Transform);
            return _itemContainersParent;
        }
        set => _itemContainersParent = value;
    }

    public ScrollAxis Axis => new(IsVertical);
    public virtual bool IsScrollingMomentum => false;
    public virtual bool IsItemControllerMoved => false;
    public virtual bool IsItemContainerDragged => false;

    // ---- Lifecycle ----

    protected override void OnWake() => ScrollData = InitialScrollData;

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        // The parent of the containers may be another object, so they would not be destroyed together with this list.
        foreach (var holder in ItemContainers) Objects.Destroy(holder);
        ItemContainers.Clear();
        SFXSelectionItems.Clear();
        (_scrollData, InitialScrollData, _beginClippingPoint, _endClippingPoint) = (null, null, null, null);
    }

    public virtual void Initialize(bool force)
    {
        if (IsInitialized && !force) return;
        IsInitialized = true;
        ClearScrollController();
        CreateItemContainers();
        if (_scrollData != null) _scrollData.Initialization(true);
    }

    /// <summary>The items to show. Setting this property returns the list to its first item.</summary>
    public virtual ScrollData? ScrollData
    {
        get => _scrollData;
        set
        {
            Initialize(false);
            if (value == null) return;
            ClearScrollController();
            _scrollData = value;
            value.Initialization(true);
            AdjustNbItemContainer(-1);
            InitContainers(0, false);
        }
    }

    protected bool HasItems => _scrollData is { ComponentList.Count: > 0 } && _scrollData != null;

    /// <summary>Empties all containers.</summary>
    /// <remarks>Each displayed object returns to its <see cref="ScrollDataItem"/>, as a child object.</remarks>
    public virtual void ClearScrollController()
    {
        foreach (var holder in ItemContainers) RemoveScrollDataItem(ContainerOf(holder));
    }

    // ---- Items ----

    /// <summary>Returns the selected item. In this class, each container shows the item with the same index.</summary>
    public virtual ScrollDataItem? GetSelectedComponent()
    {
        Initialize(false);
        if (SelectedIndex == -1) FindSelectedComponent();
        bool isValid = HasItems && SelectedIndex >= 0 && SelectedIndex < _scrollData!.ComponentList.Count;
        return isValid ? _scrollData!.ComponentList[SelectedIndex] : null;
    }

    public virtual void FindSelectedComponent() => SelectedIndex = 0;

    /// <summary>Returns 0 if there is no such item.</summary>
    public int GetItemIndexByItemId(string itemId) =>
        _scrollData == null ? 0 : Math.Max(0, _scrollData.GetIndex(itemId));

    /// <summary>Returns 0 if there is no such item.</summary>
    public int GetItemIndexByScrollDataItem(ScrollDataItem item) =>
        _scrollData == null ? 0 : Math.Max(0, _scrollData.ComponentList.IndexOf(item));

    /// <summary>Scrolls a looping list once through all items, back to where it began.</summary>
    /// <remarks>Only works with <see cref="ScrollItemBehaviour.Momentum"/>.</remarks>
    public virtual void Scroll360Momentum() { }
    public virtual void SnapToItem(int index) { }
    public virtual void SnapToItem(string name) { }

    protected virtual void InitContainers(int startItemIndex, bool isSnapping)
    {
        EnableItemContainers(true);
        if (!HasItems) return;
        SelectedIndex = -1;
        UpdateAllContainerImages(startItemIndex);
        AdjustItemContainerPosition();
        FindSelectedComponent();
    }

    protected virtual void AdjustItemContainerPosition() { }

    /// <summary>Displays an item in each container.</summary>
    /// <remarks>Scrolling lists begin with the item <paramref name="startIndex"/>.</remarks>
    public virtual void UpdateAllContainerImages(int startIndex)
    {
        for (int i = 0; i < ItemContainers.Count; i++) UpdateContainerImage(i);
    }

    /// <summary>Displays the right item in a container.</summary>
    /// <param name="index">Index of the container.</param>
    public virtual void UpdateContainerImage(int index)
    {
        if (HasItems && index < _scrollData!.ComponentList.Count)
            Show(index, _scrollData.ComponentList[index], isSized: FixedColliderSize.LengthSquared() >= 1e-10f);
    }

    protected void Show(int containerIndex, ScrollDataItem item, bool isSized)
    {
        var holder = ItemContainers[containerIndex];
        var container = ContainerOf(holder);
        container.AssignItemAsScrollDataItemChild();
        SwapItemContainerData(holder, container, item);
        UpdateItemContainerData(container, item);
        if (isSized) AdjustItemObjectsColliderSize(holder, item);
    }

    protected virtual void SwapItemContainerData(
        SceneObject itemObj, ItemContainer currentItemContainer, ScrollDataItem? dataItem)
    {
        if (dataItem == null || _scrollData == null) return;
        if (currentItemContainer.ScrollDataItem is { ToBeDisplayed: { } shown } old && old != null)
        {
            // Hide the previous item, unless another container already shows it.
            bool isInContainer = shown == null || shown.Transform.Parent != old.Transform;
            if (!isInContainer) _scrollData.SetComponentVisible(old, false);
        }
        if (dataItem.ToBeDisplayed == null) return;
        dataItem.ToBeDisplayed.Transform.SetParent(itemObj.Transform);
        dataItem.ToBeDisplayed.Transform.LocalPosition = Vector3.Zero;
        _scrollData.SetComponentVisible(dataItem, dataItem.ShowInTray);
    }

    protected virtual void UpdateItemContainerData(ItemContainer? container, ScrollDataItem? item)
    {
        if (container == null) return;
        (container.ScrollDataItem, container.Item) = (item, item?.ToBeDisplayed);
        if (item == null) return;
        container.ItemID = item.ItemID;
        container.DetectButtons = DetectButtonsInItemContainer;
        container.SfxTouchBegin = item.SfxTouchBegin;
        container.SfxTouchEnded = item.SfxTouchEnded;
        container.SfxTap = item.SfxTap;
    }

    protected virtual void RemoveScrollDataItem(ItemContainer? container)
    {
        if (container != null) container.Release();
    }

    protected virtual void PlayRandomSelectionSFX()
    {
        if (SFXSelectionItems.Count > 0) AudioManager.Instance.PlaySFX(Dice.Pick(SFXSelectionItems));
    }

    // ---- Containers ----

    protected static ItemContainer ContainerOf(SceneObject holder) => holder.Need<ItemContainer>();

    protected virtual void CreateItemContainers()
    {
        foreach (var holder in ItemContainers) DestroyContainer(holder);
        ItemContainers.Clear();
        NbItemContainer = Math.Max(0, NbItemContainer);
        IncreaseContainerSize(NbItemContainer);
    }

    protected virtual void CreateItemContainer(string name)
    {
        var container = Objects.New(name, ItemContainersParent!.Transform).Add<ItemContainer>();
        container.MoveThreshold = MoveThreshold;
        Adopt(container);
    }

    /// <summary>
    /// Applies the settings that are the same for all types of containers, and adds the container to the list.
    /// </summary>
    protected void Adopt(ItemContainer container)
    {
        (container.IsVertical, container.ScrollController) = (IsVertical, this);
        (container.TouchPriority, container.HandleMultipleTouch) = (TouchPriority, HandleMultipleTouch);
        container.Object.Add<BoxCollider>();
        ItemContainers.Add(container.Object);
    }

    public virtual void EnableItemContainers(bool isEnabled)
    {
        foreach (var holder in ItemContainers) holder.SetActive(isEnabled);
    }

    /// <summary>Adds missing containers, or removes containers for which there is no item.</summary>
    /// <param name="count">The new number of containers, or -1 to keep the current number.</param>
    public virtual void AdjustNbItemContainer(int count)
    {
        if (_scrollData == null) return;
        _scrollData.ComponentList.RemoveAll(static item => item == null);      // a destroyed item is equal to null
        int items = _scrollData.ComponentList.Count;
        int wanted = Math.Min(items, Math.Max(NbItemContainer, CountVisibleItems()));
        // If there are too many or too few containers for the items, this call only corrects their number, and ignores
        // the requested count.
        if (items < ItemContainers.Count) ReduceContainerSize(items);
        else if (ItemContainers.Count < wanted) IncreaseContainerSize(wanted);
        else if (count >= 0)
        {
            AdjustContainerSize(count);
            NbItemContainer = count;
        }
    }

    /// <summary>Returns how many items can be visible at the same time, or 0 if this is unknown.</summary>
    protected virtual int CountVisibleItems() => 0;

    protected virtual void AdjustContainerSize(int count)
    {
        if (count < ItemContainers.Count) ReduceContainerSize(count);
        else if (count > ItemContainers.Count) IncreaseContainerSize(count);
    }

    protected virtual void ReduceContainerSize(int count)
    {
        for (int i = ItemContainers.Count - 1; i >= count; i--)
        {
            RemoveScrollDataItem(ContainerOf(ItemContainers[i]));
            DestroyContainer(ItemContainers[i]);
            ItemContainers.RemoveAt(i);
        }
    }

    protected virtual void IncreaseContainerSize(int count)
    {
        for (int i = ItemContainers.Count; i < count; i++) CreateItemContainer("ItemContainer" + i);
        SetLayerMask();
    }

    protected virtual void SetLayerMask()
    {
        if (string.IsNullOrEmpty(LayerMask) || Layers.Find(LayerMask) is not (>= 0 and var layer)) return;
        foreach (var holder in ItemContainers) holder.Layer = layer;
    }

    /// <summary>
    /// Destroys a container. It still exists until the end of the frame, so it is deactivated immediately in order not
    /// to receive touches.
    /// </summary>
    private static void DestroyContainer(SceneObject holder)
    {
        holder.SetActive(false);
        Objects.Destroy(holder);
    }

    // ---- Sizes ----

    protected virtual void AdjustItemObjectsColliderSize(SceneObject itemObj, ScrollDataItem dataItem)
    {
        if (!itemObj.TryGet(out BoxCollider? box)) return;
        var (size, center) = (box.Size, box.Center);
        GetScrollDataItemColliderInfo(dataItem, dataItem.ToBeDisplayed, ref size, ref center);
        (box.Size, box.Center) = (size, center);
    }

    /// <summary>
    /// Determines the size of an item: from its collider, otherwise from the box collider or the renderers of the
    /// displayed object.
    /// </summary>
    protected virtual void GetScrollDataItemColliderInfo(
        ScrollDataItem? dataItem,
        SceneObject? toBeDisplayed,
        ref Vector3 colliderSize,
        ref Vector3 colliderCenter)
    {
        var size = colliderSize;
        var collider = dataItem.OrNull()?.ItemCollider;
        var bounds = collider == null ? default : BoundsOf(collider);
        if (collider != null && bounds.Size != Vector3.Zero)
        {
            size = ApplyFixedSize(bounds.Size with { Z = size.Z });
            colliderCenter = collider is BoxCollider box ? box.Center : bounds.Center - collider.Transform.Position;
        }
        else if (toBeDisplayed != null && toBeDisplayed.TryGet(out BoxCollider? box))
        {
            size = ApplyFixedSize((box.Size * box.Transform.LocalScale) with { Z = size.Z });
            colliderCenter = box.Center;
        }
        else if (toBeDisplayed != null)
        {
            size = Vector3.Zero;
            _renderers.Clear();
            toBeDisplayed.AllInChildren(_renderers, inactive: true);
            foreach (var renderer in _renderers) size = Vector3.Max(size, renderer.WorldBounds.Size with { Z = 0 });
            size = ApplyFixedSize(size);
        }
        colliderSize = dataItem is { ShowInTray: false } ? new(0, 0, colliderSize.Z) : size;
    }

    private Vector3 ApplyFixedSize(Vector3 size)
    {
        if (FixedColliderSize.X > 0) size.X = FixedColliderSize.X;
        if (FixedColliderSize.Y > 0) size.Y = FixedColliderSize.Y;
        return size;
    }

    /// <summary>
    /// Returns the bounds of a collider. If its object is inactive, the result is correct for a box, but empty for any
    /// other shape.
    /// </summary>
    private protected static Box BoundsOf(Collider collider)
    {
        if (collider is not BoxCollider box) return collider.Bounds;
        return new Box(box.Center, Vector3.Abs(box.Size)).Transformed(box.Transform.LocalToWorld);
    }

    // ---- Touches ----

    protected virtual void HandleItemContainerTouchEvents(ItemContainer container, object? argument)
    {
        if (argument is UIButton button)
        {
            if (LogButtonEvents && button.ButtonComponentState == ButtonComponentState.ButtonFire)
                KestryTelemetry.LogEvent(container.ItemID);
            OnItemContainerButtonClick(button);
        }
        else if (container.TouchState == ItemContainerTouchStates.TouchStart) OnItemContainerTouchStart(container);
        else if (container.TouchState == ItemContainerTouchStates.TouchMove) OnItemContainerTouchMoved(container);
        else if (container.TouchState == ItemContainerTouchStates.TouchEnd) OnItemContainerTouchEnd(container);
    }

    protected virtual void OnItemContainerTouchStart(ItemContainer container) { }
    protected virtual void OnItemContainerTouchMoved(ItemContainer container) { }
    protected virtual void OnItemContainerTouchEnd(ItemContainer container) { }
    protected virtual void OnItemContainerButtonClick(UIButton button) => NotifyObservers(button);

    /// <summary>Returns true to claim the touch for the list.</summary>
    public virtual bool OnTouchStart(ScrollTouchController touch) => false;
    public virtual void OnTouchMoved(ScrollTouchController touch) { }
    public virtual void OnTouchEnd(ScrollTouchController touch) { }
}
