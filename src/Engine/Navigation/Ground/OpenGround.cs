using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The ground as it is open now: each field, or what obstacles leave of it, cut into convex pieces with doors between them. Cutting takes
/// far less than triangulating anew, so obstacles may come and go at any time.
/// </summary>
/// <param name="isBold">For whoever pushes through what gives way.</param>
internal sealed partial class OpenGround(Ground ground, float walkerRadius, bool isBold)
{
    /// <summary>A corner tells which line the side after it lies on: up to this they are the field's own sides, from here on the cuts of obstacles.</summary>
    public const int FirstCut = 32;

    private const double NarrowestDoor = 1e-9, SmallestPiece = 1e-14, Dust = 1e-10;

    /// <summary>A convex shape on which one can walk straight anywhere.</summary>
    private struct Piece
    {
        public int First, Count;                            // of its corners
        public int Area, FirstDoor;
    }

    /// <summary>A post of a door. Ways bend only around certain corners, which have a number; others are -1.</summary>
    private readonly record struct Post(DoubleVector2 At, int Bend);

    private struct Door
    {
        public int To, Next;
        public Post Left, Right;                            // as seen by whoever walks through
        public DoubleVector2 Along;                                  // from the right post to the left one
    }

    private readonly record struct Corner(DoubleVector2 At, int Line, int Bend);

    private readonly List<Piece> pieces = [];
    private readonly List<Corner> corners = [];
    private readonly List<Door> doors = [];
    private readonly int[] firstPiece = new int[ground.Polygons.Length + 1];

    // ---- What obstacles leave ----

    private readonly List<Footprint> obstacles = [];
    private int builtAt = -1;

    private void Refresh()
    {
        if (builtAt == Navigation.ObstacleVersion) return;
        builtAt = Navigation.ObstacleVersion;
        obstacles.Clear();
        for (int i = 0; i < Navigation.Obstacles.Count; i++)
            if (Navigation.Obstacles[i] is var obstacle && obstacle.Blocks(isBold)) obstacles.Add(obstacle.FootprintFor(walkerRadius));
        Build();
    }

    private void Build()
    {
        pieces.Clear();
        corners.Clear();
        doors.Clear();
        var fields = ground.Polygons;
        for (int i = 0; i < fields.Length; i++)
        {
            firstPiece[i] = pieces.Count;
            Cut(fields[i]);
        }
        firstPiece[^1] = pieces.Count;
        for (int i = 0; i < fields.Length; i++)
            for (int piece = firstPiece[i]; piece < firstPiece[i + 1]; piece++)
            {
                for (int other = piece + 1; other < firstPiece[i + 1]; other++) Connect(piece, other);
                for (int side = 0; side < fields[i].SideCount; side++)
                {
                    var (_, across, twin) = ground.Sides[fields[i].FirstSide + side];
                    if (across <= i) continue;
                    for (int other = firstPiece[across]; other < firstPiece[across + 1]; other++) Connect(piece, other, side, twin);
                }
            }
        FindIslands();
        MakeRoomForSearch(ground.PointCount + obstacles.Count * Footprint.MaxCorners);
    }

    private readonly List<Corner> whole = [], rest = [], outside = [];

    private void Cut(in Ground.ConvexPolygon field)
    {
        int first = pieces.Count;
        whole.Clear();
        Vector2 min = new(float.MaxValue), max = new(float.MinValue);
        for (int side = 0; side < field.SideCount; side++)
        {
            int corner = ground.Sides[field.FirstSide + side].Corner;
            var at = ground.Point(corner);
            whole.Add(new(at, side, ground.PathCornerAt(corner)));
            (min, max) = (Vector2.Min(min, at), Vector2.Max(max, at));
        }
        Add(CollectionsMarshal.AsSpan(whole), field.Area);
        for (int i = 0; i < obstacles.Count; i++)
        {
            if (!obstacles[i].MayOverlap(min, max)) continue;
            int last = pieces.Count;
            for (int piece = first; piece < last; piece++) Cut(piece, obstacles[i].Outline, i * Footprint.MaxCorners);
            Close(first);
        }
    }

