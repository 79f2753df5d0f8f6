namespace Engine;

/// <summary>How carefully a walker avoids others. All values but <see cref="None"/> have the same effect.</summary>
public enum AvoidanceType { None, Low, Medium, Good, High }

/// <summary>
/// Moves its object along a path on the <see cref="NavigationMesh"/>, always in the direction that it faces, and around
/// other walkers.
/// </summary>
/// <remarks>
/// An object with this component is called a walker. While the component is disabled, other code can move the object.
/// When it is enabled again, it starts from the current position of the object.
/// </remarks>
public sealed class Navigator : Component
{
    // Metres
    private const float ArrivalTolerance = 0.01f;           // this close to its goal, the walker has arrived
    private const float OccupantCheckDistance = 2.5f;       // this close, it checks whether a character stands there
    private const float MaxMeshDistance = 0.2f;             // an object farther away from the mesh is not on it
    private const float MaxSnapDistance = 1;                // from the mesh to the start and the goal of a path
    private const float MinTurnDistance = 0.1f;             // the object does not turn to a point that is closer
    private const float AllowedOverlap = 0.1f;              // of two characters, whose outermost part is only soft wool
    private const float HoofDistance = 0.15f;               // from the centre of the object to its hooves
    private const float ClimbDistance = 0.1f;               // in which the object climbs about two thirds of a kerb
    private const float GapDepth = 0.05f;                   // lower ground may be a gap, for example between two planks
    private const float MinRepathDistance = 0.5f;           // on a shorter way, no better path is searched for

    // Seconds
    private const float MaxStep = 1 / 60f + 1e-4f;          // longer frames are divided, so that they change no path
    private const float TurnStartTime = 0.2f;               // until a turn on the spot reaches its full speed
    private const float WalkTurnStartTime = 0.08f;          // while walking; short, to respond quickly to a tap
    private const float PushThroughDuration = 1.5f;         // for which a blocked walker pushes its way through
    private const float PushThroughDelay = 0.3f;            // before that, if obstacles block all paths to the goal
    private const float RepathInterval = 0.5f;              // between searches for a better path

    // Metres per second
    private const float MinSpeed = 0.12f;
    private const float PushOutSpeed = 0.8f;                // moves a walker out of characters and obstacles

    private const float FacingTolerance = 0.5f;             // degrees; at a smaller angle, the object faces the point
    private static readonly float[] s_searchDistances = [0.5f, 0.8f, 1.1f, 1.5f];   // for FindSpaceNearby

    private readonly NavigationPath _path = new(), _searchedPath = new();
    private readonly List<float> _remainingLengths = [];    // metres along the path from each corner to the end
    private int _nextCorner;
    private Vector3 _position;
    private Vector2 _actualVelocity;                        // metres per second, pushes by others included
    private float _speed, _timeSinceRepath, _blockedTime, _pushThroughTime;
    private float _turnSpeed;                               // degrees per second, positive clockwise
    private double _lastTurnTime;
    private bool _isSpeedSet;                               // true if Velocity was set since the last update
    private int _transformVersion = -1;
    private bool _hasWarned;                                // of a missing mesh; false again once a mesh is found

    // ---- Settings ----

