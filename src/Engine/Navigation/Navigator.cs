namespace Engine;

/// <summary>How carefully a walker gives way to others. All but the first do it alike.</summary>
public enum AvoidanceType { None, Low, Medium, Good, High }

/// <summary>
/// Walks its object over the <see cref="NavigationMesh"/>: along a path, in the direction that it looks to, around whoever comes its way. While
/// it is disabled the object belongs to others; enabled again it goes on from where the object then is.
/// </summary>
public sealed class Navigator : Component
{
    private const float LongestStep = 1 / 60f + 1e-4f;      // a slow frame is walked in several, so the way does not depend on the frame rate
    private const float Arrived = 0.01f, Creep = 0.12f;     // metres; metres a second at which the last ones are walked
    private const float OnGround = 0.2f;                    // so near to the mesh counts as on it
    private const float Meeting = 2.5f;                     // metres of way before its goal it looks whether somebody stands there
    private const float PathReach = 1;                      // start and goal may lie so far from it
    private const float LookAgain = 0.5f;                   // seconds after which a way is searched anew
    private const float Hoof = 0.15f, StepLength = 0.1f;    // from its middle to where it treads; metres of way over which it climbs a step
    private const float DeepStep = 0.05f;
    private const float Boldness = 1.5f;                    // seconds for which it walks through a knot
    private const float Nudge = 0.3f;                       // seconds of patience where it knows that no way leads around
    private const float Wool = 0.1f;                        // metres by which two may touch
    private const float Close = 0.1f, Facing = 2;           // metres at which nobody turns to a point any more; degrees
    private const float Shuffle = 0.8f;                     // metres a second at which it is pushed out of somebody or something

    private static readonly float[] strides = [0.5f, 0.8f, 1.1f, 1.5f];     // metres to where there may be room

    private readonly NavigationPath path = new(), sought = new();
    private readonly List<float> rest = [];                 // from each corner to the end
    private int next;                                       // corner
    private Vector3 position;
    private Vector2 moved;                                  // metres a second, those by which others push it included
    private float speed, sinceLook, hindered, bold;
    private bool isPaced;                                   // code has set the speed since the last step
    private int seen = -1;
    private bool isStranded;                                // and has told so

    // ---- How it walks ----

    /// <summary>Metres a second, and metres a second more in each second.</summary>
    [Authored] public float Speed { get; set; } = 2;
    [Authored] public float Acceleration { get; set; } = 8;
    /// <summary>Degrees a second.</summary>
    [Authored] public float AngularSpeed { get; set; } = 400;
    [Authored] public float StoppingDistance { get; set; }
    /// <summary>Slows down in time to stand still at the end; otherwise it stops at once.</summary>
    [Authored] public bool AutoBraking { get; set; } = true;
    /// <summary>Looks for a better way while it walks, since obstacles come and go.</summary>
    [Authored] public bool AutoRepath { get; set; } = true;
    [Authored] public float Radius { get; set; } = 0.3f;
    /// <summary>From nose to tail. Zero stands for as long as wide.</summary>
    [Authored] public float Length { get; set; }
    [Authored] public float Height { get; set; } = 1.2f;
    /// <summary>How high the object floats over the ground.</summary>
    [Authored] public float BaseOffset { get; set; }
    /// <summary>Where it may go: a bit for each <see cref="Navigation.AreaIndex"/>.</summary>
    [Authored] public int AreaMask { get; set; } = Navigation.AllAreas;
    [Authored] public AvoidanceType ObstacleAvoidanceType { get; set; } = AvoidanceType.High;
    /// <summary>Others with a smaller number go first.</summary>
    [Authored] public int AvoidancePriority { get; set; } = 50;
    /// <summary>Seconds for which it stands in a knot before it walks through it.</summary>
    [Authored] public float BlockedTimeout { get; set; } = 2.5f;
    [Authored] public bool UpdatePosition { get; set; } = true;
    [Authored] public bool UpdateRotation { get; set; } = true;

    // There is one kind of walker, no link between grounds, and everybody stands upright: these are kept for whoever sets them.
    [Authored] public int AgentTypeID { get; set; }
    [Authored] public bool AutoTraverseOffMeshLink { get; set; } = true;
    [Authored] public bool UpdateUpAxis { get; set; } = true;

    // ---- Where it goes ----

