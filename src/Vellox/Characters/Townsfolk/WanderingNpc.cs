using Kestry.Characters;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Trotlings;

/// <summary>
/// An NPC that walks around between the positions of a <see cref="Promenade"/>, looks at the sights, and chats with
/// other NPCs.
/// </summary>
/// <remarks>
/// The NPC waits for a player character that comes to greet it, and steps aside for one that wants to pass.
/// It avoids every <see cref="NpcExclusionZone"/>.
/// </remarks>
public sealed class WanderingNpc : Component
{
    // Metres
    /// <summary>Distance in metres between the centres of two characters that face each other.</summary>
    internal const float FaceToFace = 1.7f;
    private const float MinDistance = 1.55f;                // any closer, and the muzzles would overlap
    private const float HomeRadius = 9;                     // maximum distance from the initial position
    private const float MaxPathLength = 14;                 // including detours
    private const float MaxSidestep = 0.6f;                 // for which an NPC does not turn around first
    private const float ChatDistance = 2;
    private const float PersonalSpace = 0.8f;               // to the side of a walking player character
    private const float LookAheadDistance = 3;              // ahead of a walking player character
    private const float PlayerClearance = 1.5f;             // that NPCs keep free around the player character
    private const float ViewClearance = 3.5f;               // that NPCs keep free in front of the camera

    // Seconds
    private const float MaxAttentionTime = 5;               // for which the NPC waits for the player character
    private const float MaxWaitTime = 4;                    // for which it waits for other characters in its way
    private const float MaxCrampedTime = 0.6f;              // at a position where the NPC has no space
    private const float SpaceCheckInterval = 0.1f;          // the check takes too long for each frame
    private const float StepAsideInterval = 1;              // between two attempts to step aside
    private const float ClearViewInterval = 4;              // the same if it only stands in the view

    private const float TurnSpeed = 160;                    // degrees per second

    private static readonly float[] s_sideAngles = [-90, 90];   // degrees
    private static readonly List<WanderingNpc> s_all = [];
    private static readonly List<Vector3> s_destinations = [];
    private static readonly NavigationPath s_path = new();

    [Authored] private Navigator? _agent = null;
    [Authored] private Attention? _attention = null;
    [Authored] private float _strollSpeed = 0.8f, _hurrySpeed = 1.8f;

    private TrotlingAnimator? _animator;
    private Promenade? _promenade;
    private Vector3 _home;
    private WanderingNpc? _partner;
    private float _timeToNextWalk, _speechTimer, _attentionTime, _blockedTime, _crampedTime;
    private float _timeSinceStepAside, _timeSinceSpaceCheck;
    private bool _isTalking, _isSteppingAside;

    static WanderingNpc() => Statics.Resetting += s_all.Clear;

    // ---- Lifecycle ----

    protected override void OnStart()
    {
        _home = Transform.Position;
        // NPCs are unloaded while they are out of view, and start again at their initial position. Another character
        // may be standing there now.
        if (_agent != null && !HasSpace && _agent.FindSpaceNearby(out var free)) _agent.Warp(free);
        _promenade = Objects.FindActive<Promenade>().FirstOrDefault();
        if (Get<ICharacterAnimator>() is { } body) _animator = new(body);
        _timeToNextWalk = Dice.Range(0.5f, 6);
    }

    protected override void OnEnabled() => s_all.Add(this);

    protected override void OnDisabled()
    {
        s_all.Remove(this);
        EndChat();
    }

    protected override void Update()
    {
        if (_agent == null || _promenade == null) return;
        var player = CharacterUtilities.ActiveNavigator?.Agent;
        _timeSinceStepAside += Clock.Delta;
        if (!_isSteppingAside && HasToMakeWayFor(player, out var target)) StepAside(target);
        else if (!_isSteppingAside && NpcExclusionZone.At(_agent.Destination) is { } zone) LeaveZone(zone);
        else if (_agent.HasPath) Walk(player);
        else if (IsCramped(player, out target)) StepAside(target);
        else Stand(player);
    }

    // ---- Walking ----