    /// <summary>Metres per second; the acceleration is in metres per second squared.</summary>
    [Authored] public float Speed { get; set; } = 2;
    [Authored] public float Acceleration { get; set; } = 8;
    /// <summary>Degrees per second.</summary>
    [Authored] public float AngularSpeed { get; set; } = 400;
    [Authored] public float StoppingDistance { get; set; }
    /// <summary>If true, the object slows down to stop at the end of the path. If false, it stops abruptly.</summary>
    [Authored] public bool AutoBraking { get; set; } = true;
    /// <summary>Searches for a better path while walking, because obstacles may appear and disappear.</summary>
    [Authored] public bool AutoRepath { get; set; } = true;
    [Authored] public float Radius { get; set; } = 0.3f;
    /// <summary>Metres from nose to tail. If this is 0, the body is a circle with the <see cref="Radius"/>.</summary>
    [Authored] public float Length { get; set; }
    /// <summary>An object that is more than half of this above or below the ground is not on the mesh.</summary>
    [Authored] public float Height { get; set; } = 1.2f;
    /// <summary>Height of the object above the ground.</summary>
    [Authored] public float BaseOffset { get; set; }
    /// <summary>The areas that the object may enter, with a bit for each <see cref="Navigation.AreaIndex"/>.</summary>
    [Authored] public int AreaMask { get; set; } = Navigation.AllAreas;
    [Authored] public AvoidanceType ObstacleAvoidanceType { get; set; } = AvoidanceType.High;
    /// <summary>Walkers with a lower number have right of way.</summary>
    [Authored] public int AvoidancePriority { get; set; } = 50;
    /// <summary>Seconds that a blocked walker waits before it pushes its way through.</summary>
    [Authored] public float BlockedTimeout { get; set; } = 2.5f;
    [Authored] public bool UpdatePosition { get; set; } = true;
    [Authored] public bool UpdateRotation { get; set; } = true;

    // These have no effect: there is one type of walker, meshes are not linked, and all walkers are upright.
    [Authored] public int AgentTypeID { get; set; }
    [Authored] public bool AutoTraverseOffMeshLink { get; set; } = true;
    [Authored] public bool UpdateUpAxis { get; set; } = true;

    // ---- Path ----

    public bool HasPath { get; private set; }
    public bool IsOnMesh { get; private set; }
    /// <summary>While true, the object stands still but keeps its path.</summary>
    public bool IsStopped { get; set; }

    /// <summary>Metres left along the path.</summary>
    /// <remarks>Without a path this is 0, or infinite if the object is off the mesh, for example on a seat.</remarks>
    public float RemainingDistance
    {
        get
        {
            if (!HasPath) return IsOnMesh ? 0 : float.PositiveInfinity;
            var corner = _path.CornerList[_nextCorner].ToGround();
            return Vector2.Distance(GroundPosition, corner) + _remainingLengths[_nextCorner];
        }
    }

    /// <summary>Setting this finds a path and follows it.</summary>
    /// <remarks>If there is no path, the object ignores the new destination and continues on its old path.</remarks>
    public Vector3 Destination
    {
        get => HasPath ? _path.Goal : _position;
        set
        {
            if (!IsActiveAndEnabled) Log.WarnOnce($"{Name}: the Navigator is disabled and ignores its new destination");
            else if (ComputePath(value, _searchedPath)) SetPath(_searchedPath);
        }
    }

    /// <summary>Metres per second. Setting this only changes the speed, not the direction.</summary>
    /// <remarks>The object gradually returns to its normal speed, unless this is set before each update.</remarks>
    public Vector3 Velocity
    {
        get => new(_actualVelocity.X, 0, _actualVelocity.Y);
        set
        {
            if (!float.IsFinite(value.LengthSquared())) return;
            _speed = value.ToGround().Length();
            _isSpeedSet = true;
            // Keep the direction of the path, because there may be a fence on the straight line to the goal.
            var direction = GroundVelocity == Vector2.Zero ? value.ToGround() : GroundVelocity;
            GroundVelocity = direction.Normalized() * _speed;
        }
    }

    /// <summary>The position of the walker.</summary>
    /// <remarks>If <see cref="UpdatePosition"/> is off, the object itself may be somewhere else.</remarks>
    public Vector3 NextPosition
    {
        get => _position;
        set
        {
            _position = value;
            UpdateIsOnMesh();
            if (UpdatePosition) MoveObject();
        }
    }

    /// <summary>Finds a path from the current position. Returns false if there is not even a partial one.</summary>
    public bool ComputePath(Vector3 to, NavigationPath into)
    {
        into.CornerList.Clear();
        into.Status = PathStatus.Invalid;
        if (!IsActiveAndEnabled || !float.IsFinite(to.LengthSquared())) return false;
        DetectMove();
        if (Navigation.MeshAt(_position, MaxSnapDistance) is not { } mesh)
        {
            if (!_hasWarned)
                Log.Warning($"{Name}: cannot walk, there is no {nameof(NavigationMesh)} at its position", this);
            _hasWarned = true;
            return false;
        }
        _hasWarned = false;
        into.Status = mesh.FindPath(_position, to, AreaMask, MaxSnapDistance, into.CornerList, out bool isBlocked);
        into.IsBlocked = isBlocked;
        into.Goal = to;
        if (into.Status != PathStatus.Invalid) return true;
        if (Navigation.MeshAt(to, MaxSnapDistance) is { } other && other != mesh)
        {
            string example = $"here from \"{mesh.Name}\" to \"{other.Name}\"";
            Log.WarnOnce($"{Name}: there is no path from one {nameof(NavigationMesh)} to another, {example}");
        }
        return false;
    }

