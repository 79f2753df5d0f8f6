using Kestry.UI;

namespace Kestry.CrossPromo;

/// <summary>A row that is longer than its window goes round and round: what has left at one side comes in at the other.</summary>
public sealed class EndlessScrollRect : KUIScrollRect
{
    private HorizontalLayoutGroup? _row;
    private float _spacing;

    private int First => FindShown(0, 1);
    private int Last => FindShown(Content!.ChildCount - 1, -1);

    protected override void OnWake()
    {
        _row = Content?.Object.Get<HorizontalLayoutGroup>();
        _spacing = _row?.Spacing ?? 0;
    }

    protected override void LateUpdate()
    {
        base.LateUpdate();
        if (_row == null || First < 0) return;
        int count = 0;
        for (int i = 0; i < Content!.ChildCount; i++)
            if (Content.Child(i).Object.ActiveSelf) count++;
        float window = View.Size.X, size = PartAt(First).Size.X;
        bool isLonger = Content.Size.X - (_row.Spacing - _spacing) * (count - 1) > window;
        Movement = isLonger ? ScrollMovement.Unrestricted : ScrollMovement.Elastic;
        // Wide enough for one of them to change sides unseen.
        _row.Spacing = isLonger ? Math.Max(_spacing, (window + size) / count - size) : _spacing;
        if (isLonger) GoRound(size + _row.Spacing);
    }

    private void GoRound(float step)
    {
        var window = View.Rect;
        for (int i = 0; i < Content!.ChildCount; i++)
            if (EdgeOf(First, isRight: true) < window.Min.X) Turn(First, Content.ChildCount - 1, step);
            else if (EdgeOf(First, isRight: false) - _row!.Spacing > window.Min.X) Turn(Last, 0, -step);
            else return;
    }

    /// <summary>The others stay where they are seen, under a finger or on their way.</summary>
    private void Turn(int from, int to, float step)
    {
        var velocity = Velocity;
        PartAt(from).SiblingIndex = to;
        HorizontalNormalized -= step / (Content!.Size.X - View.Size.X);
        Velocity = velocity;
        Layout.RebuildNow(Content);
    }

    private LayoutRect PartAt(int index) => (LayoutRect)Content!.Child(index);

    private float EdgeOf(int index, bool isRight)
    {
        var part = PartAt(index);
        return View.ToLocal(part.ToWorld(new(isRight ? part.Rect.Max : part.Rect.Min, 0))).X;
    }

    /// <summary>-1 when there is none.</summary>
    private int FindShown(int from, int way)
    {
        for (; from >= 0 && from < Content!.ChildCount; from += way)
            if (Content.Child(from).Object.ActiveSelf) return from;
        return -1;
    }
}
