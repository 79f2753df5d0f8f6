namespace Kestry.UI.Scrollers;

/// <summary>The items of a list, in their order. One of them can be highlighted.</summary>
public class ScrollData : Component
{
    [Authored] public List<ScrollDataItem> ComponentList { get; set; } = [];
    /// <summary>Whether to fill the list with all items below this object.</summary>
    [Authored] public bool AutoFeedComponentList { get; set; } = true;
    [Authored] public bool ShouldSortComponentList { get; set; } = true;
    [Authored] public string? HighlightedItemId { get; set; }
    public bool IsInitialized { get; private set; }

    protected override void OnWake() => Initialization(false);
    protected override void OnDestroyed() => ComponentList = [];

    public virtual void Initialization(bool force)
    {
        if (IsInitialized && !force) return;
        if (AutoFeedComponentList)
        {
            ComponentList.Clear();
            FeedComponentList();
        }
        foreach (var item in ComponentList) SetComponentVisible(item, false);
        IsInitialized = true;
    }

    public virtual void FeedComponentList()
    {
        RefreshComponentList();
        if (!ShouldSortComponentList) return;
        // A stable sort: items with equal names keep their order.
        var sorted = ComponentList.Order(Comparer<ScrollDataItem>.Create(static (a, b) => a.CompareTo(b))).ToList();
        ComponentList.Clear();
        ComponentList.AddRange(sorted);
    }

    public virtual void RefreshComponentList()
    {
        ComponentList.Clear();
        Object.AllInChildren(ComponentList, inactive: true);
    }

    // ---- Items ----

    /// <summary>Returns -1 if there is no such item.</summary>
    public virtual int GetIndex(string? itemId)
    {
        for (int i = 0; i < ComponentList.Count; i++)
            if (ComponentList[i].ItemID == itemId) return i;
        return -1;
    }

    public ScrollDataItem? GetScrollDataItemItemByItemID(string? itemId) =>
        GetIndex(itemId) is >= 0 and var index ? ComponentList[index] : null;

    /// <summary>
    /// Inserts an item after another one, or at the beginning if <paramref name="previous"/> is null. If the list
    /// already contains the item, it is moved there.
    /// </summary>
    public virtual void InsertAfter(ScrollDataItem? item, ScrollDataItem? previous)
    {
        if (item == null || item == previous) return;
        ComponentList.Remove(item);
        ComponentList.Insert(previous == null ? 0 : GetIndex(previous.ItemID) + 1, item);
    }

    /// <summary>
    /// Inserts an item before another one, or at the end if <paramref name="next"/> is null. If the list already
    /// contains the item, it is moved there.
    /// </summary>
    public virtual void InsertBefore(ScrollDataItem? item, ScrollDataItem? next)
    {
        if (item == null || item == next) return;
        ComponentList.Remove(item);
        int index = next == null ? -1 : GetIndex(next.ItemID);
        ComponentList.Insert(index < 0 ? ComponentList.Count : index, item);
    }

    public virtual void SetComponentVisible(ScrollDataItem? item, bool visible)
    {
        if (item == null || item.ToBeDisplayed == null) return;
        item.ToBeDisplayed.SetActive(visible);
        if (!string.IsNullOrEmpty(HighlightedItemId) && item.ItemID == HighlightedItemId) HighlightData(item);
        else UnhighlightData(item);
    }

    // ---- Highlighting ----

    public virtual void HighlightItem(string? itemId)
    {
        if (string.IsNullOrEmpty(itemId) || itemId == HighlightedItemId) return;
        HighlightedItemId = itemId;
        foreach (var item in ComponentList)
            if (!IsShown(item)) continue;
            else if (item.ItemID == itemId) HighlightData(item);
            else UnhighlightData(item);
    }

    public virtual void UnHighlightItem()
    {
        if (!string.IsNullOrEmpty(HighlightedItemId))
            foreach (var item in ComponentList)
                if (IsShown(item) && item.ItemID == HighlightedItemId) UnhighlightData(item);
        HighlightedItemId = null;
    }

    protected virtual void HighlightData(ScrollDataItem item) => item.HighlightItem(true);
    protected virtual void UnhighlightData(ScrollDataItem item) => item.HighlightItem(false);

    private static bool IsShown(ScrollDataItem item) =>
        item.ToBeDisplayed is { ActiveInHierarchy: true } shown && shown != null;
}