    public bool HasPath { get; private set; }
    public bool IsOnMesh { get; private set; }
    /// <summary>Set when it is sent or put anywhere; whoever watches it clears it.</summary>
    public bool WasSent { get; set; }
    /// <summary>Keeps its path, but stands.</summary>
    public bool IsStopped { get; set; }

    /// <summary>Along the path; infinite for one that sits or stands off the mesh.</summary>
    public float RemainingDistance => HasPath ? Vector2.Distance(GroundPosition, path.CornerList[next].ToGround()) + rest[next] : IsOnMesh ? 0 : float.PositiveInfinity;

    /// <summary>Setting it finds the way. Places that do not exist are ignored: who walks walks on.</summary>
    public Vector3 Destination
    {
        get => HasPath ? path.Goal : position;
        set
        {
            if (!IsActiveAndEnabled) Log.WarnOnce($"{Name}: it was sent on its way while it is switched off, and stays");
            else if (ComputePath(value, sought)) SetPath(sought);
        }
    }

    /// <summary>
    /// Setting it gives the pace from which it goes on by itself; set before each step it holds. The direction stays that of the path: straight
    /// to the goal there may be a fence.
    /// </summary>
    public Vector3 Velocity
    {
        get => new(moved.X, 0, moved.Y);
        set
        {
            if (!float.IsFinite(value.LengthSquared())) return;
            speed = value.ToGround().Length();
            isPaced = true;
            GroundVelocity = (GroundVelocity == Vector2.Zero ? value.ToGround() : GroundVelocity).Normalized() * speed;
        }
    }

    /// <summary>Where it stands, also when it does not carry its object along.</summary>
    public Vector3 NextPosition
    {
        get => position;
        set
        {
            position = value;
            Bind();
            if (UpdatePosition) MoveObject();
        }
    }

    /// <summary>Fills the path with the way from here. False if there is none, not even a part.</summary>
    public bool ComputePath(Vector3 to, NavigationPath into)
    {
        into.CornerList.Clear();
        into.Status = PathStatus.Invalid;
        if (!IsActiveAndEnabled || !float.IsFinite(to.LengthSquared())) return false;
        Notice();
        if (Navigation.MeshAt(position, PathReach) is not { } mesh)
        {
            if (!isStranded) Log.Warning($"{Name}: it cannot walk anywhere, there is no {nameof(NavigationMesh)} where it stands", this);
            isStranded = true;
            return false;
        }
        isStranded = false;
        into.Status = mesh.FindPath(position, to, AreaMask, PathReach, into.CornerList, out bool isBlocked);
        (into.Goal, into.IsBlocked) = (to, isBlocked);
        if (into.Status == PathStatus.Invalid && Navigation.MeshAt(to, PathReach) is { } other && other != mesh)
            Log.WarnOnce($"{Name}: there is no way from one {nameof(NavigationMesh)} to another, as from \"{mesh.Name}\" to \"{other.Name}\"");
        return into.Status != PathStatus.Invalid;
    }

    /// <summary>Walks it, whole or not. An invalid one leaves it standing.</summary>
    public void SetPath(NavigationPath walked)
    {
        if (!ReferenceEquals(walked, path))
        {
            path.CornerList.Clear();
            path.CornerList.AddRange(walked.CornerList);
            (path.Status, path.Goal, path.IsBlocked) = (walked.Status, walked.Goal, walked.IsBlocked);
        }
        if (path.CornerList.Count == 0)
        {
            ClearPath();
            return;
        }
        Begin();
        WasSent |= RemainingDistance > Arrived;
    }

    public void ClearPath()
    {
        HasPath = false;
        hindered = bold = 0;
    }

    /// <summary>Puts it on the mesh at once, as near to the point as there is ground; it forgets its path.</summary>
    public void Warp(Vector3 to)
    {
        ClearPath();
        Stand();
        WasSent = true;
        position = Navigation.Nearest(to, float.PositiveInfinity, AreaMask, out var hit) ? hit.Point : to;
        IsOnMesh = hit != default;
        MoveObject();
    }

    // ---- Room for it ----

    /// <summary>Whether it could stand at a place and look that way: from head to tail on free ground, and in nobody.</summary>
    public bool HasSpaceAt(Vector3 place, Vector3 towards)
    {
        var there = FigureAt(place, towards - place);
        return IsGround(there.Middle) && IsGround(there.Head) && IsGround(there.Tail) && Crowd.IsFree(there, this);
    }