    /// <summary>Follows a path, even if it is partial. An invalid path makes the object stop.</summary>
    public void SetPath(NavigationPath newPath)
    {
        if (!ReferenceEquals(newPath, _path))
        {
            _path.CornerList.Clear();
            _path.CornerList.AddRange(newPath.CornerList);
            (_path.Status, _path.Goal, _path.IsBlocked) = (newPath.Status, newPath.Goal, newPath.IsBlocked);
        }
        if (_path.CornerList.Count == 0)
        {
            ClearPath();
            return;
        }
        StartPath();
    }

    public void ClearPath()
    {
        HasPath = false;
        _blockedTime = _pushThroughTime = 0;
    }

    /// <summary>Moves the object immediately to the ground nearest to a point, and clears its path.</summary>
    public void Warp(Vector3 to)
    {
        ClearPath();
        StopMoving();
        _position = Navigation.Nearest(to, float.PositiveInfinity, AreaMask, out var hit) ? hit.Point : to;
        IsOnMesh = hit != default;
        MoveObject();
    }

    // ---- Free space ----

    /// <summary>Returns whether the object could stand at a position and face a point.</summary>
    /// <remarks>The space that it needs must be free ground from head to tail, and clear of characters.</remarks>
    public bool HasSpaceAt(Vector3 position, Vector3 towards)
    {
        var shape = ShapeAt(position, towards - position);
        return IsGround(shape.Middle) && IsGround(shape.Head) && IsGround(shape.Tail) && Crowd.IsFree(shape, this);
    }

    /// <summary>True if the object overlaps a character that does not give way.</summary>
    /// <remarks>This can happen when the object turns and its head moves sideways.</remarks>
    public bool OverlapsCharacter => IsOnMesh && !Crowd.IsFree(ShapeAt(_position, Transform.Forward), this);

    /// <summary>Finds the ground near a position.</summary>
    /// <returns>True if there is enough space to stand and to turn, and if a path leads there.</returns>
    public bool FindSpaceAt(Vector3 position, Vector3 towards, out Vector3 found)
    {
        bool isGround = Navigation.Nearest(position, MaxMeshDistance, AreaMask, out var ground);
        found = ground.Point;
        if (!isGround || !HasSpaceAt(found, towards)) return false;
        if (!Crowd.IsFree(BodyShape.WhileTurning(found.ToGround(), Length, Radius), this)) return false;
        // Between flower pots, for example, there may be space, but no path.
        return ComputePath(found, _searchedPath) && _searchedPath.Status == PathStatus.Complete;
    }

    /// <summary>
    /// Finds space for the object, preferably at the position <paramref name="center"/> + <paramref name="apart"/>. If
    /// this position is occupied, finds the nearest free position at the same distance from the centre.
    /// </summary>
    /// <param name="apart">Vector from <paramref name="center"/> to the preferred position.</param>
    public bool FindSpaceAround(Vector3 center, Vector3 apart, out Vector3 found)
    {
        foreach (float angle in Maths.AllAround)
        {
            var offset = Vector3.Transform(apart, Maths.Rotation(angle, Vector3.UnitY));
            if (FindSpaceAt(center + offset, center, out found)) return true;
        }
        found = _position;
        return false;
    }

