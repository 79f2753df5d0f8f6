using Kestry.Analytics;
using Kestry.Audio;
using Kestry.Patterns.Observer;
using Kestry.TouchInput;
using Kestry.UI.Components;

namespace Kestry.UI.Scrollers;

/// <summary>
/// Shows a list of items in a few containers, which it makes and fills, and passes on what fingers do to them. It does not scroll by itself.
/// </summary>
public class BaseItemController : SubjectObserver
{
    private readonly List<Renderer> _pictures = [];
    private ScrollData? _scrollData;

    [Authored] protected ScrollData? InitialScrollData;
    [Authored] protected Transform? _beginClippingPoint;
    [Authored] protected Transform? _endClippingPoint;
    // Made when they are needed: a template that is copied must not make them.
    [Authored] private Transform? _centerPoint = null;
    [Authored] private SceneObject? _itemContainersParent = null;
    [Authored] protected List<AudioClip> SFXSelectionItems = [];

    /// <summary>The container that is chosen; -1 as long as nobody has looked for it.</summary>
    public int SelectedIndex { get; protected set; } = -1;
    [Authored] public List<SceneObject> ItemContainers { get; private set; } = [];         // a copy gives back what they show, and makes its own
    public bool IsInitialized { get; private set; }
    /// <summary>So many at the most, unless more are seen at once.</summary>
    [Authored] public int NbItemContainer { get; set; } = 10;
    /// <summary>The list begins with its first item at the begin clipping point, not at the centre.</summary>
    [Authored] public bool FirstItemAtBegin { get; set; } = true;
    /// <summary>Where it is above 0 it counts in place of an item's own size.</summary>
    [Authored] public Vector2 FixedColliderSize { get; set; }
    [Authored] public TouchPriority TouchPriority { get; set; } = TouchPriority.Interface6;
    [Authored] public bool HandleMultipleTouch { get; set; } = true;
    [Authored] public virtual bool AllowInputOnControllerMove { get; set; }
    [Authored] public float MoveThreshold { get; set; }
    [Authored] public bool IsVertical { get; set; }
    [Authored] public bool DetectButtonsInItemContainer { get; set; }
    [Authored] public bool LogButtonEvents { get; set; }
    [Authored] public virtual float FixedPadding { get; set; } = 50;

    /// <summary>The layer of all containers.</summary>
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

    public Transform? BeginClippingPoint { get => _beginClippingPoint; set => _beginClippingPoint = value; }
    public Transform? EndClippingPoint { get => _endClippingPoint; set => _endClippingPoint = value; }

