namespace Engine;

/// <summary>
/// The sizes that a rectangle requests along one axis. A value below 0 stands for a size that is not set. Free space is
/// distributed in proportion to the flexible sizes.
/// </summary>
public readonly record struct LayoutSizes(float Min, float Preferred, float Flexible)
{
    public static readonly LayoutSizes Unset = new(-1, -1, -1);
}

/// <summary>
/// A component that computes how much space its rectangle needs, such as an image, a text, a layout group or a
/// <see cref="LayoutElement"/>.
/// </summary>
public interface ILayoutSource
{
    /// <summary>All widths are calculated before the heights, because a height can depend on the width.</summary>
    /// <remarks>Children are calculated before their parents.</remarks>
    void CalculateLayoutInputHorizontal();
    void CalculateLayoutInputVertical();
    LayoutSizes SizesAlong(int axis);
    /// <summary>
    /// If several components on an object set a size, the one with the highest priority is used. If their priorities
    /// are equal, the largest size is used.
    /// </summary>
    int LayoutPriority { get; }
}

/// <summary>A component that sets the size and position of its own rectangle or of its children.</summary>
/// <remarks>Parents are updated before their children.</remarks>
public interface ILayoutController
{
    void SetLayoutHorizontal();
    void SetLayoutVertical();
    /// <summary>True if the component controls the sizes and positions of its children.</summary>
    /// <remarks>False if it controls its own rectangle.</remarks>
    bool DrivesChildren { get; }
}

/// <summary>A component that can exclude its object from the layout of the group around it.</summary>
public interface ILayoutIgnorer
{
    bool IgnoresLayout { get; }
}

/// <summary>Keeps track of the rectangles that need a new layout, and updates them once a frame.</summary>
public static class Layout
{
    private const int MaxRounds = 10;

    private static List<LayoutRect> s_marked = [], s_current = [];
    private static LayoutRect? s_rebuilding;

    static Layout() => Statics.Resetting += () =>
    {
        s_marked.Clear();
        s_current.Clear();
        s_rebuilding = null;
    };

    /// <summary>
    /// Call this after changing something that a layout depends on. The outermost layout group around the rectangle is
    /// updated before the next frame is drawn.
    /// </summary>
    public static void Mark(LayoutRect rect)
    {
        if (rect.Object.IsTemplate) return;
        var root = rect;
        while (root.ParentRect is { } parent && HasController(parent, drivingChildren: true)) root = parent;
        if (root.IsMarked || !HasController(root)) return;
        root.IsMarked = true;
        s_marked.Add(root);
    }

    /// <summary>Requests a layout update for a rectangle that was resized.</summary>
    /// <remarks>Does nothing if the layout update that is running now has resized it.</remarks>
    internal static void MarkResized(LayoutRect rect)
    {
        if (s_rebuilding is null || !rect.IsChildOf(s_rebuilding)) Mark(rect);
    }

    /// <summary>Updates the layout of a rectangle and of everything in it immediately.</summary>
    public static void RebuildNow(LayoutRect rect)
    {
        var outer = s_rebuilding;
        s_rebuilding = rect;
        try
        {
            Calculate(rect, axis: 0);
            Apply(rect, axis: 0);
            Calculate(rect, axis: 1);
            Apply(rect, axis: 1);
        }
        finally
        {
            s_rebuilding = outer;
        }
    }

    /// <summary>
    /// Updates all marked layouts now, for code that needs current positions before the next frame is drawn. Ignored
    /// during a layout update.
    /// </summary>
    internal static void Flush()
    {
        if (s_rebuilding is null) RebuildMarked();
    }

    /// <summary>
    /// Updates marked layouts until none is left. If layouts keep marking each other, the update stops after some
    /// rounds and continues in the next frame.
    /// </summary>
    internal static void RebuildMarked()
    {
        for (int round = 0; s_marked.Count > 0 && round < MaxRounds; round++)
        {
            (s_marked, s_current) = (s_current, s_marked);
            foreach (var root in s_current) root.IsMarked = false;
            foreach (var root in s_current)
                if (!root.IsGone && root.Object.ActiveInHierarchy) RebuildNow(root);
            s_current.Clear();
        }
    }

    private static void Calculate(LayoutRect rect, int axis)
    {
        for (int i = 0; i < rect.ChildCount; i++)
            if (rect.Child(i) is LayoutRect { Object.ActiveSelf: true } child) Calculate(child, axis);
        var components = rect.Object.Components;
        for (int i = 0; i < components.Count; i++)
        {
            if (components[i] is not ILayoutSource source || !IsUsed(components[i])) continue;
            if (axis == 0) source.CalculateLayoutInputHorizontal();
            else source.CalculateLayoutInputVertical();
        }
    }

    private static void Apply(LayoutRect rect, int axis)
    {
        // Components that resize the rectangle itself are called first, because a group needs the final size to arrange
        // its children.
        ApplyControllers(rect, axis, drivingChildren: false);
        ApplyControllers(rect, axis, drivingChildren: true);
        for (int i = 0; i < rect.ChildCount; i++)
            if (rect.Child(i) is LayoutRect { Object.ActiveSelf: true } child) Apply(child, axis);
    }

    private static void ApplyControllers(LayoutRect rect, int axis, bool drivingChildren)
    {
        var components = rect.Object.Components;
        for (int i = 0; i < components.Count; i++)
        {
            if (components[i] is not ILayoutController controller) continue;
            if (controller.DrivesChildren != drivingChildren || !IsUsed(components[i])) continue;
            if (axis == 0) controller.SetLayoutHorizontal();
            else controller.SetLayoutVertical();
        }
    }

    /// <summary>Returns whether a component takes part in the layout.</summary>
    /// <remarks>Its object may be inactive: hidden objects are laid out before they are shown.</remarks>
    private static bool IsUsed(Component component) => component.Enabled && !component.IsGone;

    private static bool HasController(LayoutRect rect, bool drivingChildren = false)
    {
        var components = rect.Object.Components;
        for (int i = 0; i < components.Count; i++)
        {
            if (components[i] is not ILayoutController controller || !components[i].IsActiveAndEnabled) continue;
            if (controller.DrivesChildren || !drivingChildren) return true;
        }
        return false;
    }

    /// <summary>Returns the sizes that a rectangle requests along an axis (0 is x).</summary>
    /// <remarks>Sizes that no component sets are 0.</remarks>
    public static LayoutSizes SizesOf(LayoutRect rect, int axis)
    {
        float min = 0, preferred = 0, flexible = 0;
        int minBy = int.MinValue, preferredBy = int.MinValue, flexibleBy = int.MinValue;
        var components = rect.Object.Components;
        for (int i = 0; i < components.Count; i++)
        {
            if (components[i] is not ILayoutSource source || !IsUsed(components[i])) continue;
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
