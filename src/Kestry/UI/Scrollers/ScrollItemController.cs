using Kestry.Patterns.Observer;
using Kestry.UI.Scrollers.Behaviours;

namespace Kestry.UI.Scrollers;

public enum ScrollItemBehaviour { Standard, Momentum, Oneslide, Custom }

/// <summary>Events that a <see cref="ScrollItemController"/> sends to its observers.</summary>
public enum ScrollItemNotifyState { ItemSelected, ItemSnapped, ScrollFinished, ScrollStarted }

/// <summary>A list that scrolls. The item that is closest to the centre is selected.</summary>
/// <remarks>Each <see cref="ItemContainer"/> shows an item. A <see cref="ScrollBehaviour"/> moves them.</remarks>
public class ScrollItemController : BaseItemController
{
    // As a fraction of the view length. A smaller change causes no new layout.
    private const float ViewLengthTolerance = 1e-4f;

    // Boxed only once, so that a notification doesn't allocate memory.
    private static readonly object[] s_boxedStates = [.. Enum.GetValues<ScrollItemNotifyState>().Cast<object>()];

    private ScrollBehaviour? _behaviour;
    private float _lastClippingDistance;                     // in the last frame; changes when the window is resized
    private float _layoutViewLength;                         // at the last layout
    // The item that was selected before a new layout, or -1. Observers are not notified of it again.
    private int _unreportedItem = -1;

    /// <summary>A touch that moves at a larger angle to the scroll axis doesn't scroll the list.</summary>
    [Authored] public float MaxScrollableAngleInDegrees { get; set; } = 30;
    public float MaxScrollableAngleRatio { get; private set; }
    /// <summary>Index of the item that was selected before the current one.</summary>
    public int PreviousDataItemIndex { get; set; }
    public int CurrentDataItemIndex { get; set; }
    /// <summary>For each container, the index of the item that it shows.</summary>
    public int[] ScrollItemReferenceIndex { get; private set; } = [];
    /// <summary>
    /// The offset of each container from the position of the whole list. The list's position is
    /// <see cref="ScrollBehaviour.PreviousPosition"/>.
    /// </summary>
    public Vector3[] ScrollItemContainersOffset { get; private set; } = [];
    /// <summary>Gap between two items in the current layout, in world units.</summary>
    public float PaddingPerItem { get; set; }
    [Authored] public bool IsLoopable { get; set; }
    /// <summary>Whether the selected item moves to the centre after each scroll.</summary>
    [Authored] public bool SnapItems { get; set; }
    [Authored] public ScrollItemBehaviour ScrollBehaviourType { get; set; }
    /// <remarks>Has no effect.</remarks>
    [Authored] public bool ForceAlignToCenter { get; set; }
    /// <inheritdoc cref="OneSlideScrollBehaviour.AreLimitItemsCentered"/>
    [Authored] public bool AreLimitItemsCentered { get; set; }
    /// <summary>Whether all gaps are fixed, and each container is as large as its item.</summary>
    [Authored] public bool UseFixedSpacing { get; set; } = true;
    /// <summary>Whether the items are spread evenly over the view if all of them fit into it.</summary>
    [Authored] public bool EvenlySpaceNonScrollable { get; set; } = true;

    /// <summary>Default speed of automatic scrolling, in world units per second.</summary>
    [Authored]
    public float ScrollVelocity
    {
        get;
        set
        {
            field = Math.Abs(value);
            if (_behaviour is { } behaviour) behaviour.ScrollVelocity = field;
        }
    } = 1136;

    /// <summary>Speed at which the selected item moves to the centre. At 0, it is placed there immediately.</summary>
    [Authored]
    public float SnapSpeed
    {
        get;
        set
        {
            field = Math.Max(0, value);
            if (_behaviour is { } behaviour) behaviour.SnapSpeed = field;
        }
    }

