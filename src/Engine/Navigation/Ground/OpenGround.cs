using System.Runtime.InteropServices;

namespace Engine;

/// <summary>The ground that is free of obstacles at the moment.</summary>
/// <remarks>
/// This class cuts the convex polygons of the ground into smaller pieces around the obstacles. Portals are the lines
/// where these pieces touch. Cutting is far faster than a new triangulation, so obstacles may appear and disappear at
/// any time.
/// </remarks>
/// <param name="isPushing">
/// True for walkers that push their way through obstacles. For them, only obstacles that never give way reduce the
/// ground.
/// </param>
internal sealed partial class OpenGround(Ground ground, float walkerRadius, bool isPushing)
{
    /// <summary>
    /// Sides of a piece of ground with this number or a higher one are cuts along obstacles. Lower numbers are sides of
    /// the original polygon.
    /// </summary>
    public const int FirstCut = 32;

    private const double MinPortalWidth = 1e-9, MinPieceArea = 1e-14, Epsilon = 1e-10;

    /// <summary>A convex polygon. A walker can cross it in a straight line between any two points.</summary>
    private struct Piece
    {
        public int First, Count;                            // index of the first corner, and number of corners
        public int Area, FirstPortal;                       // indices of the navigation area and of the first portal
    }

    /// <summary>
    /// One end of a portal, the line where two pieces of ground touch. If paths may turn at this end, PathCorner is the
    /// index of the corner there, otherwise
    /// -1.
    /// </summary>
    private readonly record struct PortalEnd(DoubleVector2 At, int PathCorner);

    private struct Portal
    {
        public int To;                                      // the piece behind the portal
        public int Next;                                    // the next portal of the same piece, or -1
        public PortalEnd Left, Right;                       // as seen by a walker that crosses the portal
        public DoubleVector2 RightToLeft;                   // direction from the right end to the left end
    }

    /// <param name="Line">The number of the side that begins at this corner. See <see cref="FirstCut"/>.</param>
    private readonly record struct Corner(DoubleVector2 At, int Line, int PathCorner);

    private readonly List<Piece> _pieces = [];
    private readonly List<Corner> _corners = [];
    private readonly List<Portal> _portals = [];
    private readonly int[] _firstPiece = new int[ground.Polygons.Length + 1];

    // ---- Cutting around obstacles ----

    private readonly List<Footprint> _obstacles = [];
    private int _builtVersion = -1;
    private readonly List<Corner> _remaining = [], _covered = [], _outside = [];
    private readonly List<Corner> _clipped = [];
    private int[] _islands = [];                            // a number for each piece; the same for connected pieces
    private readonly Stack<int> _unvisited = new();

    private void Refresh()
    {
        if (_builtVersion == Navigation.ObstacleVersion) return;
        _builtVersion = Navigation.ObstacleVersion;
        _obstacles.Clear();
        for (int i = 0; i < Navigation.Obstacles.Count; i++)
        {
            var obstacle = Navigation.Obstacles[i];
            if (obstacle.Blocks(isPushing)) _obstacles.Add(obstacle.FootprintFor(walkerRadius));
        }
        Build();
    }

    private void Build()
    {
        _pieces.Clear();
        _corners.Clear();
        _portals.Clear();
        var polygons = ground.Polygons;
        for (int i = 0; i < polygons.Length; i++)
        {
            _firstPiece[i] = _pieces.Count;
            Cut(polygons[i]);
        }
        _firstPiece[^1] = _pieces.Count;
        for (int i = 0; i < polygons.Length; i++)
            for (int piece = _firstPiece[i]; piece < _firstPiece[i + 1]; piece++)
            {
                for (int other = piece + 1; other < _firstPiece[i + 1]; other++) Connect(piece, other);
                for (int side = 0; side < polygons[i].SideCount; side++)
                {
                    var (_, across, otherSide) = ground.Sides[polygons[i].FirstSide + side];
                    if (across <= i) continue;
                    for (int other = _firstPiece[across]; other < _firstPiece[across + 1]; other++)
                        Connect(piece, other, side, otherSide);
                }
            }
        FindIslands();
        ReserveSearchMemory(ground.PointCount + _obstacles.Count * Footprint.MaxCorners);
    }

    private void Cut(in Ground.ConvexPolygon polygon)
    {
        int first = _pieces.Count;
        _remaining.Clear();
        Vector2 min = new(float.MaxValue), max = new(float.MinValue);
        for (int side = 0; side < polygon.SideCount; side++)
        {
            int corner = ground.Sides[polygon.FirstSide + side].Corner;
            var at = ground.Point(corner);
            _remaining.Add(new(at, side, ground.PathCornerAt(corner)));
            (min, max) = (Vector2.Min(min, at), Vector2.Max(max, at));
        }
        Add(CollectionsMarshal.AsSpan(_remaining), polygon.Area);
        for (int i = 0; i < _obstacles.Count; i++)
        {
            if (!_obstacles[i].MayOverlap(min, max)) continue;
            int last = _pieces.Count;
            for (int piece = first; piece < last; piece++) Cut(piece, _obstacles[i].Outline, i * Footprint.MaxCorners);
            RemoveEmptyPieces(first);
        }
    }

