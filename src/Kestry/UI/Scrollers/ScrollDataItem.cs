namespace Kestry.UI.Scrollers;

/// <summary>
/// Which part of an item is aligned with the centre line of the list: its centre or an edge, such as the left one in a
/// vertical list.
/// </summary>
public enum ScrollDataItemAlignment { Center, LeftOrBottom, RightOrTop }

/// <summary>An item of a list, with an object to be displayed.</summary>
/// <remarks>
/// While the item is shown, its object is a child of an <see cref="ItemContainer"/>. The rest of the time, the object
/// is a hidden child of the item.
/// </remarks>
public class ScrollDataItem : Component, IComparable
{
    [Authored] public SceneObject? ToBeDisplayed;
    /// <summary>Determines the size of the item. If null, the size of the displayed object is used.</summary>
    [Authored] public Collider? ItemCollider;
    [Authored] public AudioClip? SfxTouchBegin;
    [Authored] public AudioClip? SfxTouchEnded;
    [Authored] public AudioClip? SfxTap;
    [Authored] public ScrollDataItemAlignment Alignment;
    /// <summary>Distance between the centre line of the list and the aligned edge of the item.</summary>
    /// <remarks>Ignored if the item is centred.</remarks>
    [Authored] public float AlignmentPadding;
    [Authored] private SceneObject? _highlightItem = null;

    [Authored] public virtual string ItemID { get; set; } = "";
    [Authored] public bool ItemIsHighlighted { get; set; }
    /// <summary>If false, the item stays in the list, but is invisible and takes up no space.</summary>
    [Authored] public bool ShowInTray { get; set; } = true;

    public SceneObject? GetHighlightItem() => _highlightItem;

    public virtual void HighlightItem(bool enable)
    {
        ItemIsHighlighted = enable;
        if (_highlightItem != null) _highlightItem.SetActive(enable);
    }

    /// <summary>Compares the names in the alphabetical order of the current culture.</summary>
    /// <remarks>Returns 0 if the other object is not an item.</remarks>
    public virtual int CompareTo(object? obj)
    {
        if (IsMissing(obj)) return 0;
        if (obj is ScrollDataItem other) return string.Compare(Name, other.Name, StringComparison.CurrentCulture);
        Log.Warning("CompareTo: Object is not an ScrollDataItem");
        return 0;
    }
}
