using Kestry.Sprites.Builder;

namespace Atlas;

/// <summary>A rectangle of an image or a page, in pixels from the lower left corner.</summary>
public readonly record struct Area(int X, int Y, int Width, int Height)
{
    public int Right => X + Width;
    public int Top => Y + Height;

    public bool Overlaps(Area other) => X < other.Right && other.X < Right && Y < other.Top && other.Y < Top;
    public bool Contains(Area other) => X <= other.X && Y <= other.Y && Right >= other.Right && Top >= other.Top;
}

/// <summary>Places pieces on an atlas page, one after the other. Keeps a list of the largest free rectangles, which may overlap.</summary>
internal sealed class Page(int width, int height, int padding)
{
    private readonly List<Area> _freeAreas = [new(padding, padding, width - padding, height - padding)];

    public int Width => width;
    public int Height => height;

    /// <summary>Reserves an area for a piece. Returns null if there is not enough free space.</summary>
    public Area? Place(int pieceWidth, int pieceHeight, KestrySpritePackingAlgorithm algorithm)
    {
        int paddedWidth = pieceWidth + padding, paddedHeight = pieceHeight + padding, best = -1;
        var leastWaste = (int.MaxValue, int.MaxValue);
        for (int i = 0; i < _freeAreas.Count; i++)
        {
            int remainingWidth = _freeAreas[i].Width - paddedWidth, remainingHeight = _freeAreas[i].Height - paddedHeight;
            if (remainingWidth < 0 || remainingHeight < 0) continue;
            var waste = algorithm switch
            {
                KestrySpritePackingAlgorithm.BestAreaFit => (_freeAreas[i].Width * _freeAreas[i].Height - paddedWidth * paddedHeight, Math.Min(remainingWidth, remainingHeight)),
                KestrySpritePackingAlgorithm.BestLongSideFit => (Math.Max(remainingWidth, remainingHeight), Math.Min(remainingWidth, remainingHeight)),
                KestrySpritePackingAlgorithm.BestShortSideFit => (Math.Min(remainingWidth, remainingHeight), Math.Max(remainingWidth, remainingHeight)),
                _ => (_freeAreas[i].Y + paddedHeight, _freeAreas[i].X)
            };
            if (waste.CompareTo(leastWaste) < 0) (leastWaste, best) = (waste, i);
        }
        if (best < 0) return null;
        var usedArea = new Area(_freeAreas[best].X, _freeAreas[best].Y, paddedWidth, paddedHeight);
        Subtract(usedArea);
        return new(usedArea.X, usedArea.Y, pieceWidth, pieceHeight);
    }

    private void Subtract(Area usedArea)
    {
        var remaining = new List<Area>();
        foreach (var area in _freeAreas)
        {
            if (!area.Overlaps(usedArea))
            {
                remaining.Add(area);
                continue;
            }
            if (usedArea.X > area.X) remaining.Add(area with { Width = usedArea.X - area.X });
            if (usedArea.Right < area.Right) remaining.Add(area with { X = usedArea.Right, Width = area.Right - usedArea.Right });
            if (usedArea.Y > area.Y) remaining.Add(area with { Height = usedArea.Y - area.Y });
            if (usedArea.Top < area.Top) remaining.Add(area with { Y = usedArea.Top, Height = area.Top - usedArea.Top });
        }
        _freeAreas.Clear();
        for (int i = 0; i < remaining.Count; i++)
            if (!remaining.Where((other, j) => j != i && other.Contains(remaining[i]) && (j < i || other != remaining[i])).Any()) _freeAreas.Add(remaining[i]);
    }
}