    /// <summary>It was stopped or turned where its head is in somebody who stays there.</summary>
    public bool OverlapsCharacter => IsOnMesh && !Crowd.IsFree(FigureAt(position, Transform.Forward), this);

    /// <summary>The ground at a place, if it has room there, may turn about, and comes to it: between flower pots there may be room, and no way.</summary>
    public bool FindSpaceAt(Vector3 wish, Vector3 towards, out Vector3 place)
    {
        bool isGround = Navigation.Nearest(wish, OnGround, AreaMask, out var ground);
        place = ground.Point;
        return isGround && HasSpaceAt(place, towards) && Crowd.IsFree(BodyShape.WhileTurning(place.ToGround(), Length, Radius), this) && ComputePath(place, sought) && sought.Status == PathStatus.Complete;
    }

    /// <summary>On a circle around somebody or something: where it would like to stand, or else further and further around.</summary>
    /// <param name="apart">From the middle to the wish.</param>
    public bool FindSpaceAround(Vector3 middle, Vector3 apart, out Vector3 place)
    {
        foreach (float turn in Maths.AllAround)
            if (FindSpaceAt(middle + Vector3.Transform(apart, Maths.Rotation(turn, Vector3.UnitY)), middle, out place)) return true;
        place = position;
        return false;
    }

    /// <summary>A few steps from where it stands, first of all straight on. Nobody walks around a fence for that.</summary>
    public bool FindSpaceNearby(out Vector3 place)
    {
        foreach (float far in strides)
            foreach (float turn in Maths.AllAround)
            {
                var step = Vector3.Transform(Transform.Forward.WithY(0).Normalized() * far, Maths.Rotation(turn, Vector3.UnitY));
                if (FindSpaceAt(position + step, position + step * 2, out place) && sought.CornerList.Count == 2) return true;
            }
        place = position;
        return false;
    }

    /// <summary>Turns to a point where it stands, but not its head into somebody. False once it looks there, or can turn no further.</summary>
    public bool TurnTo(Vector3 point, float degrees)
    {
        var direction = (point - Transform.Position).WithY(0);
        if (direction.Length() < Close) return false;
        var (before, isFree) = (Transform.Rotation, !OverlapsCharacter);
        Transform.Rotation = Maths.TurnTowards(before, Maths.Look(direction), degrees);
        if (isFree && OverlapsCharacter && !Crowd.IsFree(FigureAt(position, direction), this)) Transform.Rotation = before;
        return Transform.Rotation != before && Maths.Angle(Transform.Forward, direction) > Facing;
    }

    /// <summary>Where it comes to a halt that is led to a goal close to somebody who stays there: its head would be in them.</summary>
    public Vector3 StopBefore(Vector3 goal)
    {
        Notice();
        var way = (goal - position).WithY(0);
        float far = way.Length();
        for (float back = 0; back < Math.Min(far, Length); back += Wool)
            if (Maths.MoveTowards(goal, position, back) is var place && Crowd.IsFree(FigureAt(place, way), this)) return place;
        return far < Length ? position : goal;
    }

    /// <summary>As others feel it: they may touch its wool.</summary>
    private BodyShape FigureAt(Vector3 place, Vector3 forward) => BodyShape.At(place.ToGround(), forward, Length, Radius) with { Radius = Radius - Wool };

    // ---- For the crowd ----

    internal BodyShape BodyShape => BodyShape.At(GroundPosition, Transform.Forward, Length, Radius);
    /// <summary>The very point: who is sent to what lies beside somebody does not mean them.</summary>
    internal BodyShape Goal => new(path.Goal.ToGround(), Vector2.Zero, 0);
    internal Vector2 GroundPosition => position.ToGround();
    /// <summary>Metres a second that it walks by itself.</summary>
    internal Vector2 GroundVelocity { get; private set => field = moved = value; }
    internal bool IsGround(Vector2 place) => Navigation.MeshAt(position, PathReach) is { } mesh && Vector2.Distance(mesh.NearestFreePoint(place, AreaMask, bold > 0), place) < Arrived;

    // ---- Steps ----

    protected internal override void OnEnabled()
    {
        seen = -1;
        Notice();
        Crowd.Add(this);
    }

    protected internal override void OnDisabled()
    {
        Crowd.Remove(this);
        ClearPath();
        Stand();
    }