    /// <summary>Finds space a few steps away, preferably straight ahead.</summary>
    /// <remarks>The path to it has to be straight, so that it never leads around a fence.</remarks>
    public bool FindSpaceNearby(out Vector3 found)
    {
        var forward = Transform.Forward.WithY(0).Normalized();
        foreach (float distance in s_searchDistances)
            foreach (float angle in Maths.AllAround)
            {
                var step = Vector3.Transform(forward * distance, Maths.Rotation(angle, Vector3.UnitY));
                bool hasSpace = FindSpaceAt(_position + step, _position + step * 2, out found);
                if (hasSpace && _searchedPath.CornerList.Count == 2) return true;
            }
        found = _position;
        return false;
    }

    /// <summary>Turns towards a point by at most the given angle. Never turns the head into a character.</summary>
    /// <returns>False once the object faces the point or can turn no further.</returns>
    public bool TurnTo(Vector3 point, float degrees)
    {
        var direction = (point - Transform.Position).WithY(0);
        if (direction.Length() < MinTurnDistance) return false;
        var before = Transform.Rotation;
        bool wasFree = !OverlapsCharacter;
        float difference = Angle(Transform.Forward.ToGround(), direction.ToGround());
        if (Clock.Delta > 0)
            degrees = Math.Abs(NextTurn(difference, degrees / Clock.Delta, TurnStartTime, Clock.Delta));
        // The last step of the turn ends exactly in the direction of the point.
        float left = Math.Abs(difference);
        if (left - degrees < FacingTolerance) degrees = left + FacingTolerance;
        Transform.Rotation = Maths.TurnTowards(before, Maths.Look(direction), degrees);
        if (wasFree && OverlapsCharacter && !Crowd.IsFree(ShapeAt(_position, direction), this))
            Transform.Rotation = before;
        return Transform.Rotation != before && Maths.Angle(Transform.Forward, direction) > FacingTolerance;
    }

    /// <summary>Returns where to stop on the way to a goal.</summary>
    /// <remarks>If a character stands there, this is a little before it, so that their heads do not overlap.</remarks>
    public Vector3 StopBefore(Vector3 goal)
    {
        DetectMove();
        var toGoal = (goal - _position).WithY(0);
        float distance = toGoal.Length();
        for (float back = 0; back < Math.Min(distance, Length); back += AllowedOverlap)
        {
            var stop = Maths.MoveTowards(goal, _position, back);
            if (Crowd.IsFree(ShapeAt(stop, toGoal), this)) return stop;
        }
        return distance < Length ? _position : goal;
    }

    /// <summary>Returns the part of the object that must not overlap other characters.</summary>
    /// <remarks>It is a little slimmer than the body, whose outermost part is only soft wool.</remarks>
    private BodyShape ShapeAt(Vector3 position, Vector3 forward) =>
        BodyShape.At(position.ToGround(), forward, Length, Radius) with { Radius = Radius - AllowedOverlap };

    // ---- For Crowd ----

    internal BodyShape BodyShape => BodyShape.At(GroundPosition, Transform.Forward, Length, Radius);
    /// <summary>The goal as a single point, so that a character beside it does not count as standing there.</summary>
    internal BodyShape Goal => new(_path.Goal.ToGround(), Vector2.Zero, 0);
    internal Vector2 GroundPosition => _position.ToGround();
    /// <summary>Metres per second that the object walks by itself, without pushes by others.</summary>
    internal Vector2 GroundVelocity { get; private set => field = _actualVelocity = value; }

    /// <summary>Returns whether a point is free ground on the mesh on which the object is.</summary>
    internal bool IsGround(Vector2 point)
    {
        if (Navigation.MeshAt(_position, MaxSnapDistance) is not { } mesh) return false;
        var nearest = mesh.NearestFreePoint(point, AreaMask, _pushThroughTime > 0);
        return Vector2.Distance(nearest, point) < ArrivalTolerance;
    }

    // ---- Lifecycle and movement ----

    protected internal override void OnEnabled()
    {
        _transformVersion = -1;
        DetectMove();
        Crowd.Add(this);
    }

    protected internal override void OnDisabled()
    {
        Crowd.Remove(this);
        ClearPath();
        StopMoving();
    }