    /// <summary>Cuts an obstacle out of a piece of ground. The rest of this piece is divided into new pieces.</summary>
    private void Cut(int piece, Vector2[] obstacle, int firstCorner)
    {
        _remaining.Clear();
        _remaining.AddRange(Corners(piece));
        _covered.Clear();
        _covered.AddRange(_remaining);
        for (int i = 0; i < obstacle.Length && _covered.Count > 0; i++)
            Clip(_covered, obstacle, i, firstCorner, keepLeft: true);
        bool isBesideObstacle = Area(CollectionsMarshal.AsSpan(_covered)) < MinPieceArea;
        if (isBesideObstacle) return;

        int area = _pieces[piece].Area;
        // Each side of the obstacle cuts off the part of the piece that is outside of that side. At the end, only the
        // part below the obstacle remains.
        for (int i = 0; i < obstacle.Length; i++)
        {
            _outside.Clear();
            _outside.AddRange(_remaining);
            Clip(_outside, obstacle, i, firstCorner, keepLeft: false);
            var outside = CollectionsMarshal.AsSpan(_outside);
            if (Area(outside) > MinPieceArea) Add(outside, area);
            Clip(_remaining, obstacle, i, firstCorner, keepLeft: true);
        }
        CollectionsMarshal.AsSpan(_pieces)[piece].Count = 0;
    }

    private void Add(ReadOnlySpan<Corner> shape, int area)
    {
        _pieces.Add(new Piece { First = _corners.Count, Count = shape.Length, Area = area, FirstPortal = -1 });
        _corners.AddRange(shape);
    }

    /// <summary>Removes the pieces that were cut into smaller ones.</summary>
    private void RemoveEmptyPieces(int first)
    {
        int kept = first;
        for (int i = first; i < _pieces.Count; i++)
            if (_pieces[i].Count > 0) _pieces[kept++] = _pieces[i];
        _pieces.RemoveRange(kept, _pieces.Count - kept);
    }

    /// <summary>Keeps the part of a shape that is on one side of an obstacle's edge.</summary>
    private void Clip(List<Corner> shape, Vector2[] obstacle, int side, int firstCorner, bool keepLeft)
    {
        _clipped.Clear();
        DoubleVector2 from = obstacle[side], to = obstacle[(side + 1) % obstacle.Length];
        var direction = (keepLeft ? to - from : from - to).Direction;
        int line = FirstCut + firstCorner + side;
        for (int i = 0; i < shape.Count; i++)
        {
            var (a, b) = (shape[i], shape[(i + 1) % shape.Count]);
            double sideA = Distance(a.At), sideB = Distance(b.At);
            if (sideA >= 0) _clipped.Add(sideB < 0 && sideA == 0 ? a with { Line = line } : a);
            if (sideA > 0 && sideB < 0) _clipped.Add(Between(line));
            else if (sideA < 0 && sideB > 0) _clipped.Add(Between(a.Line));

            Corner Between(int newLine)
            {
                var at = a.At + (b.At - a.At) * (sideA / (sideA - sideB));
                int corner = IsSame(at, from) ? side : IsSame(at, to) ? (side + 1) % obstacle.Length : -1;
                return new Corner(at, newLine, corner < 0 ? -1 : ground.PointCount + firstCorner + corner);
            }
        }
        shape.Clear();
        if (_clipped.Count >= 3) shape.AddRange(_clipped);

        // Returns the distance from the line of the cut. Tiny distances count as zero, so that a corner next to this
        // line is not replaced by a new one.
        double Distance(DoubleVector2 at)
        {
            double distance = DoubleVector2.Cross(direction, at - from);
            return Math.Abs(distance) > Epsilon ? distance : 0;
        }
    }

    private static bool IsSame(DoubleVector2 a, DoubleVector2 b) => DoubleVector2.Distance(a, b) < 1e-8;

    private static double Area(ReadOnlySpan<Corner> shape)
    {
        double twice = 0;
        for (int i = 2; i < shape.Length; i++)
            twice += DoubleVector2.Cross(shape[i - 1].At - shape[0].At, shape[i].At - shape[0].At);
        return twice / 2;
    }

    private ReadOnlySpan<Corner> Corners(int piece) =>
        CollectionsMarshal.AsSpan(_corners).Slice(_pieces[piece].First, _pieces[piece].Count);

    // ---- Portals ----