    protected internal override void Update()
    {
        if (Clock.Delta <= 0) return;
        Notice();
        int steps = Math.Clamp((int)MathF.Ceiling(Clock.Delta / LongestStep), 1, 10);
        for (int i = 0; i < steps; i++) Walk(Clock.Delta / steps);
        isPaced = false;
    }

    private void Begin()
    {
        HasPath = true;
        rest.Clear();
        var corners = path.CornerList;
        for (int i = 0; i < corners.Count; i++) rest.Add(0);
        for (int i = corners.Count - 2; i >= 0; i--) rest[i] = rest[i + 1] + Vector2.Distance(corners[i].ToGround(), corners[i + 1].ToGround());
        next = Math.Min(IsOnMesh ? 1 : 0, corners.Count - 1);
        sinceLook = 0;
    }

    private void Stand()
    {
        speed = 0;
        GroundVelocity = Vector2.Zero;
    }

    private void Walk(float seconds)
    {
        if (!HasPath && speed == 0)
        {
            moved = Vector2.Zero;                           // a push may have been the last that moved it
            return;
        }
        if (HasPath && !IsStopped) LookForTheWay(seconds);

        float left = HasPath ? RemainingDistance - StoppingDistance : 0;
        float free = HasPath && left < Meeting ? Math.Min(left, Crowd.DistanceToOccupant(this)) : left;
        if (HasPath && free <= Arrived)
        {
            ClearPath();
            Stand();
            return;
        }
        var heading = Heading();
        var wish = Wish(free, heading);
        var way = bold > 0 || ObstacleAvoidanceType == AvoidanceType.None ? wish : Crowd.Steer(this, wish);

        heading = Turn(heading, way, seconds);
        float pace = way.Length() * Ease(heading, way);
        if (!isPaced || speed > pace) speed = Maths.MoveTowards(speed, pace, Math.Max(0.01f, Acceleration) * seconds * (speed > pace ? 2 : 1));
        if (HasPath && !IsStopped && isPaced) speed = Math.Max(speed, Math.Min(pace, Creep));
        GroundVelocity = heading * speed;
        Move(seconds, Math.Max(0, free));
        FreeKnots(seconds, wish, left);
    }

    /// <summary>Goes on to the next corner, and now and then finds out whether there is a better way.</summary>
    private void LookForTheWay(float seconds)
    {
        var corners = path.CornerList;
        while (next < corners.Count - 1)
        {
            Vector2 corner = corners[next].ToGround(), after = corners[next + 1].ToGround();
            if (Vector2.Distance(GroundPosition, corner) > 0.08f + speed * seconds && Vector2.Dot(GroundPosition - corner, after - corner) <= 0) break;
            next++;
        }
        sinceLook += seconds;
        if (!AutoRepath || sinceLook < LookAgain || RemainingDistance < LookAgain) return;
        if (ComputePath(path.Goal, path)) Begin();
        else ClearPath();
    }

    /// <summary>The velocity that would lead along the path if nobody else were there.</summary>
    private Vector2 Wish(float left, Vector2 heading)
    {
        if (!HasPath || IsStopped || Speed <= 0) return Vector2.Zero;
        var towards = path.CornerList[next].ToGround() - GroundPosition;
        float distance = towards.Length();
        if (distance < 1e-5f) return heading * Creep;
        towards /= distance;
        float wish = Speed;
        if (AutoBraking) wish = Math.Min(wish, MathF.Sqrt(2 * Math.Max(0.01f, Acceleration) * left));
        if (UpdateRotation && Vector2.Dot(heading, towards) < 0.999f)
        {
            // Too fast for its turning circle it would walk around the corner for ever.
            float aside = Math.Abs(Geometry2D.Cross(heading, towards));
            wish = Math.Min(wish, AngularSpeed * Maths.ToRadians * distance / Math.Max(0.01f, 2 * aside));
        }
        return towards * Math.Max(wish, Creep);
    }

    private Vector2 Heading()
    {
        if (!UpdateRotation) return GroundVelocity.Normalized();
        var forward = Transform.Forward.ToGround().Normalized();
        return forward == Vector2.Zero ? Vector2.UnitY : forward;
    }