    /// <inheritdoc cref="MomentumScrollBehaviour.Decceleration"/>
    [Authored]
    public float Decceleration
    {
        get;
        set
        {
            field = Math.Abs(value);
            if (_behaviour is MomentumScrollBehaviour momentum) momentum.Decceleration = field;
        }
    } = 5000;

    /// <inheritdoc cref="MomentumScrollBehaviour.IgnoreTapOnScrollingMomentum"/>
    [Authored]
    public bool IgnoreTapOnScrollingMomentum
    {
        get;
        set
        {
            field = value;
            if (_behaviour is MomentumScrollBehaviour momentum) momentum.IgnoreTapOnScrollingMomentum = value;
        }
    }

    /// <inheritdoc cref="OneSlideScrollBehaviour.VelocityThreshold"/>
    [Authored]
    public float VelocityThreshold
    {
        get;
        set
        {
            field = Math.Abs(value);
            if (_behaviour is OneSlideScrollBehaviour slide) slide.VelocityThreshold = field;
        }
    } = 1136;

    /// <inheritdoc cref="OneSlideScrollBehaviour.ScrollThreshold"/>
    [Authored]
    public float ScrollThreshold
    {
        get;
        set
        {
            field = Math.Clamp(
                value,
                OneSlideScrollBehaviour.MinScrollThreshold,
                OneSlideScrollBehaviour.MaxScrollThreshold);
            if (_behaviour is OneSlideScrollBehaviour slide) slide.ScrollThreshold = field;
        }
    } = 0.25f;

    public ScrollBehaviour? CurrentScrollBehaviour
    {
        get => _behaviour;
        set
        {
            _behaviour = value;
            ScrollBehaviourType = ScrollItemBehaviour.Custom;
            if (!IsInitialized) return;
            InitBehaviour();
            if (!HasItems) return;
            DetectIsScrollable();
            // The new ScrollBehaviour continues at the current position of the list.
            ResetScrollItemContainerOffset();
        }
    }

    public bool IsScrolling => _behaviour is { IsScrolling: true };
    public bool IsScrollable => _behaviour is { IsScrollable: true };
    public override bool IsItemControllerMoved => _behaviour is { IsScrollControllerMoved: true };
    public override bool IsItemContainerDragged => _behaviour is { IsItemContainerDragged: true };
    public override bool IsScrollingMomentum => _behaviour is MomentumScrollBehaviour { IsScrollingMomentum: true };

    /// <summary>Length of the view, in the local space of its containers. NaN while the scale is 0.</summary>
    /// <remarks>An opening animation that scales the view does not change this, so no new layout is needed.</remarks>
    private float ViewLength => ItemContainers is [var first, ..] && first != null
        ? ClippingDistance / Axis.LengthOf(first.Transform.Parent!.WorldScale)
        : ClippingDistance;

    internal float ClippingDistance => BeginClippingPoint is { } begin && EndClippingPoint is { } end
        ? Vector3.Distance(begin.Position, end.Position)
        : 0;

    // ---- Lifecycle ----

    public override void Initialize(bool force)
    {
        if (IsInitialized && !force) return;
        base.Initialize(force);
        InitBehaviour();
        MaxScrollableAngleRatio = MathF.Tan(MaxScrollableAngleInDegrees * MathF.PI / 180);
    }

    protected virtual void InitBehaviour()
    {
        switch (ScrollBehaviourType)
        {
            case ScrollItemBehaviour.Standard: _behaviour = new ScrollBehaviour(this); break;
            case ScrollItemBehaviour.Momentum: _behaviour = new MomentumScrollBehaviour(this); break;
            case ScrollItemBehaviour.Oneslide: _behaviour = new OneSlideScrollBehaviour(this); break;
            default: _behaviour?.Initialize(this); break;
        }
    }

