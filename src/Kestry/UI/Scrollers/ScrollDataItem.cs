namespace Kestry.UI.Scrollers;

/// <summary>Where an item lies in its container, across the list.</summary>
public enum ScrollDataItemAlignment { Center, LeftOrBottom, RightOrTop }

/// <summary>One item of a list. What is shown of it hangs below it, hidden, until a container borrows it.</summary>
public class ScrollDataItem : Component, IComparable
{
    [Authored] public SceneObject? ToBeDisplayed;
    /// <summary>Tells how much room it takes; without one, its picture does.</summary>
    [Authored] public Collider? ItemCollider;
    [Authored] public AudioClip? SfxTouchBegin;
    [Authored] public AudioClip? SfxTouchEnded;
    [Authored] public AudioClip? SfxTap;
    [Authored] public ScrollDataItemAlignment Alignment;
    [Authored] public float AlignmentPadding;
    [Authored] private SceneObject? _highlightItem = null;

    [Authored] public virtual string ItemID { get; set; } = "";
    [Authored] public bool ItemIsHighlighted { get; set; }
    /// <summary>Off, it has its place in the list but neither shows nor takes room.</summary>
    [Authored] public bool ShowInTray { get; set; } = true;

    public SceneObject? GetHighlightItem() => _highlightItem;

    public virtual void HighlightItem(bool enable)
    {
        ItemIsHighlighted = enable;
        if (_highlightItem != null) _highlightItem.SetActive(enable);
    }

    /// <summary>By the names of their objects.</summary>
    public virtual int CompareTo(object? obj)
    {
        if (IsMissing(obj)) return 0;
        if (obj is ScrollDataItem other) return string.Compare(Name, other.Name, StringComparison.CurrentCulture);
        Log.Warning("CompareTo: Object is not an ScrollDataItem");
        return 0;
    }
}