    /// <summary>
    /// Updates an NPC that is walking. The NPC stops while the player character is coming to it, and gives up its path
    /// if the path is blocked or no longer suitable.
    /// </summary>
    private void Walk(Navigator? player)
    {
        bool isAttending = !_isSteppingAside && IsAttendingTo(player);
        _agent!.IsStopped = isAttending;
        if (isAttending) TurnTo(player!.Transform.Position);
        _blockedTime = isAttending || _agent.Velocity.LengthSquared() > 0.01f ? 0 : _blockedTime + Clock.Delta;
        bool isStuck = _blockedTime > MaxWaitTime || isAttending && !HasSpace;
        if (isStuck || IsEnteringExclusionZone() || IsWalkingInto(player)) _agent.ClearPath();
    }

    /// <summary>
    /// Returns whether the NPC is about to enter a zone. Its path led through no zone, but one may have been enabled
    /// since the NPC started to walk.
    /// </summary>
    private bool IsEnteringExclusionZone()
    {
        if (NpcExclusionZone.At(Transform.Position) is not null) return false;
        return NpcExclusionZone.At(Transform.Position + _agent!.Velocity.Normalized() * PersonalSpace) is not null;
    }

    /// <summary>
    /// Returns whether the NPC is about to walk into the player character. False while it steps aside for this
    /// character.
    /// </summary>
    /// <remarks>
    /// Checks the destination as well as the velocity. An NPC first walks in the direction that it faces, even if its
    /// path leads elsewhere.
    /// </remarks>
    private bool IsWalkingInto(Navigator? player)
    {
        if (_isSteppingAside || player == null) return false;
        var offset = (player.Transform.Position - Transform.Position) with { Y = 0 };
        if (offset.Length() >= PlayerClearance) return false;
        var toDestination = _agent!.Destination - Transform.Position;
        return Vector3.Dot(offset, _agent.Velocity) > 0 && Vector3.Dot(offset, toDestination) > 0;
    }

    /// <summary>
    /// Returns whether an NPC at a position would stand in the way of the player character, or between it and the
    /// camera.
    /// </summary>
    private static bool IsInWayOf(Vector3 position, Navigator? player)
    {
        if (player == null) return false;
        var offset = position - player.Transform.Position;
        return (offset with { Y = 0 }).Length() < PlayerClearance || IsInViewOf(position, player);
    }

    /// <summary>Returns whether an NPC at a position would hide the player character from the camera.</summary>
    private static bool IsInViewOf(Vector3 position, Navigator player)
    {
        var offset = position - player.Transform.Position;
        return offset.Z is < 0 and > -ViewClearance && Math.Abs(offset.X) < PersonalSpace;
    }

    private void StartWalk(Navigator? player)
    {
        EndChat();
        CollectDestinations();
        s_destinations.RemoveAll(position => IsInWayOf(position, player) || NpcExclusionZone.At(position) is not null);
        for (int tries = 0; tries < 4 && s_destinations.Count > 0; tries++)
        {
            int index = Dice.Range(0, s_destinations.Count);
            if (FindPath(s_destinations[index]))
            {
                _blockedTime = 0;
                _agent!.Speed = _strollSpeed;
                _agent.SetPath(s_path);
                return;
            }
            s_destinations.RemoveAt(index);
        }
    }

    /// <summary>Computes the path to a position. Returns false if the NPC can't walk there.</summary>
    private bool FindPath(Vector3 position)
    {
        if (!_agent!.ComputePath(position, s_path) || s_path.Status != PathStatus.Complete) return false;
        return Length(s_path) < MaxPathLength && !NpcExclusionZone.IsCrossedBy(s_path);
    }

    /// <summary>
    /// Collects possible destinations for a walk: free positions near the NPC's initial position, and positions in
    /// front of NPCs that stand alone.
    /// </summary>
    private void CollectDestinations()
    {
        s_destinations.Clear();
        var spots = _promenade!.Spots;
        for (int i = 0; i < spots.Count; i++)
        {
            var position = spots[i].Position;
            if (!IsNearHome(position) || Vector3.Distance(position, Transform.Position) <= 2) continue;
            if (IsFree(position) && _agent!.HasSpaceAt(position, NearestSight(position) ?? _home))
                s_destinations.Add(position);
        }
        foreach (var other in s_all)
        {
            var center = other.Transform.Position;
            var offset = Transform.Position - center;
            if (offset.Length() <= ChatDistance || other._partner is not null || other._agent!.HasPath) continue;
            if (!IsNearHome(center)) continue;
            if (_agent!.FindSpaceAround(center, offset.WithY(0).Normalized() * FaceToFace, out var position))
                s_destinations.Add(position);
        }
    }

