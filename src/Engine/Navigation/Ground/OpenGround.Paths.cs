using System.Runtime.InteropServices;

namespace Engine;

internal sealed partial class OpenGround
{
    private const float MinSegmentLength = 3e-4f;           // metres; shorter segments of a path are left out
    // Metres by which SearchWithRetry moves the start of a path away from the edge of the ground polygon that contains
    // it.
    private const double StepInside = 0.01;
    private const double MinGoalArea = 2;                   // square metres of free ground around a valid goal
    private const int MaxNodes = 50_000;                    // limits a search without a result; no path needs that many

    /// <summary>
    /// A step of the path search: the path leads straight from its last corner through a part of a portal into the next
    /// piece of ground.
    /// </summary>
    /// <remarks>
    /// Each node stands for many paths, which cross the same portal at different points. The best of these points is
    /// only known at the path's next turn.
    /// </remarks>
    private struct SearchNode
    {
        public DoubleVector2 LastCorner;                    // where the path turned last
        public DoubleVector2 ArrivalDirection;              // in which the path arrived there
        public bool TurnsRight;
        public PortalEnd Left, Right;
        public double PathLength;                           // from the start to the last corner
        public int From, Into;                              // indices of the ground before and behind the portal
        public int Portal, Previous;                        // indices of the portal and of the previous node
    }

    /// <summary>What a search has found out about one portal.</summary>
    /// <remarks>
    /// LastCorner, TurnsRight and PathLength describe the last path that was found through the portal.
    /// </remarks>
    /// <param name="Search">
    /// The <see cref="_searchNumber"/> of this search. Records of earlier searches are ignored.
    /// </param>
    /// <param name="MaxLength">Every point of the portal can be reached by a path that is not longer than this.</param>
    private readonly record struct PortalRecord(
        int Search, double MaxLength, int LastCorner, bool TurnsRight, double PathLength);

    private readonly List<SearchNode> _nodes = [];
    private readonly PriorityQueue<int, double> _openNodes = new();
    // The length of the shortest path to each corner. Only valid if _cornerSearch contains the current _searchNumber
    // for this corner.
    private double[] _shortestLength = [];
    // Index: a corner or a piece of ground. Value: the _searchNumber of the last search that has reached it.
    private int[] _cornerSearch = [], _pieceSearch = [], _startSearch = [];
    private PortalRecord[] _portalRecords = [];
    private int _searchNumber;

    private void ReserveSearchMemory(int cornerCount)
    {
        if (_cornerSearch.Length < cornerCount)
        {
            Array.Resize(ref _cornerSearch, cornerCount * 2);
            Array.Resize(ref _shortestLength, cornerCount * 2);
        }
        if (_portalRecords.Length < _portals.Count) Array.Resize(ref _portalRecords, _portals.Count * 2);
        if (_pieceSearch.Length >= _pieces.Count) return;
        Array.Resize(ref _pieceSearch, _pieces.Count * 2);
        Array.Resize(ref _startSearch, _pieces.Count * 2);
    }

    /// <summary>
    /// Finds the shortest path, as a list of its corners. If the goal cannot be reached, the path ends as close to it
    /// as possible.
    /// </summary>
    /// <param name="reach">Maximum distance of start and goal from the ground.</param>
    /// <param name="unreachableGoal">
    /// The goal if there is enough free ground around it, but no path to it. Otherwise null.
    /// </param>
    public PathStatus FindPath(
        Vector2 from, Vector2 to, int areas, float reach, List<Vector2> into, out Vector2? unreachableGoal)
    {
        Refresh();
        unreachableGoal = null;
        into.Clear();
        int start = Find(from, reach, areas, out var begin, out _);
        int goal = Find(to, reach, areas, out var end, out bool isCovered);
        if (start < 0 || goal < 0) return PathStatus.Invalid;
        int nearest;
        if (_islands[start] != _islands[goal])
        {
            if (AreaOf(_islands[goal]) > MinGoalArea) unreachableGoal = (Vector2)end;
            nearest = NearestPiece(end, areas, _islands[start], out _);
        }
        else if (SearchWithRetry(start, begin, goal, end, areas, into, out nearest))
        {
            return isCovered ? PathStatus.Partial : PathStatus.Complete;
        }
        bool isFound = SearchWithRetry(start, begin, nearest, NearestOf(nearest, end), areas, into, out _);
        return isFound ? PathStatus.Partial : PathStatus.Invalid;
    }