    /// <summary>Adds portals where two pieces of ground touch.</summary>
    /// <remarks>
    /// Two pieces of the same polygon touch where an obstacle has cut it. Two pieces of neighbouring polygons touch
    /// along the side that these polygons share.
    /// </remarks>
    /// <param name="line">
    /// If the pieces belong to neighbouring polygons: the number of the shared side in the polygon of
    /// <paramref name="piece"/>.
    /// </param>
    /// <param name="otherLine">
    /// If the pieces belong to neighbouring polygons: the number of the shared side in the polygon of
    /// <paramref name="other"/>.
    /// </param>
    private void Connect(int piece, int other, int line = FirstCut, int otherLine = 0)
    {
        var corners1 = Corners(piece);
        var corners2 = Corners(other);
        for (int i = 0; i < corners1.Length; i++)
        {
            if (line < FirstCut ? corners1[i].Line != line : corners1[i].Line < FirstCut) continue;
            for (int j = 0; j < corners2.Length; j++)
            {
                if (corners2[j].Line != (line < FirstCut ? otherLine : corners1[i].Line)) continue;
                DoubleVector2 a = corners1[i].At, b = corners1[(i + 1) % corners1.Length].At;
                DoubleVector2 c = corners2[j].At, d = corners2[(j + 1) % corners2.Length].At;
                // The pieces touch along their sides a-b and c-d, which run in opposite directions. The portal is the
                // stretch where these sides overlap.
                var direction = b - a;
                double length = direction.Length;
                if (length < MinPortalWidth) continue;
                direction *= 1 / length;
                double from = Math.Max(0, DoubleVector2.Dot(d - a, direction));
                double to = Math.Min(length, DoubleVector2.Dot(c - a, direction));
                if (to - from < MinPortalWidth) continue;
                var right = PortalEndAt(a + direction * from, corners1[i], corners2[(j + 1) % corners2.Length]);
                var left = PortalEndAt(a + direction * to, corners1[(i + 1) % corners1.Length], corners2[j]);
                AddPortal(piece, other, left, right);
                AddPortal(other, piece, right, left);
            }
        }
    }

    private static PortalEnd PortalEndAt(DoubleVector2 at, in Corner own, in Corner their)
    {
        if (own.PathCorner >= 0 && IsSame(at, own.At)) return new(at, own.PathCorner);
        if (their.PathCorner >= 0 && IsSame(at, their.At)) return new(at, their.PathCorner);
        return new(at, -1);
    }

    private void AddPortal(int from, int to, in PortalEnd left, in PortalEnd right)
    {
        ref var piece = ref CollectionsMarshal.AsSpan(_pieces)[from];
        _portals.Add(new Portal
        {
            To = to,
            Next = piece.FirstPortal,
            Left = left,
            Right = right,
            RightToLeft = (left.At - right.At).Direction
        });
        piece.FirstPortal = _portals.Count - 1;
    }

    private void FindIslands()
    {
        if (_islands.Length < _pieces.Count) Array.Resize(ref _islands, _pieces.Count * 2);
        Array.Fill(_islands, -1);
        for (int first = 0; first < _pieces.Count; first++)
        {
            if (_islands[first] >= 0) continue;
            _islands[first] = first;
            _unvisited.Push(first);
            while (_unvisited.TryPop(out int piece))
                for (int portal = _pieces[piece].FirstPortal; portal >= 0; portal = _portals[portal].Next)
                {
                    if (_islands[_portals[portal].To] >= 0) continue;
                    _islands[_portals[portal].To] = first;
                    _unvisited.Push(_portals[portal].To);
                }
        }
    }

    private double AreaOf(int island)
    {
        double area = 0;
        for (int piece = 0; piece < _pieces.Count; piece++)
            if (_islands[piece] == island) area += Area(Corners(piece));
        return area;
    }

    // ---- Nearest points ----

    /// <summary>
    /// Returns the index of the nearest piece of ground without obstacles, or -1 if there is none within the distance
    /// <paramref name="within"/>.
    /// </summary>
    /// <param name="isCovered">True if there is ground at the point, but an obstacle stands on it.</param>
    private int Find(Vector2 point, float within, int areas, out DoubleVector2 at, out bool isCovered)
    {
        isCovered = false;
        int triangle = ground.Nearest(point, within, areas, out var on);
        at = on;
        if (triangle < 0) return -1;
        int polygon = ground.PolygonOf(triangle);
        for (int piece = _firstPiece[polygon]; piece < _firstPiece[polygon + 1]; piece++)
            if (DoubleVector2.Distance(NearestOf(piece, at), at) < 1e-4) return piece;

        isCovered = true;
        return NearestPiece(point, areas, -1, out at);
    }

    /// <summary>
    /// Finds the piece of ground nearest to a point by checking all pieces. Only necessary if the point is under an
    /// obstacle, or is a goal that cannot be reached.
    /// </summary>
    /// <param name="island">Searches only this group of connected pieces of ground. -1 for all pieces.</param>
    private int NearestPiece(DoubleVector2 point, int areas, int island, out DoubleVector2 at)
    {
        int found = -1;
        double nearest = double.MaxValue;
        at = point;
        for (int piece = 0; piece < _pieces.Count; piece++)
        {
            if ((areas >> _pieces[piece].Area & 1) == 0 || island >= 0 && _islands[piece] != island) continue;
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