    /// <summary>Where the chosen item stands; halfway between the two clipping points if nobody says otherwise.</summary>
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
        get => _itemContainersParent == null ? _itemContainersParent = Objects.New("ItemContainer", Transform) : _itemContainersParent;
        set => _itemContainersParent = value;
    }

    public ScrollAxis Axis => new(IsVertical);
    public virtual bool IsScrollingMomentum => false;
    public virtual bool IsItemControllerMoved => false;
    public virtual bool IsItemContainerDragged => false;

    // ---- Life ----

    protected override void OnWake() => ScrollData = InitialScrollData;

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        foreach (var holder in ItemContainers) Objects.Destroy(holder);        // they may hang elsewhere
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

    /// <summary>What is shown. Set anew, the list begins at its first item.</summary>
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

    /// <summary>Every item gets back what is shown of it.</summary>
    public virtual void ClearScrollController()
    {
        foreach (var holder in ItemContainers) RemoveScrollDataItem(ContainerOf(holder));
    }

    // ---- Items ----

    public virtual ScrollDataItem? GetSelectedComponent()
    {
        Initialize(false);
        if (SelectedIndex == -1) FindSelectedComponent();
        return HasItems && SelectedIndex >= 0 && SelectedIndex < _scrollData!.ComponentList.Count ? _scrollData.ComponentList[SelectedIndex] : null;
    }

    public virtual void FindSelectedComponent() => SelectedIndex = 0;

    /// <summary>0 if there is none.</summary>
    public int GetItemIndexByItemId(string itemId) => _scrollData == null ? 0 : Math.Max(0, _scrollData.GetIndex(itemId));

    /// <summary>0 if there is none.</summary>
    public int GetItemIndexByScrollDataItem(ScrollDataItem item) => _scrollData == null ? 0 : Math.Max(0, _scrollData.ComponentList.IndexOf(item));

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

    public virtual void UpdateAllContainerImages(int startIndex)
    {
        for (int i = 0; i < ItemContainers.Count; i++) UpdateContainerImage(i);
    }

    public virtual void UpdateContainerImage(int index)
    {
        if (HasItems && index < _scrollData!.ComponentList.Count) Show(index, _scrollData.ComponentList[index], isSized: FixedColliderSize.LengthSquared() >= 1e-10f);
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

    protected virtual void SwapItemContainerData(SceneObject itemObj, ItemContainer currentItemContainer, ScrollDataItem? dataItem)
    {
        if (dataItem == null || _scrollData == null) return;
        // Another container may show the old item by now.
        if (currentItemContainer.ScrollDataItem is { ToBeDisplayed: { } shown } old && old != null && shown != null && shown.Transform.Parent == old.Transform)
            _scrollData.SetComponentVisible(old, false);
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
        (container.ItemID, container.DetectButtons) = (item.ItemID, DetectButtonsInItemContainer);
        (container.SfxTouchBegin, container.SfxTouchEnded, container.SfxTap) = (item.SfxTouchBegin, item.SfxTouchEnded, item.SfxTap);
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
        foreach (var holder in ItemContainers) Drop(holder);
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

    /// <summary>What all containers have in common, whatever their kind.</summary>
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

    /// <summary>Fits their number to the items.</summary>
    /// <param name="count">A new number for when there are enough items; -1 leaves it.</param>
    public virtual void AdjustNbItemContainer(int count)
    {
        if (_scrollData == null) return;
        _scrollData.ComponentList.RemoveAll(static item => item == null);      // those that have gone meanwhile
        int items = _scrollData.ComponentList.Count, wanted = Math.Min(items, Math.Max(NbItemContainer, CountVisibleItems()));
        if (items < ItemContainers.Count) ReduceContainerSize(items);
        else if (ItemContainers.Count < wanted) IncreaseContainerSize(wanted);
        else if (count >= 0)
        {
            AdjustContainerSize(count);
            NbItemContainer = count;
        }
    }

    /// <summary>The most items that have room in the view.</summary>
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
            Drop(ItemContainers[i]);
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

    /// <summary>It lives until the end of the frame, but no finger meets it any more.</summary>
    private static void Drop(SceneObject holder)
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

    /// <summary>How much room an item takes: by its collider, or by that of what is shown, or by the pictures.</summary>
    protected virtual void GetScrollDataItemColliderInfo(ScrollDataItem? dataItem, SceneObject? toBeDisplayed, ref Vector3 colliderSize, ref Vector3 colliderCenter)
    {
        var size = colliderSize;
        if (dataItem != null && dataItem.ItemCollider is { } collider && collider != null && BoundsOf(collider) is { Size: var room } bounds && room != Vector3.Zero)
        {
            size = Fix(room with { Z = size.Z });
            colliderCenter = collider is BoxCollider box ? box.Center : bounds.Center - collider.Transform.Position;
        }
        else if (toBeDisplayed != null && toBeDisplayed.TryGet(out BoxCollider? box))
        {
            size = Fix((box.Size * box.Transform.LocalScale) with { Z = size.Z });
            colliderCenter = box.Center;
        }
        else if (toBeDisplayed != null)
        {
            size = Vector3.Zero;
            _pictures.Clear();
            toBeDisplayed.AllInChildren(_pictures, inactive: true);
            foreach (var picture in _pictures) size = Vector3.Max(size, picture.WorldBounds.Size with { Z = 0 });
            size = Fix(size);
        }
        colliderSize = dataItem is { ShowInTray: false } ? new(0, 0, colliderSize.Z) : size;
    }

    private Vector3 Fix(Vector3 size) => new(FixedColliderSize.X > 0 ? FixedColliderSize.X : size.X, FixedColliderSize.Y > 0 ? FixedColliderSize.Y : size.Y, size.Z);

    /// <summary>Also of a box that is hidden, as most items of a list are; another hidden shape has none, and its picture counts.</summary>
    private static Box BoundsOf(Collider collider) =>
        collider is BoxCollider box ? new Box(box.Center, Vector3.Abs(box.Size)).Transformed(box.Transform.LocalToWorld) : collider.Bounds;

    // ---- Fingers ----

    protected virtual void HandleItemContainerTouchEvents(ItemContainer container, object? argument)
    {
        if (argument is UIButton button)
        {
            if (LogButtonEvents && button.ButtonComponentState == ButtonComponentState.ButtonFire) KestryTelemetry.LogEvent(container.ItemID);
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

    /// <summary>True takes the finger for the list.</summary>
    public virtual bool OnTouchStart(ScrollTouchController touch) => false;
    public virtual void OnTouchMoved(ScrollTouchController touch) { }
    public virtual void OnTouchEnd(ScrollTouchController touch) { }
}
