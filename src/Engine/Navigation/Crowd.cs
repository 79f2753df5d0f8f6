namespace Engine;

/// <summary>
/// All walkers, and how each finds its way through the others: it looks a moment ahead and picks, among a few directions and paces, the one that
/// is nearest to its wish and bumps into nobody soon. Both sides expect the other to do half of it, and rather pass on the right.
/// </summary>
internal static class Crowd
{
    private const float Foresight = 2.5f;                   // seconds
    private const float Caution = 1.2f, RightHand = 0.06f, Steadiness = 0.6f;
    private const float Arriving = 1.2f, Elbow = 0.25f;     // metres before the goal; and ahead, that have to be free for a way around somebody
    private const float Touch = 0.1f;                       // metres between two who meet

    private static readonly float[] headings = [0, -12, 12, -25, 25, -40, 40, -60, 60, -85, 85, -115, 115];
    private static readonly float[] paces = [1, 0.7f, 0.4f, 0.1f];
    private static readonly List<Navigator> walkers = [];
    private static readonly List<(Navigator Who, Vector2 Head, Vector2 Tail)> near = [];

    static Crowd() => Statics.Resetting += walkers.Clear;

    public static void Add(Navigator walker) => walkers.Add(walker);
    public static void Remove(Navigator walker) => walkers.Remove(walker);

    /// <summary>The velocity nearest to the wish that is safe.</summary>
    public static Vector2 Steer(Navigator walker, Vector2 wish)
    {
        float speed = wish.Length();
        if (speed < 0.01f) return wish;
        LookAround(walker, speed);
        var way = near.Count == 0 || Risk(walker, wish) == 0 ? wish : Choose(walker, wish, speed);
        near.Clear();                                       // or it would keep who has gone with their place
        return way;
    }

    private static void LookAround(Navigator walker, float speed)
    {
        foreach (var other in walkers)
        {
            if (ReferenceEquals(other, walker) || !other.IsOnMesh || IsAwaited(walker, other)) continue;
            // Whoever goes first sees no heads and tails, and brushes past.
            var (head, tail) = walker.AvoidancePriority < other.AvoidancePriority ? default : (other.Figure.Head - other.Place, other.Figure.Tail - other.Place);
            if (Vector2.Distance(other.Place, walker.Place) < (speed + other.Way.Length()) * Foresight + walker.Radius + other.Radius + head.Length()) near.Add((other, head, tail));
        }
    }

    private static Vector2 Choose(Navigator walker, Vector2 wish, float speed)
    {
        var best = Vector2.Zero;
        float least = float.MaxValue;
        // Near a goal that others share there is no hurry. Before it, creeping sideways must not seem nearer to the wish than walking around somebody,
        // nor standing still better than setting off.
        bool isArriving = walker.RemainingDistance < Arriving;
        float steadiness = Steadiness * (isArriving ? 1 : Math.Min(1, walker.Way.Length() / speed));
        foreach (float heading in headings)
        {
            var (sin, cos) = MathF.SinCos(heading * Maths.ToRadians);
            var turned = new Vector2(wish.X * cos - wish.Y * sin, wish.X * sin + wish.Y * cos);
            bool? hasRoom = heading == 0 ? true : null;     // looked up once, and only for what would be better
            foreach (float pace in paces)
            {
                var way = turned * pace;
                float detour = isArriving ? Vector2.Distance(way, wish) : Vector2.Distance(turned, wish) + (1 - pace) * speed;
                float cost = (detour + steadiness * Vector2.Distance(way, walker.Way)) / speed + (heading > 0 ? RightHand : 0);
                if (cost < least) cost += Caution * Risk(walker, way);
                if (cost < least && (hasRoom ??= walker.IsGround(walker.Place + turned / speed * Elbow))) (least, best) = (cost, way);
            }
        }
        return best;
    }

