using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The ground as it is open now: each field, or what obstacles leave of it, cut into convex pieces with doors between them. Cutting takes
/// far less than triangulating anew, so obstacles may come and go at any time.
/// </summary>
internal sealed class OpenGround(Ground ground)
{
    /// <summary>A corner tells which line the side after it lies on: up to this they are the field's own sides, from here on the cuts of obstacles.</summary>
    public const int FirstCut = 32;

    private const float NarrowestDoor = 0.001f, SmallestPiece = 1e-7f, Dust = 1e-5f;

    /// <summary>A convex shape on which one can walk straight anywhere.</summary>
    private struct Piece
    {
        public int First, Count;                            // of its corners
        public int Area, FirstDoor;
    }

    /// <summary>A post of a door. Ways bend only around certain corners, which have a number; others are -1.</summary>
    private readonly record struct Post(Vector2 At, int Bend);

    private struct Door
    {
        public int To, Next;
        public Post Left, Right;                            // as seen by whoever walks through
        public Vector2 Along;                               // from the right post to the left one
    }

    private readonly record struct Corner(Vector2 At, int Line, int Bend);

    private readonly List<Piece> pieces = [];
    private readonly List<Corner> corners = [];
    private readonly List<Door> doors = [];
    private readonly int[] firstPiece = new int[ground.Fields.Length + 1];

    // ---- What obstacles leave ----

