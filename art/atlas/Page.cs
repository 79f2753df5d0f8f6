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

/// <summary>Places pieces on an atlas page, one after the other.</summary>
/// <remarks>Keeps a list of the largest free rectangles, which may overlap.</remarks>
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
            var free = _freeAreas[i];
            int remainingWidth = free.Width - paddedWidth, remainingHeight = free.Height - paddedHeight;
            if (remainingWidth < 0 || remainingHeight < 0) continue;
            int shortSide = Math.Min(remainingWidth, remainingHeight);
            int longSide = Math.Max(remainingWidth, remainingHeight);
            int remainingPixels = free.Width * free.Height - paddedWidth * paddedHeight;
            var waste = algorithm switch
            {
                KestrySpritePackingAlgorithm.BestAreaFit => (remainingPixels, shortSide),
                KestrySpritePackingAlgorithm.BestLongSideFit => (longSide, shortSide),
                KestrySpritePackingAlgorithm.BestShortSideFit => (shortSide, longSide),
                _ => (free.Y + paddedHeight, free.X)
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
            int left = usedArea.X - area.X, right = area.Right - usedArea.Right;
            int below = usedArea.Y - area.Y, above = area.Top - usedArea.Top;
            if (left > 0) remaining.Add(area with { Width = left });
            if (right > 0) remaining.Add(area with { X = usedArea.Right, Width = right });
            if (below > 0) remaining.Add(area with { Height = below });
            if (above > 0) remaining.Add(area with { Y = usedArea.Top, Height = above });
        }
        _freeAreas.Clear();
        for (int i = 0; i < remaining.Count; i++)
            if (!IsCovered(i)) _freeAreas.Add(remaining[i]);

        // Of several identical areas, only the first is not covered.
        bool IsCovered(int index)
        {
            for (int i = 0; i < remaining.Count; i++)
            {
                if (i == index || !remaining[i].Contains(remaining[index])) continue;
                if (i < index || remaining[i] != remaining[index]) return true;
            }
            return false;
        }
    }
}