    /// <summary>
    /// Searches for a path through the portals that connect the pieces of ground. If the search fails, tries again from
    /// a slightly different start.
    /// </summary>
    private bool SearchWithRetry(
        int start,
        DoubleVector2 from,
        int goal,
        DoubleVector2 to,
        int areas,
        List<Vector2> into,
        out int nearest)
    {
        if (Search(start, from, goal, to, areas, into, out nearest)) return true;
        // If the path starts very close to a corner of a piece, the search may miss the portals that end there. So try
        // again from a point farther inside.
        var middle = default(DoubleVector2);
        foreach (var corner in Corners(start)) middle += corner.At * (1.0 / _pieces[start].Count);
        var inwards = middle - from;
        var inside = from + inwards * Math.Min(0.5, StepInside / inwards.Length);
        if (!Search(start, inside, goal, to, areas, into, out nearest)) return false;
        into[0] = (Vector2)from;
        return true;
    }

    /// <param name="nearest">The reachable piece of ground that is nearest to the goal.</param>
    private bool Search(
        int start,
        DoubleVector2 from,
        int goal,
        DoubleVector2 to,
        int areas,
        List<Vector2> into,
        out int nearest)
    {
        _searchNumber++;
        _nodes.Clear();
        _openNodes.Clear();
        nearest = start;
        into.Add((Vector2)from);
        if (start == goal)
        {
            if (!IsSame(from, to)) into.Add((Vector2)to);
            return true;
        }
        double smallestDistance = DoubleVector2.Distance(NearestOf(start, to), to);
        _pieceSearch[start] = _searchNumber;
        for (int portal = _pieces[start].FirstPortal; portal >= 0; portal = _portals[portal].Next)
        {
            AddNode(new SearchNode
            {
                LastCorner = from,
                Left = _portals[portal].Left,
                Right = _portals[portal].Right,
                From = start,
                Into = _portals[portal].To,
                Portal = portal,
                Previous = -1
            }, areas, to);
        }

        while (_nodes.Count < MaxNodes && _openNodes.TryDequeue(out int index, out _))
        {
            var node = _nodes[index];
            // The first path that reaches the goal is the shortest one.
            if (node.Into == goal)
            {
                BuildPath(index, to, into);
                return true;
            }
            if (_pieceSearch[node.Into] != _searchNumber)
            {
                _pieceSearch[node.Into] = _searchNumber;
                double distance = DoubleVector2.Distance(NearestOf(node.Into, to), to);
                if (distance < smallestDistance) (smallestDistance, nearest) = (distance, node.Into);
            }
            Expand(node, index, areas, to);
        }
        into.Clear();
        return false;
    }