    protected override void Update()
    {
        float length = ClippingDistance;
        // An opening animation changes the size of the view in each frame.
        bool isStable = length > 0 && length == _lastClippingDistance && !IsScrolling && !IsItemControllerMoved;
        if (isStable && HasItems && ItemContainers.Count > 0 && IsLayoutOutdated()) UpdateLayout();
        _lastClippingDistance = length;
        _behaviour?.Update();
    }

    private bool IsLayoutOutdated()
    {
        bool isUpToDate = Math.Abs(ViewLength - _layoutViewLength) <= _layoutViewLength * ViewLengthTolerance;
        // Also true if one of the lengths is NaN.
        return !isUpToDate;
    }

    private void UpdateLayout()
    {
        _unreportedItem = GetSelectedComponentIndex();
        LayOut(GetAlignedItem());
        _unreportedItem = -1;
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        _behaviour = null;
        ScrollItemContainersOffset = [];
        ScrollItemReferenceIndex = [];
    }

    public override void ClearScrollController()
    {
        _behaviour?.ResetScrollState();
        base.ClearScrollController();
    }

    /// <summary>Lays out the list again, beginning with its first item.</summary>
    public virtual void ResetScrollController()
    {
        Initialize(false);
        if (ScrollData != null) LayOut(0);
    }

    private void LayOut(int item)
    {
        ClearScrollController();
        AdjustNbItemContainer(-1);
        InitContainers(item, true);
    }

    protected override void ReduceContainerSize(int count)
    {
        base.ReduceContainerSize(count);
        FitArrays();
    }

    protected override void IncreaseContainerSize(int count)
    {
        base.IncreaseContainerSize(count);
        FitArrays();
    }

    private void FitArrays()
    {
        var offsets = ScrollItemContainersOffset;
        Array.Resize(ref offsets, ItemContainers.Count);
        ScrollItemContainersOffset = offsets;

        int[] references = ScrollItemReferenceIndex;
        Array.Resize(ref references, ItemContainers.Count);
        ScrollItemReferenceIndex = references;
    }

    /// <summary>Replaces a container in the list with another one.</summary>
    /// <remarks>When a container is dragged out of the list, its copy takes its place.</remarks>
    public virtual void UpdateItemContainersList(ref SceneObject newContainerObj, ref SceneObject oldContainerObj)
    {
        Initialize(false);
        for (int i = 0; i < ItemContainers.Count; i++)
            if (ItemContainers[i] == oldContainerObj) ItemContainers[i] = newContainerObj;
    }

    internal void Notify(ScrollItemNotifyState state) => NotifyObservers(s_boxedStates[(int)state]);

    // ---- Selection ----

    protected int SelectedReference => SelectedIndex >= 0 && SelectedIndex < ScrollItemReferenceIndex.Length
        ? ScrollItemReferenceIndex[SelectedIndex]
        : -1;

    private bool IsItem(int index) => HasItems && index >= 0 && index < ScrollData!.ComponentList.Count;

    public override ScrollDataItem? GetSelectedComponent()
    {
        Initialize(false);
        int index = GetSelectedComponentIndex();
        return IsItem(index) ? ScrollData!.ComponentList[index] : null;
    }

    /// <summary>Returns -1 if no item is selected.</summary>
    public virtual int GetSelectedComponentIndex()
    {
        if (SelectedIndex == -1) FindSelectedComponent();
        return SelectedReference;
    }

    /// <summary>Selects the container that is closest to the centre.</summary>
    /// <remarks>If its item was not selected before, notifies the observers and plays a sound.</remarks>
    public override void FindSelectedComponent()
    {
        if (CenterPoint is not { } center || ItemContainers.Count == 0 || !HasItems) return;
        int before = SelectedIndex;
        int nearest = Math.Clamp(SelectedIndex, 0, ItemContainers.Count - 1);
        float middle = Axis.Along(center.Position);
        for (int i = 0; i < ItemContainers.Count; i++)
            if (DistanceOf(i) < DistanceOf(nearest)) nearest = i;
        SelectedIndex = nearest;
        if (nearest == before) return;
        before = Math.Clamp(before, 0, ItemContainers.Count - 1);
        CurrentDataItemIndex = ScrollData!.GetIndex(ContainerOf(ItemContainers[nearest]).ItemID);
        PreviousDataItemIndex = ScrollData.GetIndex(ContainerOf(ItemContainers[before]).ItemID);
        // Observers are not notified if a new layout selects the first container, or the same item as before.
        if (nearest == before || SelectedReference == _unreportedItem) return;
        Notify(ScrollItemNotifyState.ItemSelected);
        PlayRandomSelectionSFX();

        float DistanceOf(int container) => Math.Abs(AlongOf(container) - middle);
    }