    protected internal override void Update()
    {
        if (Clock.Delta <= 0) return;
        DetectMove();
        int steps = Math.Clamp((int)MathF.Ceiling(Clock.Delta / MaxStep), 1, 10);
        for (int i = 0; i < steps; i++) Walk(Clock.Delta / steps);
        _isSpeedSet = false;
    }

    private void StartPath()
    {
        HasPath = true;
        _remainingLengths.Clear();
        var corners = _path.CornerList;
        for (int i = 0; i < corners.Count; i++) _remainingLengths.Add(0);
        for (int i = corners.Count - 2; i >= 0; i--)
        {
            float length = Vector2.Distance(corners[i].ToGround(), corners[i + 1].ToGround());
            _remainingLengths[i] = _remainingLengths[i + 1] + length;
        }
        _nextCorner = Math.Min(IsOnMesh ? 1 : 0, corners.Count - 1);
        _timeSinceRepath = 0;
    }

    private void StopMoving()
    {
        _speed = 0;
        GroundVelocity = Vector2.Zero;
    }

    private void Walk(float seconds)
    {
        if (!HasPath && _speed == 0)
        {
            _actualVelocity = Vector2.Zero;                 // clears the velocity of an earlier push by another walker
            return;
        }
        if (HasPath && !IsStopped) FollowPath(seconds);

        float distanceLeft = HasPath ? RemainingDistance - StoppingDistance : 0;
        float freeDistance = distanceLeft;
        if (HasPath && distanceLeft < OccupantCheckDistance)
            freeDistance = Math.Min(distanceLeft, Crowd.DistanceToOccupant(this));
        if (HasPath && freeDistance <= ArrivalTolerance)
        {
            ClearPath();
            StopMoving();
            return;
        }
        var heading = Heading();
        var desired = DesiredVelocity(freeDistance, heading);
        bool ignoresOthers = _pushThroughTime > 0 || ObstacleAvoidanceType == AvoidanceType.None;
        var velocity = ignoresOthers ? desired : Crowd.Steer(this, desired);

        heading = Turn(heading, velocity, seconds);
        ChangeSpeed(velocity.Length() * FacingFactor(heading, velocity), seconds);
        GroundVelocity = heading * _speed;
        Move(seconds, Math.Max(0, freeDistance));
        PushThroughIfBlocked(seconds, desired, distanceLeft);
    }

    /// <summary>
    /// Accelerates or brakes. If <see cref="Velocity"/> was set, only brakes, but doesn't stop on the way to a goal.
    /// </summary>
    private void ChangeSpeed(float targetSpeed, float seconds)
    {
        bool isTooFast = _speed > targetSpeed;
        if (isTooFast || !_isSpeedSet)
        {
            float maxChange = Math.Max(0.01f, Acceleration) * seconds * (isTooFast ? 2 : 1);
            _speed = Maths.MoveTowards(_speed, targetSpeed, maxChange);
        }
        if (HasPath && !IsStopped && _isSpeedSet) _speed = Math.Max(_speed, Math.Min(targetSpeed, MinSpeed));
    }

    /// <summary>Advances to the next corner, and regularly searches for a better path.</summary>
    private void FollowPath(float seconds)
    {
        var corners = _path.CornerList;
        while (_nextCorner < corners.Count - 1)
        {
            var corner = corners[_nextCorner].ToGround();
            var after = corners[_nextCorner + 1].ToGround();
            bool isFar = Vector2.Distance(GroundPosition, corner) > 0.08f + _speed * seconds;
            bool isBefore = Vector2.Dot(GroundPosition - corner, after - corner) <= 0;
            if (isFar && isBefore) break;
            _nextCorner++;
        }
        _timeSinceRepath += seconds;
        if (!AutoRepath || _timeSinceRepath < RepathInterval || RemainingDistance < MinRepathDistance) return;
        if (ComputePath(_path.Goal, _path)) StartPath();
        else ClearPath();
    }

