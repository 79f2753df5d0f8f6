using Kestry.Characters;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Trotlings;

/// <summary>
/// Spends the day between the spots of a <see cref="Promenade"/>: walks there, looks at what is to be seen, joins somebody for a chat. Stops for the
/// child who comes to say hello, and steps out of the way of the child who wants to pass. Keeps off every <see cref="NpcExclusionZone"/>.
/// </summary>
public sealed class WanderingNpc : Component
{
    /// <summary>Metres from the middle of one to that of the other who turn to each other; and the least at which both muzzles are free.</summary>
    internal const float FaceToFace = 1.7f;
    private const float Least = 1.55f;
    private const float Range = 9, LongestWalk = 14;        // metres: from home, and around what stands in between
    private const float Courtesy = 5, Patience = 4;         // seconds for the child, and for whoever blocks the way
    private const float Hesitation = 1;                     // seconds, before another way out is tried
    private const float Earshot = 2;
    private const float PersonalSpace = 0.8f, SeesComing = 3;
    private const float Distance = 1.5f, InFront = 3.5f;    // that people keep to the child, and to what the child looks at
    private const float TurnsPerSecond = 160;               // degrees

    private static readonly float[] sides = [-90, 90];      // degrees
    private static readonly List<WanderingNpc> everybody = [];
    private static readonly List<Vector3> choices = [];
    private static readonly NavigationPath way = new();

    [Authored] private Navigator? _agent = null;
    [Authored] private Attention? _attention = null;
    [Authored] private float _strollSpeed = 0.8f, _hurrySpeed = 1.8f;

    private TrotlingAnimator? animator;
    private Promenade? promenade;
    private Vector3 home;
    private WanderingNpc? company;
    private float rest, talk, attended, hindered, sinceAside;
    private bool isTalking, isGivingWay;

    static WanderingNpc() => Statics.Resetting += everybody.Clear;

    // ---- Life ----

    protected override void OnStart()
    {
        home = Transform.Position;
        if (_agent != null && !HasRoom && _agent.FindSpaceNearby(out var free)) _agent.Warp(free);      // whoever was out of sight comes back here, where somebody may stand now
        promenade = Objects.FindActive<Promenade>().FirstOrDefault();
        if (Get<ICharacterAnimator>() is { } body) animator = new(body);
        rest = Dice.Range(0.5f, 6);
    }

    protected override void OnEnabled() => everybody.Add(this);

    protected override void OnDisabled()
    {
        everybody.Remove(this);
        Part();
    }

    protected override void Update()
    {
        if (_agent == null || promenade == null) return;
        var child = CharacterUtilities.ActiveNavigator?.Agent;
        sinceAside += Clock.Delta;
        if (child != null && !isGivingWay && (IsInTheWayOf(child, out var aside) || IsBefore(child, out aside) || IsHoldingUp(child, out aside))) GiveWay(aside);
        else if (!isGivingWay && NpcExclusionZone.At(_agent.Destination) is { } quiet) Leave(quiet);
        else if (_agent.HasPath) Walk(child);
        else if (IsCramped(child, out aside)) GiveWay(aside);
        else Stand(child);
    }

    // ---- On the way ----

    /// <summary>Whoever comes to see somebody finds them waiting.</summary>
    private void Walk(Navigator? child)
    {
        bool isAttending = !isGivingWay && IsAttendingTo(child);
        _agent!.IsStopped = isAttending;
        if (isAttending) TurnTo(child!.Transform.Position);
        hindered = isAttending || _agent.Velocity.LengthSquared() > 0.01f ? 0 : hindered + Clock.Delta;
        if (hindered > Patience || isAttending && !HasRoom || IsEnteringQuietPlace() || !isGivingWay && child != null && IsWalkingInto(child)) _agent.ClearPath();         // something else is nice, too
    }

    /// <summary>Nobody had anything to say there when the walk began.</summary>
    private bool IsEnteringQuietPlace() =>
        NpcExclusionZone.At(Transform.Position) is null && NpcExclusionZone.At(Transform.Position + _agent!.Velocity.Normalized() * PersonalSpace) is not null;

    /// <summary>Who has looked at the child begins every walk in that direction; what counts is where it leads.</summary>
    private bool IsWalkingInto(Navigator child)
    {
        var apart = (child.Transform.Position - Transform.Position) with { Y = 0 };
        return apart.Length() < Distance && Vector3.Dot(apart, _agent!.Velocity) > 0 && Vector3.Dot(apart, _agent.Destination - Transform.Position) > 0;
    }