    /// <summary>Turns the object towards where it wants to go, the more gently the less is missing.</summary>
    private Vector2 Turn(Vector2 heading, Vector2 way, float seconds)
    {
        if (!UpdateRotation) return way == Vector2.Zero ? heading : way.Normalized();
        if (way == Vector2.Zero) return heading;
        float missing = MathF.Atan2(Geometry2D.Cross(way, heading), Vector2.Dot(way, heading)) * Maths.ToDegrees;     // clockwise, as headings count
        float turn = Math.Min(Math.Abs(missing), Math.Min(AngularSpeed, 40 + Math.Abs(missing) * 12) * seconds);
        Transform.LocalRotation = Quaternion.Normalize(Transform.LocalRotation * Maths.Rotation(MathF.CopySign(turn, missing), Vector3.UnitY));
        seen = Transform.Version;
        return Heading();
    }

    /// <summary>It walks the way it looks: whoever must turn around turns first.</summary>
    private float Ease(Vector2 heading, Vector2 way) =>
        way == Vector2.Zero ? 0 : UpdateRotation ? Math.Clamp((Vector2.Dot(heading, way.Normalized()) + 0.2f) / 1.1f, 0, 1) : 1;

    private void Move(float seconds, float left)
    {
        var step = GroundVelocity * seconds;
        if (HasPath && step.Length() > left) step *= left / step.Length();
        var to = GroundPosition + step;
        if (bold <= 0) to += Crowd.PushApart(this, to, Shuffle * seconds);
        if (Navigation.MeshAt(position, PathReach) is not { } mesh) return;
        var kept = mesh.NearestFreePoint(to, AreaMask, bold > 0);
        float most = (GroundVelocity.Length() + Shuffle) * seconds;
        if (!IsOnMesh) IsOnMesh = Vector2.Distance(kept, to) < Arrived;
        else if (Vector2.Distance(kept, GroundPosition) > most) to = GroundPosition + (kept - GroundPosition).Normalized() * most;     // something was put where it stands
        else to = kept;
        // Feet would slide under whoever is pushed while it stands or turns.
        if (Vector2.Distance(to, GroundPosition) > (GroundVelocity.Length() + Creep) * seconds) moved = (to - GroundPosition) / seconds;
        position = Tread(to, mesh);
        if (UpdatePosition) MoveObject();
    }

    /// <summary>On two spots, of which the higher one bears it: nobody falls into the joints of a pavement, or hops up a kerb.</summary>
    private Vector3 Tread(Vector2 to, NavigationMesh mesh)
    {
        var ahead = GroundVelocity.Normalized() * Hoof;
        var hoof = ahead + new Vector2(ahead.Y, -ahead.X);
        float ground = Math.Max(Navigation.Lift(to + hoof, mesh, out _).Y, Navigation.Lift(to - hoof, mesh, out _).Y);
        if (ground < position.Y - DeepStep) ground = Math.Max(ground, Navigation.Lift(to, mesh, out _).Y);       // both may have met a joint
        return new(to.X, Maths.Lerp(ground, position.Y, MathF.Exp(-Vector2.Distance(to, GroundPosition) / StepLength)), to.Y);
    }

    /// <summary>Those who are held up for long walk through each other, and whatever else gives way: better than a crowd that stands for ever.</summary>
    /// <param name="before">What was left of the way. Who walks in circles comes no nearer, either.</param>
    private void FreeKnots(float seconds, Vector2 wish, float before)
    {
        bold -= seconds;
        float gained = before - (RemainingDistance - StoppingDistance);
        hindered = HasPath && !IsStopped && wish.Length() > Creep && gained < 0.25f * wish.Length() * seconds ? hindered + seconds : 0;
        if (hindered < (path.IsBlocked ? Nudge : BlockedTimeout)) return;
        (hindered, bold) = (0, Boldness);
    }

    // ---- Object and mesh ----

    /// <summary>Somebody else may have moved the object.</summary>
    private void Notice()
    {
        if (seen == Transform.Version) return;
        seen = Transform.Version;
        var at = Transform.Position - new Vector3(0, BaseOffset, 0);
        if (!UpdatePosition && IsOnMesh || Vector3.Distance(at, position) < Arrived / 2 && IsOnMesh) return;
        position = at;
        Bind();
    }

    private void Bind() => IsOnMesh = Navigation.Nearest(position, Height / 2, AreaMask, out var hit) && Vector2.Distance(hit.Point.ToGround(), GroundPosition) <= OnGround;

    private void MoveObject()
    {
        Transform.Position = position + new Vector3(0, BaseOffset, 0);
        seen = Transform.Version;
    }
}