    private bool IsNearHome(Vector3 position) => Vector3.Distance(position, _home) < HomeRadius;

    private static float Length(NavigationPath path)
    {
        float length = 0;
        for (int i = 1; i < path.Corners.Count; i++) length += Vector3.Distance(path.Corners[i - 1], path.Corners[i]);
        return length;
    }

    private bool IsFree(Vector3 position)
    {
        foreach (var other in s_all)
        {
            if (other == this) continue;
            if (Vector3.Distance(other.Transform.Position, position) < FaceToFace) return false;
            if (Vector3.Distance(other._agent!.Destination, position) < FaceToFace) return false;
        }
        return true;
    }

    /// <summary>
    /// Sends the NPC to a nearby point outside the zone. The point is random, so that another attempt can succeed if
    /// there is no path to the first one.
    /// </summary>
    private void LeaveZone(NpcExclusionZone zone)
    {
        if (_timeSinceStepAside < StepAsideInterval) return;
        var middle = zone.Transform.Position;
        var offset = (Transform.Position - middle).WithY(0).Normalized();
        if (offset == Vector3.Zero) offset = Vector3.UnitX;
        var rotation = Maths.Rotation(Dice.Range(-70f, 70), Vector3.UnitY);
        StepAside(middle + Vector3.Transform(offset, rotation) * (zone.Radius + PersonalSpace));
    }

    private bool HasSpace => _agent!.HasSpaceAt(Transform.Position, Transform.Position + Transform.Forward);

    /// <summary>
    /// Returns whether the NPC overlaps another character or has its head in a wall, and should move to a free
    /// position.
    /// </summary>
    /// <remarks>
    /// An NPC can be cramped after it has stepped aside, or when the player character comes very close. It waits for a
    /// moment before it moves, because its head may only be passing an obstacle while it turns.
    /// <para>Call this once a frame, because it measures how long the NPC has had no space.</para>
    /// </remarks>
    /// <param name="target">
    /// A free position a few steps away. If the player character is too close, a position from which the NPC can face
    /// it at a normal distance. If there is no such position, the initial position of the NPC.
    /// </param>
    private bool IsCramped(Navigator? player, out Vector3 target)
    {
        target = default;
        _timeSinceSpaceCheck += Clock.Delta;
        if (_timeSinceSpaceCheck < SpaceCheckInterval) return false;
        _crampedTime = HasSpace ? 0 : _crampedTime + _timeSinceSpaceCheck;
        _timeSinceSpaceCheck = 0;
        if (_crampedTime < MaxCrampedTime) return false;
        _crampedTime = 0;
        if (FindSpace(player, out target)) return true;
        if (player != null && IsVisitedBy(player)) return false;    // stays with its visitor
        target = _home;                                     // the NPC is in a narrow corner
        return true;
    }

    private bool FindSpace(Navigator? player, out Vector3 position)
    {
        if (player == null) return _agent!.FindSpaceNearby(out position);
        var offset = (Transform.Position - DestinationOf(player)).WithY(0);
        return offset.Length() < MinDistance
            ? _agent!.FindSpaceAround(DestinationOf(player), offset.Normalized() * FaceToFace, out position)
            : _agent!.FindSpaceNearby(out position);
    }

    // ---- Standing ----

    private void Stand(Navigator? player)
    {
        _isSteppingAside = false;
        _agent!.IsStopped = false;
        _agent.UpdateRotation = true;
        if (IsAttendingTo(player))
        {
            StopSpeaking();
            TurnTo(player!.Transform.Position);
            return;
        }
        _timeToNextWalk -= Clock.Delta;
        if (_timeToNextWalk < 0)
        {
            _timeToNextWalk = Dice.Range(6f, 16);
            StartWalk(player);
            return;
        }
        if (_partner is null) StartChat();
        if (_partner is { } other)
        {
            TurnTo(other.Transform.Position);
            Chat(other);
        }
        // In a narrow place, the NPC would turn its head into an obstacle, and step aside again and again.
        // Searching for space takes time, so an NPC that already looks at the sight doesn't do it.
        else if (NearestSight(Transform.Position) is { } sight && !IsFacing(sight)
            && _agent.HasSpaceAt(Transform.Position, sight)) TurnTo(sight);
    }