    /// <summary>Cuts off what lies outside each side of the obstacle in turn; what remains in the end lies under it.</summary>
    private void Cut(int piece, Vector2[] obstacle, int firstCorner)
    {
        whole.Clear();
        whole.AddRange(Corners(piece));
        rest.Clear();
        rest.AddRange(whole);
        for (int i = 0; i < obstacle.Length && rest.Count > 0; i++) Clip(rest, obstacle, i, firstCorner, keepLeft: true);
        if (Area(CollectionsMarshal.AsSpan(rest)) < SmallestPiece) return;             // they only come near each other

        int area = pieces[piece].Area;
        for (int i = 0; i < obstacle.Length; i++)
        {
            outside.Clear();
            outside.AddRange(whole);
            Clip(outside, obstacle, i, firstCorner, keepLeft: false);
            if (Area(CollectionsMarshal.AsSpan(outside)) > SmallestPiece) Add(CollectionsMarshal.AsSpan(outside), area);
            Clip(whole, obstacle, i, firstCorner, keepLeft: true);
        }
        CollectionsMarshal.AsSpan(pieces)[piece].Count = 0;
    }

    private void Add(ReadOnlySpan<Corner> shape, int area)
    {
        pieces.Add(new Piece { First = corners.Count, Count = shape.Length, Area = area, FirstDoor = -1 });
        corners.AddRange(shape);
    }

    /// <summary>Closes the gaps of pieces that were cut up.</summary>
    private void Close(int first)
    {
        int kept = first;
        for (int i = first; i < pieces.Count; i++)
            if (pieces[i].Count > 0) pieces[kept++] = pieces[i];
        pieces.RemoveRange(kept, pieces.Count - kept);
    }

    private readonly List<Corner> clipped = [];

    /// <summary>Keeps what lies on one side of an obstacle's side.</summary>
    private void Clip(List<Corner> shape, Vector2[] obstacle, int side, int firstCorner, bool keepLeft)
    {
        clipped.Clear();
        DoubleVector2 from = obstacle[side], to = obstacle[(side + 1) % obstacle.Length], way = (keepLeft ? to - from : from - to).Direction;
        int line = FirstCut + firstCorner + side;
        for (int i = 0; i < shape.Count; i++)
        {
            var (a, b) = (shape[i], shape[(i + 1) % shape.Count]);
            double sideA = Distance(a.At), sideB = Distance(b.At);
            if (sideA >= 0) clipped.Add(sideB < 0 && sideA == 0 ? a with { Line = line } : a);
            if (sideA > 0 && sideB < 0) clipped.Add(Between(line));
            else if (sideA < 0 && sideB > 0) clipped.Add(Between(a.Line));

            Corner Between(int newLine)
            {
                var at = a.At + (b.At - a.At) * (sideA / (sideA - sideB));
                int bend = IsSame(at, from) ? side : IsSame(at, to) ? (side + 1) % obstacle.Length : -1;
                return new Corner(at, newLine, bend < 0 ? -1 : ground.PointCount + firstCorner + bend);
            }
        }
        shape.Clear();
        if (clipped.Count >= 3) shape.AddRange(clipped);

        // A corner that all but lies on the line stays the corner it is.
        double Distance(DoubleVector2 at) => DoubleVector2.Cross(way, at - from) is var distance && Math.Abs(distance) > Dust ? distance : 0;
    }

    private static bool IsSame(DoubleVector2 a, DoubleVector2 b) => DoubleVector2.Distance(a, b) < 1e-8;

    private static double Area(ReadOnlySpan<Corner> shape)
    {
        double twice = 0;
        for (int i = 2; i < shape.Length; i++) twice += DoubleVector2.Cross(shape[i - 1].At - shape[0].At, shape[i].At - shape[0].At);
        return twice / 2;
    }

    private ReadOnlySpan<Corner> Corners(int piece) => CollectionsMarshal.AsSpan(corners).Slice(pieces[piece].First, pieces[piece].Count);

    // ---- Doors ----

    /// <summary>Opens doors where sides of the two lie on the same line: a given one of each field, or any cut that both know.</summary>
    private void Connect(int piece, int other, int line = FirstCut, int otherLine = 0)
    {
        var own = Corners(piece);
        var their = Corners(other);
        for (int i = 0; i < own.Length; i++)
        {
            if (line < FirstCut ? own[i].Line != line : own[i].Line < FirstCut) continue;
            for (int j = 0; j < their.Length; j++)
            {
                if (their[j].Line != (line < FirstCut ? otherLine : own[i].Line)) continue;
                DoubleVector2 a = own[i].At, b = own[(i + 1) % own.Length].At, c = their[j].At, d = their[(j + 1) % their.Length].At;
                // The sides run against each other; the door is where they overlap.
                var way = b - a;
                double length = way.Length;
                if (length < NarrowestDoor) continue;
                way *= 1 / length;
                double from = Math.Max(0, DoubleVector2.Dot(d - a, way)), to = Math.Min(length, DoubleVector2.Dot(c - a, way));
                if (to - from < NarrowestDoor) continue;
                var right = PostAt(a + way * from, own[i], their[(j + 1) % their.Length]);
                var left = PostAt(a + way * to, own[(i + 1) % own.Length], their[j]);
                Open(piece, other, left, right);
                Open(other, piece, right, left);
            }
        }
    }