    /// <summary>
    /// Continues the search from a piece of ground that a path has entered: adds one path for each portal that leads to
    /// a neighbouring piece.
    /// </summary>
    private void Expand(in SearchNode node, int index, int areas, DoubleVector2 goal)
    {
        // From its last corner, the path can continue in all directions between rightEdge and leftEdge; zero means no
        // limit.
        DoubleVector2 rightEdge = default, leftEdge = default;
        bool isAtPortalEnd = IsSame(node.LastCorner, node.Left.At) || IsSame(node.LastCorner, node.Right.At);
        if (!isAtPortalEnd)
        {
            rightEdge = (node.Right.At - node.LastCorner).Direction;
            leftEdge = (node.Left.At - node.LastCorner).Direction;
        }
        else if (node.ArrivalDirection == default)
        {
            // The path begins at a point where several portals meet. These may lead into the same piece of ground,
            // which has to be entered only once.
            if (_startSearch[node.Into] == _searchNumber) return;
            _startSearch[node.Into] = _searchNumber;
        }
        // After a right turn, the path can't continue to the left of its old direction. The same applies to left turns.
        else if (node.TurnsRight) leftEdge = node.ArrivalDirection;
        else rightEdge = node.ArrivalDirection;

        for (int i = _pieces[node.Into].FirstPortal; i >= 0; i = _portals[i].Next)
        {
            ref readonly var portal = ref CollectionsMarshal.AsSpan(_portals)[i];
            if (portal.To == node.From || isAtPortalEnd && HasCircled(index, portal.To)) continue;
            if (!isAtPortalEnd && DoubleVector2.Cross(portal.RightToLeft, node.LastCorner - portal.Right.At) < Epsilon)
            {
                // No straight line leads from the path's last corner through this portal, so the path has to turn.
                var toPortal = portal.Left.At + portal.Right.At - node.LastCorner * 2;
                bool isLeft = DoubleVector2.Cross(leftEdge + rightEdge, toPortal) > 0;
                var nearEnd = isLeft ? portal.Left : portal.Right;
                // The path can turn at the closer end of this portal if a straight line leads from the path's last
                // corner to this end.
                var toNearEnd = nearEnd.At - node.LastCorner;
                bool isVisible = DoubleVector2.Cross(rightEdge, toNearEnd) >= -Epsilon
                    && DoubleVector2.Cross(leftEdge, toNearEnd) <= Epsilon;
                if (isVisible) TurnAt(nearEnd, !isLeft, portal.Right, portal.Left, node);
                // The path can also turn earlier, at an end of the portal through which it has entered this piece of
                // ground.
                TurnAt(isLeft ? node.Left : node.Right, !isLeft, portal.Right, portal.Left, node);
                continue;
            }
            // The path can cross the portal between these two points: 0 is the right end of the portal, and 1 its left
            // end.
            double from = rightEdge == default ? 0 : CrossingOf(portal, rightEdge, node.LastCorner, isLeftInside: true);
            double to = leftEdge == default ? 1 : CrossingOf(portal, leftEdge, node.LastCorner, isLeftInside: false);
            if (to - from > Epsilon)
            {
                AddNode(node with
                {
                    Right = PointOn(portal, from),
                    Left = PointOn(portal, to),
                    From = node.Into,
                    Into = portal.To,
                    Portal = i,
                    Previous = index
                }, areas, goal);
            }
            if (isAtPortalEnd) continue;
            if (from > Epsilon) TurnAt(node.Right, true, portal.Right, PointOn(portal, from), node);
            if (to < 1 - Epsilon) TurnAt(node.Left, false, PointOn(portal, to), portal.Left, node);

            void TurnAt(in PortalEnd corner, bool isRight, in PortalEnd right, in PortalEnd left, in SearchNode node)
            {
                if (corner.PathCorner < 0 || IsSame(corner.At, node.LastCorner)) return;
                var leg = corner.At - node.LastCorner;
                AddNode(new SearchNode
                {
                    LastCorner = corner.At,
                    ArrivalDirection = leg.Direction,
                    TurnsRight = isRight,
                    PathLength = node.PathLength + leg.Length,
                    Right = right,
                    Left = left,
                    From = node.Into,
                    Into = _portals[i].To,
                    Portal = i,
                    Previous = index
                }, areas, goal, corner.PathCorner);
            }
        }
    }

    /// <summary>Returns whether the path has already crossed a piece of ground since its last turn.</summary>
    /// <remarks>
    /// Without this check, the search could circle forever around a corner that has open ground on all sides.
    /// </remarks>
    private bool HasCircled(int index, int piece)
    {
        var corner = _nodes[index].LastCorner;
        for (int i = index; i >= 0 && IsSame(_nodes[i].LastCorner, corner); i = _nodes[i].Previous)
            if (_nodes[i].Into == piece) return true;
        return false;
    }

    /// <summary>
    /// Returns where a line crosses a portal, from 0 (the portal's right end) to 1 (its left end). The path can only
    /// cross the portal on one side of this line.
    /// </summary>
    /// <param name="edge">The direction of the line, which begins at <paramref name="from"/>.</param>
    /// <param name="isLeftInside">
    /// True if the path can cross the portal to the left of the line, false if it can cross it to the right.
    /// </param>
    private static double CrossingOf(in Portal portal, DoubleVector2 edge, DoubleVector2 from, bool isLeftInside)
    {
        double right = DoubleVector2.Cross(edge, portal.Right.At - from);
        double left = DoubleVector2.Cross(edge, portal.Left.At - from);
        if (!isLeftInside) (right, left) = (-right, -left);
        // The results if the path can cross the portal anywhere, and if it can't cross it at all. A point exactly on
        // the line can still be crossed.
        var (all, none) = isLeftInside ? (0, 1) : (1, 0);
        if (right >= -Epsilon && left >= -Epsilon) return all;
        // The portal is on the wrong side of the line, or the path would cross it from behind.
        if (right <= Epsilon && left <= Epsilon || right < left != isLeftInside) return none;
        return right / (right - left);
    }

    /// <summary>
    /// Returns a point of a portal, the line where two pieces of ground touch. If the point is almost at one end of it,
    /// returns that end, because paths can turn there.
    /// </summary>
    private static PortalEnd PointOn(in Portal portal, double fraction)
    {
        var at = portal.Right.At + (portal.Left.At - portal.Right.At) * fraction;
        if (IsSame(at, portal.Right.At)) return portal.Right;
        return IsSame(at, portal.Left.At) ? portal.Left : new PortalEnd(at, -1);
    }