    /// <summary>Who stands there would be in the child's way, or in the picture.</summary>
    private static bool Disturbs(Vector3 spot, Navigator? child)
    {
        if (child == null) return false;
        var apart = spot - child.Transform.Position;
        return (apart with { Y = 0 }).Length() < Distance || apart.Z is < 0 and > -InFront && Math.Abs(apart.X) < Distance / 2;
    }

    private void SetOut(Navigator? child)
    {
        Part();
        Gather();
        choices.RemoveAll(spot => Disturbs(spot, child) || NpcExclusionZone.At(spot) is not null);
        for (int tries = 0; tries < 4 && choices.Count > 0; tries++)
        {
            int choice = Dice.Range(0, choices.Count);
            if (_agent!.ComputePath(choices[choice], way) && way.Status == PathStatus.Complete && Length(way) < LongestWalk && !NpcExclusionZone.IsCrossedBy(way))
            {
                hindered = 0;
                _agent.Speed = _strollSpeed;
                _agent.SetPath(way);
                return;
            }
            choices.RemoveAt(choice);
        }
    }

    /// <summary>Free spots that are not too far from home, and places before those who stand alone elsewhere.</summary>
    private void Gather()
    {
        choices.Clear();
        var spots = promenade!.Spots;
        for (int i = 0; i < spots.Count; i++)
        {
            var spot = spots[i].Position;
            if (Vector3.Distance(spot, home) < Range && Vector3.Distance(spot, Transform.Position) > 2 && IsFree(spot) && _agent!.HasSpaceAt(spot, NearestSight(spot) ?? home)) choices.Add(spot);
        }
        foreach (var other in everybody)
        {
            var apart = Transform.Position - other.Transform.Position;
            if (apart.Length() > Earshot && other.company is null && !other._agent!.HasPath && Vector3.Distance(other.Transform.Position, home) < Range
                && _agent!.FindSpaceAround(other.Transform.Position, apart.WithY(0).Normalized() * FaceToFace, out var place)) choices.Add(place);
        }
    }

    private static float Length(NavigationPath path)
    {
        float length = 0;
        for (int i = 1; i < path.Corners.Count; i++) length += Vector3.Distance(path.Corners[i - 1], path.Corners[i]);
        return length;
    }

    private bool IsFree(Vector3 spot)
    {
        foreach (var other in everybody)
            if (other != this && (Vector3.Distance(other.Transform.Position, spot) < FaceToFace || Vector3.Distance(other._agent!.Destination, spot) < FaceToFace)) return false;
        return true;
    }

    /// <summary>By the shortest way, or by another one if that leads nowhere.</summary>
    private void Leave(NpcExclusionZone quiet)
    {
        if (sinceAside < Hesitation) return;
        var middle = quiet.Transform.Position;
        var apart = (Transform.Position - middle).WithY(0).Normalized();
        if (apart == Vector3.Zero) apart = Vector3.UnitX;
        GiveWay(middle + Vector3.Transform(apart, Maths.Rotation(Dice.Range(-70f, 70), Vector3.UnitY)) * (quiet.Radius + PersonalSpace));
    }

    private bool HasRoom => _agent!.HasSpaceAt(Transform.Position, Transform.Position + Transform.Forward);

    /// <summary>
    /// Whoever has stepped aside, or is visited, may stand in somebody, or with the head in a wall. There may be room a step away, or face to face with
    /// the child who has come so close.
    /// </summary>
    private bool IsCramped(Navigator? child, out Vector3 aside)
    {
        aside = default;
        if (sinceAside < Hesitation || HasRoom) return false;
        sinceAside = 0;
        return child != null && (Transform.Position - GoalOf(child)).WithY(0) is var apart && apart.Length() < Least
            ? _agent!.FindSpaceAround(GoalOf(child), apart.Normalized() * FaceToFace, out aside)
            : _agent!.FindSpaceNearby(out aside);
    }

    // ---- Standing about ----

    private void Stand(Navigator? child)
    {
        isGivingWay = false;
        _agent!.IsStopped = false;
        if (IsAttendingTo(child))
        {
            Hush();
            TurnTo(child!.Transform.Position);
            return;
        }
        rest -= Clock.Delta;
        if (rest < 0)
        {
            rest = Dice.Range(6f, 16);
            SetOut(child);
            return;
        }
        if (company is null) Join();
        if (company is { } other)
        {
            TurnTo(other.Transform.Position);
            Chat(other);
        }
        else if (NearestSight(Transform.Position) is { } sight) TurnTo(sight);
    }