    public void Build(IReadOnlyList<Footprint> obstacles)
    {
        pieces.Clear();
        corners.Clear();
        doors.Clear();
        var fields = ground.Fields;
        for (int i = 0; i < fields.Length; i++)
        {
            firstPiece[i] = pieces.Count;
            Cut(fields[i], obstacles);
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
        int bends = ground.PointCount + obstacles.Count * Footprint.MostCorners;
        if (reachedBend.Length < bends)
        {
            Array.Resize(ref reachedBend, bends * 2);
            Array.Resize(ref shortest, bends * 2);
        }
        if (passedDoors.Length < doors.Count) Array.Resize(ref passedDoors, doors.Count * 2);
        if (reachedPiece.Length >= pieces.Count) return;
        Array.Resize(ref reachedPiece, pieces.Count * 2);
        Array.Resize(ref circled, pieces.Count * 2);
    }

    private readonly List<Corner> whole = [], rest = [], outside = [];

    private void Cut(in Ground.Field field, IReadOnlyList<Footprint> obstacles)
    {
        int first = pieces.Count;
        whole.Clear();
        Vector2 min = new(float.MaxValue), max = new(float.MinValue);
        for (int side = 0; side < field.SideCount; side++)
        {
            int corner = ground.Sides[field.FirstSide + side].Corner;
            var at = ground.Point(corner);
            whole.Add(new(at, side, ground.BendAt(corner)));
            (min, max) = (Vector2.Min(min, at), Vector2.Max(max, at));
        }
        Add(CollectionsMarshal.AsSpan(whole), field.Area);
        for (int i = 0; i < obstacles.Count; i++)
        {
            if (!obstacles[i].MayMeet(min, max)) continue;
            int last = pieces.Count;
            for (int piece = first; piece < last; piece++) Cut(piece, obstacles[i].Outline, i * Footprint.MostCorners);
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
        if (Area(rest) < SmallestPiece) return;             // they only come near each other

        int area = pieces[piece].Area;
        for (int i = 0; i < obstacle.Length; i++)
        {
            outside.Clear();
            outside.AddRange(whole);
            Clip(outside, obstacle, i, firstCorner, keepLeft: false);
            if (Area(outside) > SmallestPiece) Add(CollectionsMarshal.AsSpan(outside), area);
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
        Vector2 from = obstacle[side], to = obstacle[(side + 1) % obstacle.Length], way = (keepLeft ? to - from : from - to).Normalized();
        int line = FirstCut + firstCorner + side;
        for (int i = 0; i < shape.Count; i++)
        {
            var (a, b) = (shape[i], shape[(i + 1) % shape.Count]);
            float sideA = Distance(a.At), sideB = Distance(b.At);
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
        float Distance(Vector2 at) => Flat.Cross(way, at - from) is var distance && Math.Abs(distance) > 1e-4f ? distance : 0;
    }

    private static bool IsSame(Vector2 a, Vector2 b) => Vector2.DistanceSquared(a, b) < 1e-7f;

    private static float Area(List<Corner> shape)
    {
        float twice = 0;
        for (int i = 2; i < shape.Count; i++) twice += Flat.Cross(shape[i - 1].At - shape[0].At, shape[i].At - shape[0].At);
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
                Vector2 a = own[i].At, b = own[(i + 1) % own.Length].At, c = their[j].At, d = their[(j + 1) % their.Length].At;
                // The sides run against each other; the door is where they overlap.
                var way = b - a;
                float length = way.Length();
                if (length < NarrowestDoor) continue;
                way /= length;
                float from = Math.Max(0, Vector2.Dot(d - a, way)), to = Math.Min(length, Vector2.Dot(c - a, way));
                if (to - from < NarrowestDoor) continue;
                var right = PostAt(a + way * from, own[i], their[(j + 1) % their.Length]);
                var left = PostAt(a + way * to, own[(i + 1) % own.Length], their[j]);
                Open(piece, other, left, right);
                Open(other, piece, right, left);
            }
        }
    }

    private static Post PostAt(Vector2 at, in Corner own, in Corner their) =>
        new(at, own.Bend >= 0 && IsSame(at, own.At) ? own.Bend : their.Bend >= 0 && IsSame(at, their.At) ? their.Bend : -1);

    private void Open(int from, int to, in Post left, in Post right)
    {
        ref var piece = ref CollectionsMarshal.AsSpan(pieces)[from];
        doors.Add(new Door { To = to, Next = piece.FirstDoor, Left = left, Right = right, Along = (left.At - right.At).Normalized() });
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

    // ---- Ways ----

    /// <summary>
    /// All ways that last bent at one point and now look through part of a door into the next piece: they need not be told apart before they
    /// bend again, so the first one to see the goal is the shortest of all.
    /// </summary>
    private struct View
    {
        public Vector2 Bend, Came;                          // and the direction in which one came there
        public bool BendsRight;
        public Post Left, Right;
        public float Way;                                   // up to the bend
        public int From, Into, Door, Before;                // pieces, what it looks through, and the view that it came from
    }

    private readonly List<View> views = [];
    private readonly PriorityQueue<int, float> open = new();
    private float[] shortest = [];                          // way to each bend, of the search in which it was last reached
    private int[] reachedBend = [], reachedPiece = [], circled = [];
    private (int Search, float Latest, int Bend, bool BendsRight)[] passedDoors = [];    // by when one can be at any place of each door, and who looked through it last
    private int search;

    /// <summary>
    /// The shortest way, as the points where it bends. If the goal cannot be reached, it ends as near to it as one can get.
    /// </summary>
    /// <param name="reach">How far start and goal may lie from the ground.</param>
    public PathStatus FindPath(Vector2 from, Vector2 to, int areas, float reach, List<Vector2> into)
    {
        into.Clear();
        int start = Find(from, reach, areas, out var begin, out _), goal = Find(to, reach, areas, out var end, out bool isCovered);
        if (start < 0 || goal < 0) return PathStatus.Invalid;
        int nearest = goal;
        if (islands[start] != islands[goal]) nearest = NearestPiece(end, areas, islands[start], out _);
        else if (Search(start, begin, goal, end, areas, into, out nearest)) return isCovered ? PathStatus.Partial : PathStatus.Complete;
        Search(start, begin, nearest, NearestOf(nearest, end), areas, into, out _);
        return PathStatus.Partial;
    }

    /// <param name="nearest">Of all pieces that can be reached the one nearest to the goal.</param>
    private bool Search(int start, Vector2 from, int goal, Vector2 to, int areas, List<Vector2> into, out int nearest)
    {
        search++;
        views.Clear();
        open.Clear();
        nearest = start;
        into.Add(from);
        if (start == goal)
        {
            if (!IsSame(from, to)) into.Add(to);
            return true;
        }
        float missing = Vector2.DistanceSquared(NearestOf(start, to), to);
        reachedPiece[start] = search;
        for (int door = pieces[start].FirstDoor; door >= 0; door = doors[door].Next)
            Look(new View { Bend = from, Left = doors[door].Left, Right = doors[door].Right, From = start, Into = doors[door].To, Door = door, Before = -1 }, areas, to);

        while (open.TryDequeue(out int index, out _))
        {
            var view = views[index];
            if (view.Into == goal)
            {
                Tell(index, to, into);
                return true;
            }
            if (reachedPiece[view.Into] != search)
            {
                reachedPiece[view.Into] = search;
                float away = Vector2.DistanceSquared(NearestOf(view.Into, to), to);
                if (away < missing) (missing, nearest) = (away, view.Into);
            }
            GoOn(view, index, areas, to);
        }
        into.Clear();
        return false;
    }

    /// <summary>Through each door of the piece one sees a part; around the edges of the view one must bend to see the rest.</summary>
    private void GoOn(in View view, int index, int areas, Vector2 goal)
    {
        // Edges of what is seen; from a corner one sees all around, but whoever turns right around it does not go on to the left.
        Vector2 rightEdge = default, leftEdge = default;
        bool isAtPost = IsSame(view.Bend, view.Left.At) || IsSame(view.Bend, view.Right.At);
        if (!isAtPost) (rightEdge, leftEdge) = ((view.Right.At - view.Bend).Normalized(), (view.Left.At - view.Bend).Normalized());
        else if (view.Came == Vector2.Zero)
        {
            if (circled[view.Into] == search) return;       // the start lies where several pieces meet
            circled[view.Into] = search;
        }
        else if (view.BendsRight) leftEdge = view.Came;
        else rightEdge = view.Came;

        for (int i = pieces[view.Into].FirstDoor; i >= 0; i = doors[i].Next)
        {
            ref readonly var door = ref CollectionsMarshal.AsSpan(doors)[i];
            if (door.To == view.From) continue;
            if (!isAtPost && Flat.Cross(door.Along, view.Bend - door.Right.At) < Dust)
            {
                // It is seen from its edge: one walks along a wall and turns where that ends, or must first go around something else.
                bool isLeft = Flat.Cross(leftEdge + rightEdge, door.Left.At + door.Right.At - 2 * view.Bend) > 0;
                var near = isLeft ? door.Left : door.Right;
                if (Flat.Cross(rightEdge, near.At - view.Bend) >= -Dust && Flat.Cross(leftEdge, near.At - view.Bend) <= Dust) Bend(near, !isLeft, door.Right, door.Left, view);
                Bend(isLeft ? view.Left : view.Right, !isLeft, door.Right, door.Left, view);
                continue;
            }
            // The part that is seen, from the right post to the left one.
            float from = rightEdge == default ? 0 : Pass(door, rightEdge, view.Bend, isLeftInside: true);
            float to = leftEdge == default ? 1 : Pass(door, leftEdge, view.Bend, isLeftInside: false);
            if (to - from > 1e-6f) Look(view with { Right = At(door, from), Left = At(door, to), From = view.Into, Into = door.To, Door = i, Before = index }, areas, goal);
            if (isAtPost) continue;
            if (from > 1e-6f) Bend(view.Right, true, door.Right, At(door, from), view);
            if (to < 1 - 1e-6f) Bend(view.Left, false, At(door, to), door.Left, view);

            void Bend(in Post around, bool isRight, in Post right, in Post left, in View view)
            {
                if (around.Bend < 0) return;
                var way = around.At - view.Bend;
                Look(new View
                {
                    Bend = around.At, Came = way.Normalized(), BendsRight = isRight, Way = view.Way + way.Length(), Right = right, Left = left,
                    From = view.Into, Into = doors[i].To, Door = i, Before = index
                }, areas, goal, around.Bend);
            }
        }
    }

    /// <summary>
    /// Where the edge of a view crosses a door: 0 at the right post, 1 at the left one. What lies along the edge is still seen; a door that is
    /// seen from behind is not.
    /// </summary>
    private static float Pass(in Door door, Vector2 edge, Vector2 from, bool isLeftInside)
    {
        float right = Flat.Cross(edge, door.Right.At - from), left = Flat.Cross(edge, door.Left.At - from);
        if (!isLeftInside) (right, left) = (-right, -left);
        var (all, none) = isLeftInside ? (0, 1) : (1, 0);
        if (right >= -Dust && left >= -Dust) return all;
        if (right <= Dust && left <= Dust || right < left != isLeftInside) return none;
        return right / (right - left);
    }

    /// <summary>A place that all but lies at a post is that post: ways bend there.</summary>
    private static Post At(in Door door, float part)
    {
        var at = door.Right.At + (door.Left.At - door.Right.At) * part;
        return IsSame(at, door.Right.At) ? door.Right : IsSame(at, door.Left.At) ? door.Left : new Post(at, -1);
    }

    private void Look(in View view, int areas, Vector2 goal, int bend = -1)
    {
        if ((areas >> pieces[view.Into].Area & 1) == 0) return;
        if (bend >= 0)
        {
            if (reachedBend[bend] == search && shortest[bend] < view.Way - Dust) return;
            (reachedBend[bend], shortest[bend]) = (search, view.Way);
        }
        // Whoever reaches this part of the door later than another could by walking along the door need not go on.
        ref var passed = ref passedDoors[view.Door];
        float soonest = view.Way + Vector2.Distance(view.Bend, Flat.Nearest(view.Right.At, view.Left.At, view.Bend));
        if (passed.Search == search && (soonest > passed.Latest + Dust || bend >= 0 && passed.Bend == bend && passed.BendsRight == view.BendsRight)) return;
        var door = doors[view.Door];
        float latest = view.Way + Math.Min(
            Vector2.Distance(view.Bend, view.Left.At) + Math.Max(Vector2.Distance(view.Left.At, door.Left.At), Vector2.Distance(view.Left.At, door.Right.At)),
            Vector2.Distance(view.Bend, view.Right.At) + Math.Max(Vector2.Distance(view.Right.At, door.Left.At), Vector2.Distance(view.Right.At, door.Right.At)));
        passed = (search, passed.Search == search ? Math.Min(latest, passed.Latest) : latest, bend, view.BendsRight);

        views.Add(view);
        open.Enqueue(views.Count - 1, view.Way + Least(view, goal));
    }

    /// <summary>The least that is missing: straight through the door, or around its nearer post.</summary>
    private float Least(in View view, Vector2 goal)
    {
        var along = doors[view.Door].Along;
        float side = Flat.Cross(along, goal - view.Right.At);
        if (side > 0) goal -= 2 * side * Flat.Left(along);  // back on this side of the door: as far as its mirror image
        var straight = goal - view.Bend;
        if (Flat.Cross(straight, view.Left.At - view.Bend) < 0) return Vector2.Distance(view.Bend, view.Left.At) + Vector2.Distance(view.Left.At, goal);
        if (Flat.Cross(straight, view.Right.At - view.Bend) > 0) return Vector2.Distance(view.Bend, view.Right.At) + Vector2.Distance(view.Right.At, goal);
        return straight.Length();
    }

    private void Tell(int last, Vector2 goal, List<Vector2> into)
    {
        int first = into.Count;
        into.Add(goal);
        var view = views[last];
        var straight = goal - view.Bend;
        if (Flat.Cross(straight, view.Left.At - view.Bend) < -1e-6f) Add(view.Left.At);
        else if (Flat.Cross(straight, view.Right.At - view.Bend) > 1e-6f) Add(view.Right.At);
        for (int i = last; i >= 0; i = views[i].Before) Add(views[i].Bend);
        into.Reverse(first, into.Count - first);
        if (into.Count > first && IsSame(into[first], into[first - 1])) into.RemoveAt(first);

        void Add(Vector2 point)
        {
            if (!IsSame(into[^1], point)) into.Add(point);
        }
    }

    // ---- Places ----

    /// <summary>The open piece nearest to a point.</summary>
    /// <param name="isCovered">There is ground, but something stands on it.</param>
    private int Find(Vector2 point, float within, int areas, out Vector2 at, out bool isCovered)
    {
        isCovered = false;
        int triangle = ground.Nearest(point, within, areas, out at);
        if (triangle < 0) return -1;
        int field = ground.FieldOf(triangle);
        for (int piece = firstPiece[field]; piece < firstPiece[field + 1]; piece++)
            if (Vector2.DistanceSquared(NearestOf(piece, at), at) < 1e-8f) return piece;

        isCovered = true;
        return NearestPiece(point, areas, -1, out at);
    }

    /// <summary>Looks at all of them: only obstacles and far shores ask for that.</summary>
    /// <param name="island">Only there; -1 is anywhere.</param>
    private int NearestPiece(Vector2 point, int areas, int island, out Vector2 at)
    {
        int found = -1;
        float nearest = float.MaxValue;
        at = point;
        for (int piece = 0; piece < pieces.Count; piece++)
        {
            if ((areas >> pieces[piece].Area & 1) == 0 || island >= 0 && islands[piece] != island) continue;
            var on = NearestOf(piece, point);
            float distance = Vector2.DistanceSquared(on, point);
            if (distance < nearest) (nearest, found, at) = (distance, piece, on);
        }
        return found;
    }

    private Vector2 NearestOf(int piece, Vector2 point)
    {
        var shape = Corners(piece);
        Span<Vector2> outline = stackalloc Vector2[shape.Length];
        for (int i = 0; i < shape.Length; i++) outline[i] = shape[i].At;
        return Flat.Nearest(outline, point);
    }
}