    /// <summary>Returns twice the length of the selected item, plus one gap.</summary>
    /// <remarks><see cref="ScrollThreshold"/> is a fraction of this length.</remarks>
    public virtual float GetSelectedItemSpace()
    {
        if (SelectedIndex < 0 || SelectedIndex >= ItemContainers.Count) return 0;
        var bounds = BoundsOf(SelectedIndex);
        var shift = Axis.LengthOf(ItemContainers[SelectedIndex].Transform.Position - bounds.Center);
        return (Axis.LengthOf(bounds.Size) + shift + PaddingPerItem / 2) * 2;
    }

    /// <summary>Returns the item that keeps its place when the list is laid out again.</summary>
    /// <remarks>This is the item at the beginning of the view, or the selected one.</remarks>
    private int GetAlignedItem()
    {
        if (!FirstItemAtBegin) return GetSelectedComponentIndex();
        int container = Enumerable.Range(0, ItemContainers.Count).MinBy(DistanceToBegin);
        return ScrollItemReferenceIndex[container];
    }

    private float DistanceToBegin(int container)
    {
        var bounds = BoundsOf(container);
        float begin = Axis.Along(BeginClippingPoint!.Position) - PaddingPerItem;
        return Math.Abs(begin - Axis.LengthOf(bounds.Extents) - Axis.Along(bounds.Center));
    }

    /// <summary>Returns 0 if no container shows the item.</summary>
    public virtual int GetItemContainerIndex(int dataIndex) =>
        Math.Max(0, Array.IndexOf(ScrollItemReferenceIndex, dataIndex));

    public virtual int GetPreviousIndex(int index) => index <= 0 ? ItemContainers.Count - 1 : index - 1;
    public virtual int GetNextIndex(int index) => index + 1 >= ItemContainers.Count ? 0 : index + 1;

    public virtual int GetPreviousDataIndex(int index) =>
        index - 1 < 0 && ScrollData != null ? ScrollData.ComponentList.Count - 1 : index - 1;

    public virtual int GetNextDataIndex(int index) =>
        ScrollData == null || index + 1 >= ScrollData.ComponentList.Count ? 0 : index + 1;

    public virtual int GetTopIndex() => Outermost(1);
    public virtual int GetBottomIndex() => Outermost(-1);

    private int Outermost(int direction)
    {
        int outermost = 0;
        for (int i = 1; i < ItemContainers.Count; i++)
            if (AlongOf(i) * direction > AlongOf(outermost) * direction) outermost = i;
        return outermost;
    }

    public List<SceneObject> GetItemContainersBefore(Vector3 position) =>
        ItemContainers.FindAll(holder => Axis.Along(holder.Transform.Position) > Axis.Along(position));

    public List<SceneObject> GetItemContainersAfter(Vector3 position) =>
        ItemContainers.FindAll(holder => Axis.Along(holder.Transform.Position) < Axis.Along(position));

    public SceneObject? GetItemContainerBefore(Vector3 position, string excludedId) =>
        Nearest(GetItemContainersBefore(position), position, excludedId);

    public SceneObject? GetItemContainerAfter(Vector3 position, string excludedId) =>
        Nearest(GetItemContainersAfter(position), position, excludedId);