    private Vector3? NearestSight(Vector3 from)
    {
        Vector3? nearest = null;
        var sights = promenade!.Sights;
        for (int i = 0; i < sights.Count; i++)              // each frame: an enumerator of the list would be garbage
        {
            var sight = sights[i].Position;
            if (nearest is not { } best || Vector3.DistanceSquared(sight, from) < Vector3.DistanceSquared(best, from)) nearest = sight;
        }
        return nearest;
    }

    private void TurnTo(Vector3 point) => _agent!.TurnTo(point, TurnsPerSecond * Clock.Delta);

    // ---- Company ----

    private void Join()
    {
        foreach (var other in everybody)
        {
            if (other == this || other.company is not null || other._agent!.HasPath || Vector3.Distance(other.Transform.Position, Transform.Position) is < Least or > Earshot) continue;
            (company, other.company) = (other, this);
            // Both have time for each other, and one of them begins.
            rest = Math.Max(rest, 8);
            other.rest = rest + Dice.Range(1f, 4);
            (talk, other.talk) = (1, 4);
            if (_attention != null) _attention.Company = other.Transform;
            if (other._attention != null) other._attention.Company = Transform;
            return;
        }
    }

    /// <summary>They take turns. Nobody goes on chatting over the head of a child.</summary>
    private void Chat(WanderingNpc other)
    {
        if (_attention is { SeesPlayerCharacter: true })
        {
            Hush();
            return;
        }
        talk -= Clock.Delta;
        if (talk > 0) return;
        if (isTalking) Hush();
        else if (!other.isTalking)
        {
            isTalking = true;
            talk = Dice.Range(1.5f, 3);
            animator?.StartSpeaking();
        }
    }

    private void Hush()
    {
        if (!isTalking) return;
        isTalking = false;
        talk = Dice.Range(2f, 4);
        animator?.StopSpeaking();
    }

    private void Part()
    {
        Hush();
        if (company is not { } other) return;
        company = null;
        if (_attention != null) _attention.Company = null;
        other.Part();
    }

    // ---- The child ----

    /// <summary>The child stands close by, or is on the way here.</summary>
    private bool IsVisitedBy(Navigator child) => Vector3.Distance(GoalOf(child), Transform.Position) < Earshot;

    private static Vector3 GoalOf(Navigator child) => child.HasPath ? child.Destination : child.Transform.Position;

    /// <summary>For a while. A child who only stands about does not stop the whole town, and one who listens to a story is left alone.</summary>
    private bool IsAttendingTo(Navigator? child)
    {
        if (child == null || CharacterUtilities.IsControlsLocked || !IsVisitedBy(child))
        {
            attended = 0;
            return false;
        }
        attended += Clock.Delta;
        return attended < Courtesy;
    }

    private bool IsInTheWayOf(Navigator child, out Vector3 aside)
    {
        aside = default;
        var way = child.Velocity;
        if (way.LengthSquared() < 0.1f || IsVisitedBy(child)) return false;
        way = way.Normalized();
        var apart = (Transform.Position - child.Transform.Position) with { Y = 0 };
        float ahead = Vector3.Dot(apart, way);
        if (ahead is < 0 or > SeesComing) return false;
        var off = apart - way * ahead;
        if (off.Length() > PersonalSpace) return false;
        var side = off.Length() > 0.05f ? off.Normalized() : new(way.Z, 0, -way.X);
        aside = Transform.Position + side * (PersonalSpace + 0.3f - off.Length());
        return true;
    }

    /// <summary>Whoever stands between the child's friend and the eye steps beside her.</summary>
    private bool IsBefore(Navigator child, out Vector3 aside)
    {
        var apart = Transform.Position - child.Transform.Position;
        aside = child.Transform.Position + new Vector3(apart.X < 0 ? -Distance : Distance, 0, apart.Z / 2);
        return sinceAside > Patience && !_agent!.HasPath && apart.Z is < -0.1f and > -InFront && Math.Abs(apart.X) < PersonalSpace;
    }

    /// <summary>A child who stays so close after hello wants to go on, and this one stands there. On one of both sides there may be no room.</summary>
    private bool IsHoldingUp(Navigator child, out Vector3 aside)
    {
        aside = default;
        var apart = (Transform.Position - child.Transform.Position) with { Y = 0 };
        if (attended < Courtesy || sinceAside < Hesitation || apart.Length() > Least) return false;
        aside = child.Transform.Position + Vector3.Transform(apart.Normalized(), Maths.Rotation(Dice.Pick(sides), Vector3.UnitY)) * FaceToFace;
        return true;
    }

    private void GiveWay(Vector3 aside)
    {
        sinceAside = 0;
        Part();
        isGivingWay = true;
        _agent!.IsStopped = false;
        _agent.Speed = _hurrySpeed;
        _agent.Destination = aside;
    }
}