    private Vector3? NearestSight(Vector3 from)
    {
        Vector3? nearest = null;
        var sights = _promenade!.Sights;
        for (int i = 0; i < sights.Count; i++)              // runs in each frame: foreach would allocate an enumerator
        {
            var sight = sights[i].Position;
            if (nearest is not { } best || Vector3.DistanceSquared(sight, from) < Vector3.DistanceSquared(best, from))
                nearest = sight;
        }
        return nearest;
    }

    private bool IsFacing(Vector3 point) =>
        Maths.Angle(Transform.Forward, (point - Transform.Position).WithY(0)) < 1;

    private void TurnTo(Vector3 point) => _agent!.TurnTo(point, TurnSpeed * Clock.Delta);

    // ---- Chatting ----

    private void StartChat()
    {
        foreach (var other in s_all)
        {
            if (other == this || other._partner is not null || other._agent!.HasPath) continue;
            float distance = Vector3.Distance(other.Transform.Position, Transform.Position);
            if (distance is < MinDistance or > ChatDistance) continue;
            (_partner, other._partner) = (other, this);
            // Both NPCs stay for at least 8 seconds.
            _timeToNextWalk = Math.Max(_timeToNextWalk, 8);
            other._timeToNextWalk = _timeToNextWalk + Dice.Range(1f, 4);
            // This NPC speaks first, after 1 second.
            (_speechTimer, other._speechTimer) = (1, 4);
            if (_attention != null) _attention.Company = other.Transform;
            if (other._attention != null) other._attention.Company = Transform;
            return;
        }
    }

    /// <summary>Makes this NPC and the other one take turns in speaking.</summary>
    /// <remarks>Both are silent while the player character is near.</remarks>
    private void Chat(WanderingNpc other)
    {
        if (_attention is { SeesPlayerCharacter: true })
        {
            StopSpeaking();
            return;
        }
        _speechTimer -= Clock.Delta;
        if (_speechTimer > 0) return;
        if (_isTalking) StopSpeaking();
        else if (!other._isTalking)
        {
            _isTalking = true;
            _speechTimer = Dice.Range(1.5f, 3);
            _animator?.StartSpeaking();
        }
    }

    private void StopSpeaking()
    {
        if (!_isTalking) return;
        _isTalking = false;
        _speechTimer = Dice.Range(2f, 4);
        _animator?.StopSpeaking();
    }

    private void EndChat()
    {
        StopSpeaking();
        if (_partner is not { } other) return;
        _partner = null;
        if (_attention != null) _attention.Company = null;
        other.EndChat();
    }

    // ---- Player character ----

    /// <summary>True if the player character stands near this NPC or is on its way there.</summary>
    private bool IsVisitedBy(Navigator player) =>
        Vector3.Distance(DestinationOf(player), Transform.Position) < ChatDistance;

    private static Vector3 DestinationOf(Navigator player) =>
        player.HasPath ? player.Destination : player.Transform.Position;

    /// <summary>
    /// Returns whether the NPC waits for the player character. Ignores a player character that is controlled by a
    /// cutscene.
    /// </summary>
    /// <remarks>
    /// The NPC waits for at most <see cref="MaxAttentionTime"/> seconds. Otherwise, a player character that does not
    /// move could stop the whole town.
    /// <para>Call this once a frame, because it measures how long the NPC has waited.</para>
    /// </remarks>
    private bool IsAttendingTo(Navigator? player)
    {
        if (player == null || CharacterUtilities.IsControlsLocked || !IsVisitedBy(player))
        {
            _attentionTime = 0;
            return false;
        }
        _attentionTime += Clock.Delta;
        return _attentionTime < MaxAttentionTime;
    }

    /// <param name="target">The position to which the NPC should step aside.</param>
    private bool HasToMakeWayFor(Navigator? player, out Vector3 target)
    {
        target = default;
        if (player == null) return false;
        return IsBlockingPathOf(player, out target)
            || IsBlockingViewOf(player, out target)
            || IsHoldingUp(player, out target);
    }

