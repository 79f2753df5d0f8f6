using System.Runtime.InteropServices;

namespace Engine;

internal sealed partial class OpenGround
{
    private const float ShortestLeg = 3e-4f;
    private const double StepInside = 0.01;                 // metres
    private const double Room = 2;                          // square metres: less of it between things is no place to go to
    private const int MostViews = 50_000;                   // far more than any way needs: one that is not found costs a moment, not all memory

    /// <summary>
    /// All ways that last bent at one point and now look through part of a door into the next piece: they need not be told apart before they
    /// bend again, so the first one to see the goal is the shortest of all.
    /// </summary>
    private struct View
    {
        public DoubleVector2 Bend, Came;                             // and the direction in which one came there
        public bool BendsRight;
        public Post Left, Right;
        public double Way;                                  // up to the bend
        public int From, Into, Door, Before;                // pieces, what it looks through, and the view that it came from
    }

    /// <summary>By when one can be anywhere in a door, and around which corner it was last looked through.</summary>
    private readonly record struct Passed(int Search, double Latest, int Bend, bool BendsRight, double Way);

    private readonly List<View> views = [];
    private readonly PriorityQueue<int, double> open = new();
    private double[] shortest = [];                         // way to each bend, of the search in which it was last reached
    private int[] reachedBend = [], reachedPiece = [], circled = [];
    private Passed[] passedDoors = [];
    private int search;