    private SceneObject? Nearest(List<SceneObject> containers, Vector3 position, string excludedId) =>
        containers
            .Where(holder => ContainerOf(holder).ItemID != excludedId)
            .MinBy(holder => Math.Abs(Axis.Along(holder.Transform.Position - position)));

    // ---- Scrolling ----

    public virtual bool CanScrollToIndex(int index) =>
        HasItems && ItemContainers.Count > 1 && (IsLoopable || IsItem(index));

    /// <param name="scrollToClosest">Whether a looping list scrolls in the shorter direction.</param>
    /// <param name="ignoreCurrentIndex">Whether a looping list makes a full turn to the selected item.</param>
    public virtual void ScrollTo(float velocity, int index, bool scrollToClosest, bool ignoreCurrentIndex)
    {
        if (CanScrollToIndex(index)) _behaviour?.ScrollTo(velocity, index, scrollToClosest, ignoreCurrentIndex);
    }

    public virtual void ScrollTo(float velocity, string name, bool scrollToClosest, bool ignoreCurrentIndex)
    {
        if (ScrollData != null && ScrollData.GetIndex(name) is >= 0 and var index)
            ScrollTo(velocity, index, scrollToClosest, ignoreCurrentIndex);
        else
            Log.Warning("Invalid index to scroll to");
    }

    public virtual void ScrollToNext() => ScrollBy(1);
    public virtual void ScrollToPrevious() => ScrollBy(-1);
    public virtual void ScrollToNearest() => ScrollBy(0);

    private void ScrollBy(int items)
    {
        if (SelectedReference < 0) FindSelectedComponent();
        if (SelectedReference >= 0) ScrollTo(ScrollVelocity, SelectedReference + items, true, false);
    }

    /// <summary>Moves to an item without an animation.</summary>
    public override void SnapToItem(int index)
    {
        Initialize(false);
        if (IsItem(index)) LayOut(index);
    }

    public override void SnapToItem(string name)
    {
        if (ScrollData != null && ScrollData.GetIndex(name) is >= 0 and var index) SnapToItem(index);
        else Log.Warning("SnapToItem: Invalid index to snap to, requested name was: " + name);
    }

    /// <summary>Keeps a looping list scrolling until it is stopped.</summary>
    public virtual void ScrollLoop(float velocity, bool upward)
    {
        if (IsLoopable) _behaviour?.ScrollLoop(velocity == 0 ? ScrollVelocity : Math.Abs(velocity), upward);
    }

    public virtual void StopScroll() => _behaviour?.StopScroll();
    public override void Scroll360Momentum() => (_behaviour as MomentumScrollBehaviour)?.Scroll360();

    // ---- Layout ----

    internal float AlongOf(int container) => Axis.Along(ItemContainers[container].Transform.Position);
    internal Box BoundsOf(int container) => BoundsOf(ItemContainers[container].Need<BoxCollider>());

    protected override void InitContainers(int startItemIndex, bool isSnapping)
    {
        _layoutViewLength = ViewLength;
        EnableItemContainers(true);
        if (!HasItems) return;
        SelectedIndex = -1;
        UpdateAllContainerImages(startItemIndex);
        AssignPadding();
        DetectIsScrollable();
        if (!IsScrollable && EvenlySpaceNonScrollable) PaddingPerItem = GetFreeSpace() / (ItemContainers.Count + 1);
        AdjustItemContainerPosition();
        _behaviour?.Initialize(this);
        _behaviour?.ResetBounds();
        CenterItemContainers(startItemIndex);
        ResetScrollItemContainerOffset();
        FindSelectedComponent();
    }

    protected virtual void AssignPadding() =>
        PaddingPerItem = UseFixedSpacing ? FixedPadding : GetFreeSpace() / Math.Max(1, ShownCount);

    private float GetFreeSpace() => ClippingDistance - GetTotalColliderSpace();
    private int ShownCount => ScrollData!.ComponentList.Count(static item => item.ShowInTray);

