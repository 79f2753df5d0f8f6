namespace Engine;

/// <summary>A row or column in a developer window.</summary>
/// <remarks>First all entries are added and measured, then each of them is assigned a rectangle.</remarks>
internal sealed class GuiGroup(bool isVertical, GuiStyle? style, GuiSize size)
{
    private sealed class Entry
    {
        public Vector2 Size;
        public bool StretchesX, StretchesY;
        public Rect Bounds;
        public GuiGroup? Group;
    }

    private const float Spacing = 4;

    private readonly List<Entry> _entries = [];
    private int _next;

    private int Axis => isVertical ? 1 : 0;
    private Padding Padding => style?.Padding ?? default;
    public Vector2 ContentSize { get; private set; }

    public void Add(Vector2 wanted, GuiSize given, GuiStyle of)
    {
        _entries.Add(new Entry
        {
            Size = new(given.Width ?? wanted.X, given.Height ?? wanted.Y),
            StretchesX = given.ExpandWidth ?? (given.Width is null && of.StretchWidth), StretchesY = given.ExpandHeight ?? (given.Height is null && of.StretchHeight)
        });
    }

    public void AddSpace() => _entries.Add(new Entry { StretchesX = !isVertical, StretchesY = isVertical });

    public GuiGroup AddGroup(bool vertical, GuiStyle? of, GuiSize given)
    {
        var group = new GuiGroup(vertical, of, given);
        _entries.Add(new Entry { Group = group });
        return group;
    }

    /// <summary>
    /// Each call returns the rectangle of the next entry, in the order in which the entries were added. After the last
    /// one, the rectangle is empty.
    /// </summary>
    public Rect NextRect() => _next < _entries.Count ? _entries[_next++].Bounds : default;

    public GuiGroup TakeGroup() =>
        _next < _entries.Count && _entries[_next++].Group is { } group ? group : new GuiGroup(isVertical, style, size);

    public Rect LastRect => _next > 0 ? _entries[_next - 1].Bounds : default;

    /// <summary>Computes the size of this group from the sizes of its entries.</summary>
    /// <remarks>Inner groups are measured first.</remarks>
    public (Vector2 Size, bool StretchesX, bool StretchesY) Measure()
    {
        var sum = Vector2.Zero;
        bool stretchesX = false, stretchesY = false;
        foreach (var entry in _entries)
        {
            if (entry.Group is { } group) (entry.Size, entry.StretchesX, entry.StretchesY) = group.Measure();
            sum[Axis] += entry.Size[Axis] + (sum[Axis] > 0 ? Spacing : 0);
            sum[1 - Axis] = Math.Max(sum[1 - Axis], entry.Size[1 - Axis]);
            stretchesX |= entry.StretchesX;
            stretchesY |= entry.StretchesY;
        }
        sum += new Vector2(Padding.Along(0), Padding.Along(1));
        stretchesX = size.ExpandWidth ?? (size.Width is null && stretchesX);
        stretchesY = size.ExpandHeight ?? (size.Height is null && stretchesY);
        return (new(size.Width ?? sum.X, size.Height ?? sum.Y), stretchesX, stretchesY);
    }

    /// <summary>Assigns a rectangle to each entry, and then arranges the inner groups.</summary>
    /// <remarks>The y axis points down.</remarks>
    public void Arrange(Rect bounds)
    {
        var start = bounds.Position + new Vector2(Padding.Left, Padding.Top);
        var inner = bounds.Size - new Vector2(Padding.Along(0), Padding.Along(1));
        float used = Spacing * Math.Max(0, _entries.Count - 1);
        int stretching = 0;
        foreach (var entry in _entries)
        {
            used += entry.Size[Axis];
            if (isVertical ? entry.StretchesY : entry.StretchesX) stretching++;
        }
        float share = stretching == 0 ? 0 : Math.Max(0, inner[Axis] - used) / stretching;
        var at = start;
        foreach (var entry in _entries)
        {
            var given = entry.Size;
            if (isVertical ? entry.StretchesY : entry.StretchesX) given[Axis] += share;
            if (isVertical ? entry.StretchesX : entry.StretchesY) given[1 - Axis] = inner[1 - Axis];
            entry.Bounds = new Rect(at, given);
            entry.Group?.Arrange(entry.Bounds);
            at[Axis] += given[Axis] + Spacing;
        }
        ContentSize = new Vector2(bounds.Width, Math.Max(0, at.Y - Spacing - bounds.Y + Padding.Bottom));
    }
}
