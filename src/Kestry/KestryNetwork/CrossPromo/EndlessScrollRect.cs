using Kestry.UI;

namespace Kestry.CrossPromo;

/// <summary>
/// Scrolls endlessly if the row is wider than the viewport: items that leave it on one side reappear on the other.
/// </summary>
public sealed class EndlessScrollRect : KUIScrollRect
{
    private HorizontalLayoutGroup? _row;
    private float _spacing;

    private int FirstIndex => FindActive(0, 1);
    private int LastIndex => FindActive(Content!.ChildCount - 1, -1);

    protected override void OnWake()
    {
        _row = Content?.Object.Get<HorizontalLayoutGroup>();
        _spacing = _row?.Spacing ?? 0;
    }

    protected override void LateUpdate()
    {
        base.LateUpdate();
        if (_row == null || FirstIndex < 0) return;
        int count = 0;
        for (int i = 0; i < Content!.ChildCount; i++)
            if (Content.Child(i).Object.ActiveSelf) count++;
        float viewWidth = View.Size.X, itemWidth = ItemAt(FirstIndex).Size.X;
        bool isWider = Content.Size.X - (_row.Spacing - _spacing) * (count - 1) > viewWidth;
        Movement = isWider ? ScrollMovement.Unrestricted : ScrollMovement.Elastic;
        // For endless scrolling, the gaps must be so wide that an item can move to the other end of the row while it is
        // outside the viewport.
        _row.Spacing = isWider ? Math.Max(_spacing, (viewWidth + itemWidth) / count - itemWidth) : _spacing;
        if (isWider) WrapAround(itemWidth + _row.Spacing);
    }

    private void WrapAround(float step)
    {
        var viewport = View.Rect;
        for (int i = 0; i < Content!.ChildCount; i++)
            if (EdgeOf(FirstIndex, isRight: true) < viewport.Min.X) MoveItem(FirstIndex, Content.ChildCount - 1, step);
            else if (EdgeOf(FirstIndex, isRight: false) - _row!.Spacing > viewport.Min.X) MoveItem(LastIndex, 0, -step);
            else return;
    }

    /// <summary>Moves an item to the other end of the row.</summary>
    /// <remarks>All others keep their position on the screen and their velocity.</remarks>
    private void MoveItem(int from, int to, float step)
    {
        var velocity = Velocity;
        ItemAt(from).SiblingIndex = to;
        HorizontalNormalized -= step / (Content!.Size.X - View.Size.X);
        Velocity = velocity;
        Layout.RebuildNow(Content);
    }

    private LayoutRect ItemAt(int index) => (LayoutRect)Content!.Child(index);

    private float EdgeOf(int index, bool isRight)
    {
        var item = ItemAt(index);
        return View.ToLocal(item.ToWorld(new(isRight ? item.Rect.Max : item.Rect.Min, 0))).X;
    }

    /// <summary>Returns the index of the next active item, beginning with <paramref name="from"/>.</summary>
    /// <remarks>Returns -1 if there is none.</remarks>
    private int FindActive(int from, int direction)
    {
        for (; from >= 0 && from < Content!.ChildCount; from += direction)
            if (Content.Child(from).Object.ActiveSelf) return from;
        return -1;
    }
}