    protected virtual void DetectIsScrollable()
    {
        if (_behaviour is { } behaviour) behaviour.IsScrollable = CalculateScrollerDistance() > ClippingDistance;
    }

    /// <summary>Returns the length of the whole list in world units, including items that are out of view.</summary>
    public virtual float CalculateScrollerDistance()
    {
        if (!HasItems) return 0;
        if (!UseFixedSpacing) return GetTotalColliderSpace() + PaddingPerItem * (ShownCount - 1);
        float distance = 0;
        foreach (var item in ScrollData!.ComponentList) distance += LengthOf(item) + PaddingPerItem;
        return distance;
    }

    /// <summary>Returns the length that an item has while a container shows it, in world units.</summary>
    private float LengthOf(ScrollDataItem item)
    {
        Vector3 size = default, center = default;
        GetScrollDataItemColliderInfo(item, item.ToBeDisplayed, ref size, ref center);
        float scale = ItemContainers.Count == 0 ? 1 : Axis.LengthOf(ItemContainers[0].Transform.WorldScale);
        return Axis.LengthOf(size) * scale;
    }

    /// <summary>Returns how many items fit into the view, plus one at each end that is partly visible.</summary>
    protected override int CountVisibleItems()
    {
        var items = ScrollData!.ComponentList;
        // Without fixed spacing, the gaps are chosen so that all items fit into the view.
        if (!UseFixedSpacing || items.Count == 0) return items.Count;
        float minSpace = items.Min(LengthOf) + FixedPadding;
        return 2 + (int)Math.Min(items.Count, ClippingDistance / minSpace);
    }

    protected virtual float GetTotalColliderSpace()
    {
        float space = 0;
        for (int i = 0; i < ItemContainers.Count; i++)
        {
            var item = ContainerOf(ItemContainers[i]).ScrollDataItem;
            if (item is { ShowInTray: true }) space += Axis.LengthOf(BoundsOf(i).Size);
        }
        return space;
    }

    public override void UpdateAllContainerImages(int startIndex)
    {
        if (!HasItems) return;
        int count = ScrollData!.ComponentList.Count;
        if (!IsLoopable) startIndex = Math.Max(0, Math.Min(startIndex, count - ItemContainers.Count));
        for (int i = 0; i < ItemContainers.Count; i++)
        {
            ScrollItemReferenceIndex[i] = (startIndex + i) % count;
            UpdateContainerImage(i);
        }
    }

    public override void UpdateContainerImage(int index)
    {
        if (!HasItems || index < 0 || index >= ItemContainers.Count) return;
        int item = ScrollItemReferenceIndex[index];
        if (IsItem(item)) Show(index, ScrollData!.ComponentList[item], isSized: UseFixedSpacing);
    }

    /// <summary>Places the containers one after the other, from the beginning of the view on.</summary>
    protected override void AdjustItemContainerPosition()
    {
        if (BeginClippingPoint is not { } begin) return;
        float edge = Axis.Along(begin.Position);
        for (int i = 0; i < ItemContainers.Count; i++)
        {
            float length = Axis.LengthOf(BoundsOf(i).Size);
            Place(i, edge - PaddingPerItem - length / 2);
            edge -= PaddingPerItem + length;
            ScrollItemContainersOffset[i] = ItemContainers[i].Transform.Position;
        }
    }

    /// <summary>Moves a container along the list, so that its centre is at the given coordinate.</summary>
    internal void Place(int container, float center)
    {
        var transform = ItemContainers[container].Transform;
        float along = Axis.Along(transform.Position) + center - Axis.Along(BoundsOf(container).Center);
        transform.Position = Axis.MoveTo(transform.Position, along);
        // At right angles to the list, the position of the container depends on the alignment of its item.
        float shift = Axis.Across(transform.Position - BoundsOf(container).Center);
        float across = GetScrollItemContainerAdjustment(ContainerOf(ItemContainers[container])) + shift;
        transform.LocalPosition = Axis.MoveAcross(transform.LocalPosition, across);
    }