    /// <summary>Returns the velocity with which the object would follow its path without other walkers.</summary>
    private Vector2 DesiredVelocity(float distanceLeft, Vector2 heading)
    {
        if (!HasPath || IsStopped || Speed <= 0) return Vector2.Zero;
        var direction = _path.CornerList[_nextCorner].ToGround() - GroundPosition;
        float distance = direction.Length();
        if (distance < 1e-5f) return heading * MinSpeed;
        direction /= distance;
        float targetSpeed = Speed;
        if (AutoBraking)
            targetSpeed = Math.Min(targetSpeed, MathF.Sqrt(2 * Math.Max(0.01f, Acceleration) * distanceLeft));
        if (UpdateRotation && Vector2.Dot(heading, direction) < 0.999f)
        {
            // A walker that is too fast for a sharp turn would circle around the corner forever.
            float sine = Math.Abs(Geometry2D.Cross(heading, direction));
            float maxTurnSpeed = AngularSpeed * Maths.ToRadians * distance / Math.Max(0.01f, 2 * sine);
            targetSpeed = Math.Min(targetSpeed, maxTurnSpeed);
        }
        return direction * Math.Max(targetSpeed, MinSpeed);
    }

    private Vector2 Heading()
    {
        if (!UpdateRotation) return GroundVelocity.Normalized();
        var forward = Transform.Forward.ToGround().Normalized();
        return forward == Vector2.Zero ? Vector2.UnitY : forward;
    }

    /// <summary>Turns the object towards its new velocity, and returns the new heading.</summary>
    private Vector2 Turn(Vector2 heading, Vector2 velocity, float seconds)
    {
        if (!UpdateRotation) return velocity == Vector2.Zero ? heading : velocity.Normalized();
        if (velocity == Vector2.Zero) return heading;
        float degrees = NextTurn(Angle(heading, velocity), AngularSpeed, WalkTurnStartTime, seconds);
        var rotation = Transform.LocalRotation * Maths.Rotation(degrees, Vector3.UnitY);
        Transform.LocalRotation = Quaternion.Normalize(rotation);
        _transformVersion = Transform.Version;
        return Heading();
    }

    /// <summary>Returns the degrees from one direction to another, positive clockwise, like all headings.</summary>
    private static float Angle(Vector2 from, Vector2 to) =>
        MathF.Atan2(Geometry2D.Cross(to, from), Vector2.Dot(to, from)) * Maths.ToDegrees;

    /// <summary>Returns by how many degrees the object turns now.</summary>
    /// <remarks>A turn starts softly, and slows down before its end.</remarks>
    /// <param name="difference">Degrees that are left to turn.</param>
    /// <param name="maxSpeed">Degrees per second.</param>
    /// <param name="startTime">Seconds in which the turn reaches this speed.</param>
    private float NextTurn(float difference, float maxSpeed, float startTime, float seconds)
    {
        bool hasTurnedInLastFrame = Clock.Time - _lastTurnTime < 1.5f * Clock.Delta;
        bool isSameDirection = _turnSpeed * difference > 0;
        float speedBefore = hasTurnedInLastFrame && isSameDirection ? Math.Abs(_turnSpeed) : 0;
        _lastTurnTime = Clock.Time;

        float left = Math.Abs(difference);
        float goalSpeed = Math.Min(Math.Min(maxSpeed, 40 + left * 12), left / seconds);
        float newSpeed = Math.Min(goalSpeed, speedBefore + maxSpeed * seconds / startTime);
        _turnSpeed = MathF.CopySign(newSpeed, difference);
        return _turnSpeed * seconds;
    }

    /// <summary>Returns a factor for the speed, from 0 to 1.</summary>
    /// <remarks>The object walks in the direction that it faces, so it has to turn before it speeds up.</remarks>
    private float FacingFactor(Vector2 heading, Vector2 velocity)
    {
        if (velocity == Vector2.Zero) return 0;
        if (!UpdateRotation) return 1;
        return Math.Clamp((Vector2.Dot(heading, velocity.Normalized()) + 0.2f) / 1.1f, 0, 1);
    }