    private bool IsBlockingPathOf(Navigator player, out Vector3 target)
    {
        target = default;
        var direction = player.Velocity;
        if (direction.LengthSquared() < 0.1f || IsVisitedBy(player)) return false;
        direction = direction.Normalized();
        var offset = (Transform.Position - player.Transform.Position) with { Y = 0 };
        float distanceAhead = Vector3.Dot(offset, direction);
        if (distanceAhead is < 0 or > LookAheadDistance) return false;
        var sideOffset = offset - direction * distanceAhead;
        if (sideOffset.Length() > PersonalSpace) return false;
        var sideDirection = sideOffset.Length() > 0.05f ? sideOffset.Normalized() : new(direction.Z, 0, -direction.X);
        target = Transform.Position + sideDirection * (PersonalSpace + 0.3f - sideOffset.Length());
        return true;
    }

    /// <summary>
    /// Returns whether the NPC stands between the player character and the camera. If it does, it should move to
    /// <paramref name="target"/>, a position beside the player character.
    /// </summary>
    private bool IsBlockingViewOf(Navigator player, out Vector3 target)
    {
        var offset = Transform.Position - player.Transform.Position;
        float side = offset.X < 0 ? -PlayerClearance : PlayerClearance;
        target = player.Transform.Position + new Vector3(side, 0, offset.Z / 2);
        if (_timeSinceStepAside <= ClearViewInterval || _agent!.HasPath) return false;
        return offset.Z is < -0.1f and > -ViewClearance && Math.Abs(offset.X) < PersonalSpace;
    }

    /// <summary>Returns whether the NPC is in the way of the player character.</summary>
    /// <remarks>
    /// The NPC stands still when the player character comes close. If the player character is still very close after
    /// some time, the NPC is in its way.
    /// </remarks>
    /// <param name="target">
    /// The position to which the NPC should move. It is on a random side of the player character, so that another
    /// attempt can succeed if there is no space on one side.
    /// </param>
    private bool IsHoldingUp(Navigator player, out Vector3 target)
    {
        target = default;
        var offset = (Transform.Position - player.Transform.Position) with { Y = 0 };
        if (_attentionTime < MaxAttentionTime || _timeSinceStepAside < StepAsideInterval) return false;
        if (offset.Length() > MinDistance) return false;
        var rotation = Maths.Rotation(Dice.Pick(s_sideAngles), Vector3.UnitY);
        target = player.Transform.Position + Vector3.Transform(offset.Normalized(), rotation) * FaceToFace;
        return true;
    }

    /// <summary>
    /// Replaces a position between the player character and the camera by a free one beside or behind it.
    /// </summary>
    /// <remarks>
    /// If there is no free one, the NPC goes to the given position, and steps aside again a few seconds later.
    /// </remarks>
    private Vector3 KeepViewClear(Vector3 position)
    {
        if (CharacterUtilities.ActiveNavigator?.Agent is not { } player || !IsInViewOf(position, player))
            return position;
        var middle = player.Transform.Position;
        float side = Transform.Position.X < middle.X ? -PlayerClearance : PlayerClearance;
        var beside = position with { X = middle.X + side };
        if (IsFreeFor(beside)) return beside;
        var otherSide = position with { X = middle.X - side };
        if (IsFreeFor(otherSide)) return otherSide;
        var behind = middle * 2 - position;
        return IsFreeFor(behind) ? behind : position;
    }

    private bool IsFreeFor(Vector3 position)
    {
        if (NpcExclusionZone.At(position) is not null) return false;
        var way = position - Transform.Position;
        return _agent!.HasSpaceAt(position, position + way);    // on arrival, the NPC still faces the way it has come
    }

    private void StepAside(Vector3 target)
    {
        target = KeepViewClear(target);
        _timeSinceStepAside = 0;
        EndChat();
        _isSteppingAside = true;
        _agent!.IsStopped = false;
        bool isStanding = _agent.Velocity == Vector3.Zero;
        bool isNear = Vector3.Distance(Transform.Position, target) < MaxSidestep;
        bool isSidestep = isStanding && isNear && _agent.HasSpaceAt(target, target + Transform.Forward);
        _agent.UpdateRotation = !isSidestep;
        _agent.Speed = isSidestep ? _strollSpeed : _hurrySpeed;
        _agent.Destination = target;
    }
}