    public float GetScrollItemContainerAdjustment(ItemContainer scrollItemContainer)
    {
        if (scrollItemContainer.ScrollDataItem is not { } item) return 0;
        if (item.Alignment == ScrollDataItemAlignment.Center) return 0;
        var bounds = BoundsOf(scrollItemContainer.Object.Need<BoxCollider>());
        float offset = item.AlignmentPadding + Axis.Across(bounds.Extents);
        return item.Alignment == ScrollDataItemAlignment.LeftOrBottom ? offset : -offset;
    }

    /// <summary>Moves an item to the centre.</summary>
    /// <remarks>
    /// If <see cref="BaseItemController.FirstItemAtBegin"/> is set, moves it as close to the beginning as the length of
    /// the list allows.
    /// </remarks>
    protected virtual void CenterItemContainers(int startingIndex)
    {
        if (_behaviour is not { } behaviour) return;
        if (BeginClippingPoint is not { } begin || CenterPoint is not { } center) return;
        int container = GetItemContainerIndex(startingIndex);
        if (!FirstItemAtBegin)
        {
            Move(Axis.Along(center.Position) - Axis.Along(ScrollItemContainersOffset[container]));
        }
        else if (ScrollData!.ComponentList.Count - startingIndex < ItemContainers.Count)
        {
            float distance = Axis.Along(begin.Position) - AlongOf(container);
            Move(distance - PaddingPerItem - Axis.LengthOf(BoundsOf(container).Extents));
        }
        behaviour.ResetScrollState();

        void Move(float distance)
        {
            var position = Axis.MoveTo(Vector3.Zero, distance);
            if (distance >= 0) behaviour.MoveUpwards(position);
            else behaviour.MoveDownwards(position);
        }
    }

    /// <summary>Defines the current position of the list as 0.</summary>
    /// <remarks>The containers stay where they are, and get new offsets from this position.</remarks>
    protected virtual void ResetScrollItemContainerOffset()
    {
        _behaviour?.ResetScrollPreviousPosition(Vector3.Zero);
        Rebase(Vector3.Zero);
    }

    internal void Rebase(Vector3 position)
    {
        for (int i = 0; i < ItemContainers.Count; i++)
        {
            float offset = AlongOf(i) - Axis.Along(position);
            ScrollItemContainersOffset[i] = Axis.MoveTo(ScrollItemContainersOffset[i], offset);
        }
    }

    // ---- Touches ----

    public override void OnNotify(ISubject subject, object? args)
    {
        if (subject is ItemContainer container) HandleItemContainerTouchEvents(container, args);
    }

    protected override void OnItemContainerTouchStart(ItemContainer container) =>
        _behaviour?.OnItemContainerTouchStart(container);

    protected override void OnItemContainerTouchMoved(ItemContainer container) =>
        _behaviour?.OnItemContainerTouchMoved(container);

    protected override void OnItemContainerTouchEnd(ItemContainer container) =>
        _behaviour?.OnItemContainerTouchEnd(container);

    public override bool OnTouchStart(ScrollTouchController touch) =>
        _behaviour is { } behaviour && behaviour.OnScrollTouchStart(touch);

    public override void OnTouchMoved(ScrollTouchController touch) => _behaviour?.OnScrollTouchMoved(touch);

    public override void OnTouchEnd(ScrollTouchController touch)
    {
        if (_behaviour is { } behaviour && touch.TouchSubState == ScrollTouchSubStates.TouchScroll)
        {
            behaviour.OnScrollTouchEnd(touch);
            return;
        }
        NotifyObservers(touch);
        // The touch has stopped the list, or it was scrolling the list and has left the touch area before it ended.
        bool mustRest = IsItemControllerMoved || _behaviour is { IsInterrupted: true };
        if (mustRest && !IsScrolling) _behaviour?.ComeToRest();
    }
}
