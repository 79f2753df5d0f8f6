namespace Engine;

/// <summary>
/// What a rectangle asks for along one axis; below 0 is not set. The flexible part is its share of room that nobody else needs.
/// </summary>
public readonly record struct LayoutSizes(float Min, float Preferred, float Flexible)
{
    public static readonly LayoutSizes Unset = new(-1, -1, -1);
}

/// <summary>Knows how much room its rectangle needs: a picture, a text, a group, or an element with set values.</summary>
public interface ILayoutSource
{
    /// <summary>Widths are worked out before heights, which may follow from them; children come before their parents.</summary>
    void CalculateLayoutInputHorizontal();
    void CalculateLayoutInputVertical();
    LayoutSizes SizesAlong(int axis);
    /// <summary>Of several on one object, the set values of the highest count.</summary>
    int LayoutPriority { get; }
}

/// <summary>Gives sizes and places to its own rectangle or to its children; parents come before their children.</summary>
public interface ILayoutController
{
    void SetLayoutHorizontal();
    void SetLayoutVertical();
    /// <summary>Its children's sizes and places come from it.</summary>
    bool DrivesChildren { get; }
}

/// <summary>Marks one child of a group as free, or not.</summary>
public interface ILayoutIgnorer
{
    bool IgnoresLayout { get; }
}

/// <summary>Works out which rectangles must be laid out anew, and does it once a frame.</summary>
public static class Layout
{
    private const int MostRounds = 10;

    private static List<LayoutRect> marked = [], current = [];
    private static LayoutRect? rebuilding;

    static Layout() => Statics.Resetting += () =>
    {
        marked.Clear();
        current.Clear();
        rebuilding = null;
    };

    /// <summary>Something that a layout depends on has changed: the outermost group around it is laid out before the next picture.</summary>
    public static void Mark(LayoutRect rect)
    {
        if (rect.Object.IsTemplate) return;
        var root = rect;
        while (root.ParentRect is { } parent && HasController(parent, drivingChildren: true)) root = parent;
        if (root.IsMarked || !HasController(root)) return;
        root.IsMarked = true;
        marked.Add(root);
    }

    /// <summary>Its size was changed from outside. While it is being laid out that is what the layout itself has done.</summary>
    internal static void MarkResized(LayoutRect rect)
    {
        if (rebuilding is null || !rect.IsChildOf(rebuilding)) Mark(rect);
    }

    /// <summary>Everything in it has its final place when the call returns.</summary>
    public static void RebuildNow(LayoutRect rect)
    {
        var outer = rebuilding;
        rebuilding = rect;
        try
        {
            Calculate(rect, axis: 0);
            Apply(rect, axis: 0);
            Calculate(rect, axis: 1);
            Apply(rect, axis: 1);
        }
        finally
        {
            rebuilding = outer;
        }
    }

    /// <summary>For whoever needs to know places before the next picture: what has just changed counts.</summary>
    internal static void Flush()
    {
        if (rebuilding is null) RebuildMarked();
    }

    /// <summary>Until nothing is marked any more. What never comes to rest goes on in the next frame.</summary>
    internal static void RebuildMarked()
    {
        for (int round = 0; marked.Count > 0 && round < MostRounds; round++)
        {
            (marked, current) = (current, marked);
            foreach (var root in current) root.IsMarked = false;
            foreach (var root in current)
                if (!root.IsGone && root.Object.ActiveInHierarchy) RebuildNow(root);
            current.Clear();
        }
    }

    private static void Calculate(LayoutRect rect, int axis)
    {
        for (int i = 0; i < rect.ChildCount; i++)
            if (rect.Child(i) is LayoutRect { Object.ActiveSelf: true } child) Calculate(child, axis);
        var parts = rect.Object.Components;
        for (int i = 0; i < parts.Count; i++)
        {
            if (parts[i] is not ILayoutSource source || !IsUsed(parts[i])) continue;
            if (axis == 0) source.CalculateLayoutInputHorizontal();
            else source.CalculateLayoutInputVertical();
        }
    }

    private static void Apply(LayoutRect rect, int axis)
    {
        // Fitters first: a group shares out the size that its own rectangle has in the end.
        ApplyOwn(rect, axis, drivingChildren: false);
        ApplyOwn(rect, axis, drivingChildren: true);
        for (int i = 0; i < rect.ChildCount; i++)
            if (rect.Child(i) is LayoutRect { Object.ActiveSelf: true } child) Apply(child, axis);
    }

    private static void ApplyOwn(LayoutRect rect, int axis, bool drivingChildren)
    {
        var parts = rect.Object.Components;
        for (int i = 0; i < parts.Count; i++)
        {
            if (parts[i] is not ILayoutController controller || controller.DrivesChildren != drivingChildren || !IsUsed(parts[i])) continue;
            if (axis == 0) controller.SetLayoutHorizontal();
            else controller.SetLayoutVertical();
        }
    }

    /// <summary>What is hidden can be laid out as well, before it is shown.</summary>
    private static bool IsUsed(Component part) => part.Enabled && !part.IsGone;

    private static bool HasController(LayoutRect rect, bool drivingChildren = false)
    {
        var parts = rect.Object.Components;
        for (int i = 0; i < parts.Count; i++)
            if (parts[i] is ILayoutController controller && (controller.DrivesChildren || !drivingChildren) && parts[i].IsActiveAndEnabled) return true;
        return false;
    }

    /// <summary>What a rectangle asks for along an axis (0 is x); what no source on it sets is 0.</summary>
    public static LayoutSizes SizesOf(LayoutRect rect, int axis)
    {
        float min = 0, preferred = 0, flexible = 0;
        int minBy = int.MinValue, preferredBy = int.MinValue, flexibleBy = int.MinValue;
        var parts = rect.Object.Components;
        for (int i = 0; i < parts.Count; i++)
        {
            if (parts[i] is not ILayoutSource source || !IsUsed(parts[i])) continue;
            var sizes = source.SizesAlong(axis);
            int priority = source.LayoutPriority;
            Take(sizes.Min, priority, ref min, ref minBy);
            Take(sizes.Preferred, priority, ref preferred, ref preferredBy);
            Take(sizes.Flexible, priority, ref flexible, ref flexibleBy);
        }
        return new LayoutSizes(min, Math.Max(min, preferred), flexible);

        static void Take(float value, int priority, ref float best, ref int bestBy)
        {
            if (value < 0 || priority < bestBy) return;
            best = priority > bestBy ? value : Math.Max(best, value);
            bestBy = priority;
        }
    }
}