    private static Post PostAt(DoubleVector2 at, in Corner own, in Corner their) =>
        new(at, own.Bend >= 0 && IsSame(at, own.At) ? own.Bend : their.Bend >= 0 && IsSame(at, their.At) ? their.Bend : -1);

    private void Open(int from, int to, in Post left, in Post right)
    {
        ref var piece = ref CollectionsMarshal.AsSpan(pieces)[from];
        doors.Add(new Door { To = to, Next = piece.FirstDoor, Left = left, Right = right, Along = (left.At - right.At).Direction });
        piece.FirstDoor = doors.Count - 1;
    }

    private int[] islands = [];                             // pieces between which there is a way have the same number

    private void FindIslands()
    {
        if (islands.Length < pieces.Count) Array.Resize(ref islands, pieces.Count * 2);
        Array.Fill(islands, -1);
        for (int first = 0; first < pieces.Count; first++)
        {
            if (islands[first] >= 0) continue;
            islands[first] = first;
            ashore.Push(first);
            while (ashore.TryPop(out int piece))
                for (int door = pieces[piece].FirstDoor; door >= 0; door = doors[door].Next)
                {
                    if (islands[doors[door].To] >= 0) continue;
                    islands[doors[door].To] = first;
                    ashore.Push(doors[door].To);
                }
        }
    }

    private readonly Stack<int> ashore = new();

    private double AreaOf(int island)
    {
        double area = 0;
        for (int piece = 0; piece < pieces.Count; piece++)
            if (islands[piece] == island) area += Area(Corners(piece));
        return area;
    }

    // ---- Places ----

    /// <summary>The open piece nearest to a point.</summary>
    /// <param name="isCovered">There is ground, but something stands on it.</param>
    private int Find(Vector2 point, float within, int areas, out DoubleVector2 at, out bool isCovered)
    {
        isCovered = false;
        int triangle = ground.Nearest(point, within, areas, out var on);
        at = on;
        if (triangle < 0) return -1;
        int field = ground.PolygonOf(triangle);
        for (int piece = firstPiece[field]; piece < firstPiece[field + 1]; piece++)
            if (DoubleVector2.Distance(NearestOf(piece, at), at) < 1e-4) return piece;

        isCovered = true;
        return NearestPiece(point, areas, -1, out at);
    }

    /// <summary>Looks at all of them: only obstacles and far shores ask for that.</summary>
    /// <param name="island">Only there; -1 is anywhere.</param>
    private int NearestPiece(DoubleVector2 point, int areas, int island, out DoubleVector2 at)
    {
        int found = -1;
        double nearest = double.MaxValue;
        at = point;
        for (int piece = 0; piece < pieces.Count; piece++)
        {
            if ((areas >> pieces[piece].Area & 1) == 0 || island >= 0 && islands[piece] != island) continue;
            var on = NearestOf(piece, point);
            double distance = DoubleVector2.Distance(on, point);
            if (distance < nearest) (nearest, found, at) = (distance, piece, on);
        }
        return found;
    }

    private DoubleVector2 NearestOf(int piece, DoubleVector2 point)
    {
        var shape = Corners(piece);
        var best = point;
        double nearest = double.MaxValue;
        bool isInside = true;
        for (int i = 0; i < shape.Length; i++)
        {
            DoubleVector2 a = shape[i].At, b = shape[i + 1 == shape.Length ? 0 : i + 1].At;
            if (DoubleVector2.Cross(b - a, point - a) >= 0) continue;
            isInside = false;
            var on = DoubleVector2.Nearest(a, b, point);
            double distance = DoubleVector2.Distance(on, point);
            if (distance < nearest) (nearest, best) = (distance, on);
        }
        return isInside ? point : best;
    }
}