    private void Move(float seconds, float maxDistance)
    {
        var step = GroundVelocity * seconds;
        if (HasPath && step.Length() > maxDistance) step *= maxDistance / step.Length();
        var to = GroundPosition + step;
        if (_pushThroughTime <= 0) to += Crowd.PushApart(this, to, PushOutSpeed * seconds);
        if (Navigation.MeshAt(_position, MaxSnapDistance) is not { } mesh) return;
        var allowed = mesh.NearestFreePoint(to, AreaMask, _pushThroughTime > 0);
        float maxMove = (GroundVelocity.Length() + PushOutSpeed) * seconds;
        // If an obstacle has appeared at the position of the object, the nearest free point may be far away. In that
        // case, the object moves there at a limited speed.
        if (!IsOnMesh)
            IsOnMesh = Vector2.Distance(allowed, to) < ArrivalTolerance;
        else if (Vector2.Distance(allowed, GroundPosition) > maxMove)
            to = GroundPosition + (allowed - GroundPosition).Normalized() * maxMove;
        else
            to = allowed;
        // A push counts as velocity, so that the animation makes steps. Otherwise the feet of a character that is
        // pushed while standing or turning would slide.
        if (Vector2.Distance(to, GroundPosition) > (GroundVelocity.Length() + MinSpeed) * seconds)
            _actualVelocity = (to - GroundPosition) / seconds;
        _position = FindFooting(to, mesh);
        if (UpdatePosition) MoveObject();
    }

    /// <summary>Adds the height at which the object stands to a 2D position.</summary>
    private Vector3 FindFooting(Vector2 to, NavigationMesh mesh)
    {
        // Measure the height below one front foot and one hind foot. The higher value counts, so that the object does
        // not drop into the gaps of a pavement.
        var ahead = GroundVelocity.Normalized() * HoofDistance;
        var hoof = ahead + new Vector2(ahead.Y, -ahead.X);
        float ground = Math.Max(Navigation.Lift(to + hoof, mesh, out _).Y, Navigation.Lift(to - hoof, mesh, out _).Y);
        // If both feet may be above gaps, the ground below the centre of the object counts, too.
        if (ground < _position.Y - GapDepth) ground = Math.Max(ground, Navigation.Lift(to, mesh, out _).Y);
        // At a kerb, the height changes gradually.
        float lag = MathF.Exp(-Vector2.Distance(to, GroundPosition) / ClimbDistance);
        return new(to.X, Maths.Lerp(ground, _position.Y, lag), to.Y);
    }

    /// <summary>Lets a walker that is blocked for long walk through others and obstacles that give way.</summary>
    /// <remarks>Otherwise a crowd could get stuck forever.</remarks>
    /// <param name="distanceBefore">
    /// Remaining distance before this step. A walker that moves in circles comes no closer, so it is blocked, too.
    /// </param>
    private void PushThroughIfBlocked(float seconds, Vector2 desired, float distanceBefore)
    {
        _pushThroughTime -= seconds;
        float progress = distanceBefore - (RemainingDistance - StoppingDistance);
        bool isWalking = HasPath && !IsStopped && desired.Length() > MinSpeed;
        bool isBlocked = isWalking && progress < 0.25f * desired.Length() * seconds;
        _blockedTime = isBlocked ? _blockedTime + seconds : 0;
        if (_blockedTime < (_path.IsBlocked ? PushThroughDelay : BlockedTimeout)) return;
        _blockedTime = 0;
        _pushThroughTime = PushThroughDuration;
    }

    // ---- Object and mesh ----

    /// <summary>Updates the position of the walker if other code has moved the object.</summary>
    private void DetectMove()
    {
        if (_transformVersion == Transform.Version) return;
        _transformVersion = Transform.Version;
        var newPosition = Transform.Position - new Vector3(0, BaseOffset, 0);
        if (IsOnMesh && (!UpdatePosition || Vector3.Distance(newPosition, _position) < ArrivalTolerance / 2)) return;
        _position = newPosition;
        UpdateIsOnMesh();
    }

    private void UpdateIsOnMesh()
    {
        bool isNearGround = Navigation.Nearest(_position, Height / 2, AreaMask, out var hit);
        IsOnMesh = isNearGround && Vector2.Distance(hit.Point.ToGround(), GroundPosition) <= MaxMeshDistance;
    }

    private void MoveObject()
    {
        Transform.Position = _position + new Vector3(0, BaseOffset, 0);
        _transformVersion = Transform.Version;
    }
}