    private void AddNode(in SearchNode node, int areas, DoubleVector2 goal, int corner = -1)
    {
        if ((areas >> _pieces[node.Into].Area & 1) == 0) return;
        if (corner >= 0)
        {
            if (_cornerSearch[corner] == _searchNumber && _shortestLength[corner] < node.PathLength - Epsilon) return;
            _cornerSearch[corner] = _searchNumber;
            _shortestLength[corner] = node.PathLength;
        }
        // This node stands for several paths. Skip it if earlier paths lead to every point of its portal, and all of
        // them are shorter than the shortest path of this node.
        ref var earlier = ref _portalRecords[node.Portal];
        var nearest = DoubleVector2.Nearest(node.Right.At, node.Left.At, node.LastCorner);
        double shortest = node.PathLength + DoubleVector2.Distance(node.LastCorner, nearest);
        bool isKnown = earlier.Search == _searchNumber;
        if (isKnown && shortest > earlier.MaxLength + Epsilon) return;
        bool isSameTurn = corner >= 0 && earlier.LastCorner == corner && earlier.TurnsRight == node.TurnsRight;
        if (isKnown && isSameTurn && earlier.PathLength <= node.PathLength + Epsilon) return;

        var portal = _portals[node.Portal];
        double longest = node.PathLength + Math.Min(
            LengthThrough(node.Left.At, node.LastCorner, portal),
            LengthThrough(node.Right.At, node.LastCorner, portal));
        double maxLength = isKnown ? Math.Min(longest, earlier.MaxLength) : longest;
        earlier = new(_searchNumber, maxLength, corner, node.TurnsRight, node.PathLength);

        _nodes.Add(node);
        _openNodes.Enqueue(_nodes.Count - 1, node.PathLength + EstimateRest(node, goal));
    }

    /// <summary>Returns the length of the path through a point of a portal to the portal's farthest end.</summary>
    private static double LengthThrough(DoubleVector2 point, DoubleVector2 from, in Portal portal)
    {
        double toLeft = DoubleVector2.Distance(point, portal.Left.At);
        double toRight = DoubleVector2.Distance(point, portal.Right.At);
        return DoubleVector2.Distance(from, point) + Math.Max(toLeft, toRight);
    }

    /// <summary>
    /// Estimates the length of the path from its last corner through the portal to the goal. Walls are ignored, so the
    /// real path is at least as long.
    /// </summary>
    private double EstimateRest(in SearchNode node, DoubleVector2 goal)
    {
        var along = _portals[node.Portal].RightToLeft;
        double side = DoubleVector2.Cross(along, goal - node.Right.At);
        // If the goal is on this side of the portal, use its mirror image on the other side. The path through the
        // portal has the same length.
        if (side > 0) goal -= along.Left * (2 * side);
        var straight = goal - node.LastCorner;
        // If the straight line to the goal misses the portal, the path has to turn at one end of the portal.
        var from = node.LastCorner;
        if (DoubleVector2.Cross(straight, node.Left.At - from) < 0)
            return DoubleVector2.Distance(from, node.Left.At) + DoubleVector2.Distance(node.Left.At, goal);
        if (DoubleVector2.Cross(straight, node.Right.At - from) > 0)
            return DoubleVector2.Distance(from, node.Right.At) + DoubleVector2.Distance(node.Right.At, goal);
        return straight.Length;
    }

    private void BuildPath(int last, DoubleVector2 goal, List<Vector2> into)
    {
        int first = into.Count;
        into.Add((Vector2)goal);
        var node = _nodes[last];
        var straight = goal - node.LastCorner;
        if (DoubleVector2.Cross(straight, node.Left.At - node.LastCorner) < -Epsilon) Add(node.Left.At);
        else if (DoubleVector2.Cross(straight, node.Right.At - node.LastCorner) > Epsilon) Add(node.Right.At);
        for (int i = last; i >= 0; i = _nodes[i].Previous) Add(_nodes[i].LastCorner);
        into.Reverse(first, into.Count - first);
        bool beginsTwice = into.Count > first && Vector2.Distance(into[first], into[first - 1]) < MinSegmentLength;
        if (beginsTwice) into.RemoveAt(first);

        void Add(DoubleVector2 point)
        {
            if (Vector2.Distance(into[^1], (Vector2)point) > MinSegmentLength) into.Add((Vector2)point);
        }
    }
}