    /// <summary>Moves a walker out of those whom it stands in, a little in each step. Heads do not push: whoever turns around would shove others about.</summary>
    public static Vector2 PushApart(Navigator walker, Vector2 at, float most)
    {
        var push = Vector2.Zero;
        foreach (var other in walkers)
        {
            if (ReferenceEquals(other, walker) || !other.IsOnMesh) continue;
            var apart = at - other.Place;
            float overlap = walker.Radius + other.Radius - apart.Length();
            if (overlap <= 0) continue;
            var away = apart.Normalized();
            push += (away == Vector2.Zero ? Vector2.UnitX : away) * overlap * (other.Way == Vector2.Zero ? 1 : 0.5f);
        }
        return push.Length() > most ? push / push.Length() * most : push;
    }

    private static bool IsAwaited(Navigator walker, Navigator other) => !other.HasPath && IsMeant(walker, other.Figure);

    /// <summary>Somebody stands at the goal of a walker: the way ends before them. Ways around them lead close by.</summary>
    private static bool IsMeant(Navigator walker, in Figure other) => other.Gap(walker.Goal) < -Touch;

    /// <summary>Metres up to whoever stands at the goal of a walker already: to come to them is near enough. Infinite while nobody does.</summary>
    public static float RoomBefore(Navigator walker)
    {
        float room = float.PositiveInfinity;
        foreach (var other in walkers)
            if (!ReferenceEquals(other, walker) && other.IsOnMesh && IsAwaited(walker, other)) room = Math.Min(room, other.Figure.Gap(walker.Figure));
        for (int i = 0; i < Navigation.Obstacles.Count; i++)
            if (Navigation.Obstacles[i] is { IsSomebody: true, Figure: var one } && IsMeant(walker, one)) room = Math.Min(room, one.Gap(walker.Figure));
        return room - Touch;
    }

    /// <summary>Whether a walker who stands there, or a thing, would stand in nobody else. Whoever lets the walker go first makes room by themselves.</summary>
    public static bool IsFree(in Figure there, Navigator? walker)
    {
        foreach (var other in walkers)
            if (!ReferenceEquals(other, walker) && other.IsOnMesh && (walker is null || other.AvoidancePriority <= walker.AvoidancePriority) && other.Figure.Gap(there) < 0) return false;
        for (int i = 0; i < Navigation.Obstacles.Count; i++)
            if (Navigation.Obstacles[i] is { IsSomebody: true, Figure: var one } && one.Gap(there) < 0) return false;
        return true;
    }

    /// <summary>0 for a way on which nobody is met in time; it grows as the moment comes nearer.</summary>
    private static float Risk(Navigator walker, Vector2 way)
    {
        float soonest = Foresight;
        foreach (var (other, head, tail) in near)
        {
            // Whoever gives way does it for both; otherwise each may count on the other's half.
            float share = other.Way == Vector2.Zero || other.AvoidancePriority < walker.AvoidancePriority ? 1 : 0.5f;
            var closing = walker.Way + (way - walker.Way) / share - other.Way;
            var apart = other.Place - walker.Place;
            float reach = walker.Radius + other.Radius;
            soonest = Math.Min(soonest, Meeting(apart, closing, reach));
            if (head != tail) soonest = Math.Min(soonest, Math.Min(Meeting(apart + head, closing, reach), Meeting(apart + tail, closing, reach)));
        }
        return soonest >= Foresight ? 0 : 1 / Math.Max(0.1f, soonest) - 1 / Foresight;
    }

    /// <summary>Seconds until two circles touch.</summary>
    private static float Meeting(Vector2 apart, Vector2 closing, float reach)
    {
        float towards = Vector2.Dot(apart, closing), gap = apart.LengthSquared() - reach * reach;
        if (towards <= 0) return float.MaxValue;            // they part
        if (gap <= 0) return 0;
        float speed = closing.LengthSquared(), inside = towards * towards - speed * gap;
        return inside <= 0 ? float.MaxValue : (towards - MathF.Sqrt(inside)) / speed;
    }
}
