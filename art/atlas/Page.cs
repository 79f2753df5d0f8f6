using Kestry.Sprites.Builder;

namespace Atlas;

/// <summary>A part of a picture, in pixels from its lower left corner.</summary>
public readonly record struct Area(int X, int Y, int Width, int Height)
{
    public int Right => X + Width;
    public int Top => Y + Height;

    public bool Touches(Area other) => X < other.Right && other.X < Right && Y < other.Top && other.Y < Top;
    public bool Holds(Area other) => X <= other.X && Y <= other.Y && Right >= other.Right && Top >= other.Top;
}

/// <summary>Finds room for one piece after the other. It knows all the largest free rectangles, which may overlap.</summary>
internal sealed class Page(int width, int height, int gap)
{
    private readonly List<Area> free = [new(gap, gap, width - gap, height - gap)];

    public int Width => width;
    public int Height => height;

    /// <summary>Null when it is too full.</summary>
    public Area? Place(int pieceWidth, int pieceHeight, KestrySpritePackingAlgorithm rule)
    {
        int w = pieceWidth + gap, h = pieceHeight + gap, best = -1;
        var least = (int.MaxValue, int.MaxValue);
        for (int i = 0; i < free.Count; i++)
        {
            int beside = free[i].Width - w, above = free[i].Height - h;
            if (beside < 0 || above < 0) continue;
            var waste = rule switch
            {
                KestrySpritePackingAlgorithm.BestAreaFit => (free[i].Width * free[i].Height - w * h, Math.Min(beside, above)),
                KestrySpritePackingAlgorithm.BestLongSideFit => (Math.Max(beside, above), Math.Min(beside, above)),
                KestrySpritePackingAlgorithm.BestShortSideFit => (Math.Min(beside, above), Math.Max(beside, above)),
                _ => (free[i].Y + h, free[i].X)
            };
            if (waste.CompareTo(least) < 0) (least, best) = (waste, i);
        }
        if (best < 0) return null;
        var taken = new Area(free[best].X, free[best].Y, w, h);
        Take(taken);
        return new(taken.X, taken.Y, pieceWidth, pieceHeight);
    }

    private void Take(Area taken)
    {
        var left = new List<Area>();
        foreach (var room in free)
        {
            if (!room.Touches(taken))
            {
                left.Add(room);
                continue;
            }
            if (taken.X > room.X) left.Add(room with { Width = taken.X - room.X });
            if (taken.Right < room.Right) left.Add(room with { X = taken.Right, Width = room.Right - taken.Right });
            if (taken.Y > room.Y) left.Add(room with { Height = taken.Y - room.Y });
            if (taken.Top < room.Top) left.Add(room with { Y = taken.Top, Height = room.Top - taken.Top });
        }
        free.Clear();
        for (int i = 0; i < left.Count; i++)
            if (!left.Where((other, j) => j != i && other.Holds(left[i]) && (j < i || other != left[i])).Any()) free.Add(left[i]);
    }
}