    private void MakeRoomForSearch(int bends)
    {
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

    /// <summary>
    /// The shortest way, as the points where it bends. If the goal cannot be reached, it ends as near to it as one can get.
    /// </summary>
    /// <param name="reach">How far start and goal may lie from the ground.</param>
    /// <param name="beyond">The goal, if there is room at it but no way to it.</param>
    public PathStatus FindPath(Vector2 from, Vector2 to, int areas, float reach, List<Vector2> into, out Vector2? beyond)
    {
        Refresh();
        beyond = null;
        into.Clear();
        int start = Find(from, reach, areas, out var begin, out _), goal = Find(to, reach, areas, out var end, out bool isCovered);
        if (start < 0 || goal < 0) return PathStatus.Invalid;
        int nearest;
        if (islands[start] != islands[goal])
        {
            if (AreaOf(islands[goal]) > Room) beyond = (Vector2)end;
            nearest = NearestPiece(end, areas, islands[start], out _);
        }
        else if (FindWay(start, begin, goal, end, areas, into, out nearest)) return isCovered ? PathStatus.Partial : PathStatus.Complete;
        return FindWay(start, begin, nearest, NearestOf(nearest, end), areas, into, out _) ? PathStatus.Partial : PathStatus.Invalid;
    }

    /// <summary>Who stands all but on a corner may see none of the doors around it. A little further in one does.</summary>
    private bool FindWay(int start, DoubleVector2 from, int goal, DoubleVector2 to, int areas, List<Vector2> into, out int nearest)
    {
        if (Search(start, from, goal, to, areas, into, out nearest)) return true;
        var middle = default(DoubleVector2);
        foreach (var corner in Corners(start)) middle += corner.At * (1.0 / pieces[start].Count);
        var inwards = middle - from;
        if (!Search(start, from + inwards * Math.Min(0.5, StepInside / inwards.Length), goal, to, areas, into, out nearest)) return false;
        into[0] = (Vector2)from;
        return true;
    }

    /// <param name="nearest">Of all pieces that can be reached the one nearest to the goal.</param>
    private bool Search(int start, DoubleVector2 from, int goal, DoubleVector2 to, int areas, List<Vector2> into, out int nearest)
    {
        search++;
        views.Clear();
        open.Clear();
        nearest = start;
        into.Add((Vector2)from);
        if (start == goal)
        {
            if (!IsSame(from, to)) into.Add((Vector2)to);
            return true;
        }
        double missing = DoubleVector2.Distance(NearestOf(start, to), to);
        reachedPiece[start] = search;
        for (int door = pieces[start].FirstDoor; door >= 0; door = doors[door].Next)
            Look(new View { Bend = from, Left = doors[door].Left, Right = doors[door].Right, From = start, Into = doors[door].To, Door = door, Before = -1 }, areas, to);

        while (views.Count < MostViews && open.TryDequeue(out int index, out _))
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
                double away = DoubleVector2.Distance(NearestOf(view.Into, to), to);
                if (away < missing) (missing, nearest) = (away, view.Into);
            }
            GoOn(view, index, areas, to);
        }
        into.Clear();
        return false;
    }

    /// <summary>Through each door of the piece one sees a part; around the edges of the view one must bend to see the rest.</summary>
    private void GoOn(in View view, int index, int areas, DoubleVector2 goal)
    {
        // Edges of what is seen; from a corner one sees all around, but whoever turns right around it does not go on to the left.
        DoubleVector2 rightEdge = default, leftEdge = default;
        bool isAtPost = IsSame(view.Bend, view.Left.At) || IsSame(view.Bend, view.Right.At);
        if (!isAtPost) (rightEdge, leftEdge) = ((view.Right.At - view.Bend).Direction, (view.Left.At - view.Bend).Direction);
        else if (view.Came == default)
        {
            if (circled[view.Into] == search) return;       // the start lies where several pieces meet
            circled[view.Into] = search;
        }
        else if (view.BendsRight) leftEdge = view.Came;
        else rightEdge = view.Came;

        for (int i = pieces[view.Into].FirstDoor; i >= 0; i = doors[i].Next)
        {
            ref readonly var door = ref CollectionsMarshal.AsSpan(doors)[i];
            if (door.To == view.From || isAtPost && HasCircled(index, door.To)) continue;
            if (!isAtPost && DoubleVector2.Cross(door.Along, view.Bend - door.Right.At) < Dust)
            {
                // It is seen from its edge: one walks along a wall and turns where that ends, or must first go around something else.
                bool isLeft = DoubleVector2.Cross(leftEdge + rightEdge, door.Left.At + door.Right.At - view.Bend * 2) > 0;
                var near = isLeft ? door.Left : door.Right;
                if (DoubleVector2.Cross(rightEdge, near.At - view.Bend) >= -Dust && DoubleVector2.Cross(leftEdge, near.At - view.Bend) <= Dust) Bend(near, !isLeft, door.Right, door.Left, view);
                Bend(isLeft ? view.Left : view.Right, !isLeft, door.Right, door.Left, view);
                continue;
            }
            // The part that is seen, from the right post to the left one.
            double from = rightEdge == default ? 0 : Pass(door, rightEdge, view.Bend, isLeftInside: true);
            double to = leftEdge == default ? 1 : Pass(door, leftEdge, view.Bend, isLeftInside: false);
            if (to - from > Dust) Look(view with { Right = At(door, from), Left = At(door, to), From = view.Into, Into = door.To, Door = i, Before = index }, areas, goal);
            if (isAtPost) continue;
            if (from > Dust) Bend(view.Right, true, door.Right, At(door, from), view);
            if (to < 1 - Dust) Bend(view.Left, false, At(door, to), door.Left, view);

            void Bend(in Post around, bool isRight, in Post right, in Post left, in View view)
            {
                if (around.Bend < 0 || IsSame(around.At, view.Bend)) return;
                var way = around.At - view.Bend;
                Look(new View
                {
                    Bend = around.At, Came = way.Direction, BendsRight = isRight, Way = view.Way + way.Length, Right = right, Left = left,
                    From = view.Into, Into = doors[i].To, Door = i, Before = index
                }, areas, goal, around.Bend);
            }
        }
    }

    /// <summary>Around a post that nothing blocks any more one could go for ever without getting farther.</summary>
    private bool HasCircled(int index, int piece)
    {
        var bend = views[index].Bend;
        for (int i = index; i >= 0 && IsSame(views[i].Bend, bend); i = views[i].Before)
            if (views[i].Into == piece) return true;
        return false;
    }

    /// <summary>
    /// Where the edge of a view crosses a door: 0 at the right post, 1 at the left one. What lies along the edge is still seen; a door that is
    /// seen from behind is not.
    /// </summary>
    private static double Pass(in Door door, DoubleVector2 edge, DoubleVector2 from, bool isLeftInside)
    {
        double right = DoubleVector2.Cross(edge, door.Right.At - from), left = DoubleVector2.Cross(edge, door.Left.At - from);
        if (!isLeftInside) (right, left) = (-right, -left);
        var (all, none) = isLeftInside ? (0, 1) : (1, 0);
        if (right >= -Dust && left >= -Dust) return all;
        if (right <= Dust && left <= Dust || right < left != isLeftInside) return none;
        return right / (right - left);
    }

    /// <summary>A place that all but lies at a post is that post: ways bend there.</summary>
    private static Post At(in Door door, double part)
    {
        var at = door.Right.At + (door.Left.At - door.Right.At) * part;
        return IsSame(at, door.Right.At) ? door.Right : IsSame(at, door.Left.At) ? door.Left : new Post(at, -1);
    }

    private void Look(in View view, int areas, DoubleVector2 goal, int bend = -1)
    {
        if ((areas >> pieces[view.Into].Area & 1) == 0) return;
        if (bend >= 0)
        {
            if (reachedBend[bend] == search && shortest[bend] < view.Way - Dust) return;
            (reachedBend[bend], shortest[bend]) = (search, view.Way);
        }
        // Whoever reaches this part of the door later than another could by walking along the door need not go on.
        ref var passed = ref passedDoors[view.Door];
        double soonest = view.Way + DoubleVector2.Distance(view.Bend, DoubleVector2.Nearest(view.Right.At, view.Left.At, view.Bend));
        if (passed.Search == search && (soonest > passed.Latest + Dust || bend >= 0 && passed.Bend == bend && passed.BendsRight == view.BendsRight && passed.Way <= view.Way + Dust)) return;
        var door = doors[view.Door];
        double latest = view.Way + Math.Min(
            DoubleVector2.Distance(view.Bend, view.Left.At) + Math.Max(DoubleVector2.Distance(view.Left.At, door.Left.At), DoubleVector2.Distance(view.Left.At, door.Right.At)),
            DoubleVector2.Distance(view.Bend, view.Right.At) + Math.Max(DoubleVector2.Distance(view.Right.At, door.Left.At), DoubleVector2.Distance(view.Right.At, door.Right.At)));
        passed = new(search, passed.Search == search ? Math.Min(latest, passed.Latest) : latest, bend, view.BendsRight, view.Way);

        views.Add(view);
        open.Enqueue(views.Count - 1, view.Way + Least(view, goal));
    }

    /// <summary>The least that is missing: straight through the door, or around its nearer post.</summary>
    private double Least(in View view, DoubleVector2 goal)
    {
        var along = doors[view.Door].Along;
        double side = DoubleVector2.Cross(along, goal - view.Right.At);
        if (side > 0) goal -= along.Left * (2 * side);  // back on this side of the door: as far as its mirror image
        var straight = goal - view.Bend;
        if (DoubleVector2.Cross(straight, view.Left.At - view.Bend) < 0) return DoubleVector2.Distance(view.Bend, view.Left.At) + DoubleVector2.Distance(view.Left.At, goal);
        if (DoubleVector2.Cross(straight, view.Right.At - view.Bend) > 0) return DoubleVector2.Distance(view.Bend, view.Right.At) + DoubleVector2.Distance(view.Right.At, goal);
        return straight.Length;
    }

    private void Tell(int last, DoubleVector2 goal, List<Vector2> into)
    {
        int first = into.Count;
        into.Add((Vector2)goal);
        var view = views[last];
        var straight = goal - view.Bend;
        if (DoubleVector2.Cross(straight, view.Left.At - view.Bend) < -Dust) Add(view.Left.At);
        else if (DoubleVector2.Cross(straight, view.Right.At - view.Bend) > Dust) Add(view.Right.At);
        for (int i = last; i >= 0; i = views[i].Before) Add(views[i].Bend);
        into.Reverse(first, into.Count - first);
        if (into.Count > first && Vector2.Distance(into[first], into[first - 1]) < ShortestLeg) into.RemoveAt(first);

        void Add(DoubleVector2 point)
        {
            if (Vector2.Distance(into[^1], (Vector2)point) > ShortestLeg) into.Add((Vector2)point);
        }
    }
}
