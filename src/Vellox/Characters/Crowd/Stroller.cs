using Kestry.Characters;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Trotlings;

/// <summary>
/// Spends the day between the spots of a <see cref="Promenade"/>: walks there, looks at what is to be seen, joins somebody for a chat. Stops for the
/// child who comes to say hello, and steps out of the way of the child who wants to pass.
/// </summary>
public sealed class Stroller : Component
{
    private const float Range = 9;                          // metres from home
    private const float ChatDistance = 1.2f, Earshot = 2;
    private const float PersonalSpace = 0.8f, SeesComing = 3;
    private const float TurnsPerSecond = 160;               // degrees

    private static readonly List<Stroller> everybody = [];
    private static readonly List<Vector3> choices = [];

    [Authored] private Navigator? _agent = null;
    [Authored] private Attention? _attention = null;
    [Authored] private float _strollSpeed = 0.8f, _hurrySpeed = 1.8f;

    private TrotlingAnimator? animator;
    private Promenade? promenade;
    private Vector3 home;
    private Stroller? company;
    private float rest, talk;
    private bool isTalking, isGivingWay;

    static Stroller() => Statics.Resetting += everybody.Clear;

    // ---- Life ----

    protected override void OnStart()
    {
        home = Transform.Position;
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
        var child = Stage.GetActiveCharacter()?.GetCachedComponent<ICharacterNavigator>()?.Agent;
        if (child != null && !isGivingWay && IsInTheWayOf(child!, out var aside)) GiveWay(aside);
        else if (_agent!.HasPath) Walk(child);
        else Stand(child);
    }

    // ---- On the way ----

    /// <summary>Whoever comes to see somebody finds them waiting.</summary>
    private void Walk(Navigator? child) => _agent!.IsStopped = !isGivingWay && child != null && IsVisitedBy(child!);

    private void SetOut()
    {
        Part();
        var goal = Choose();
        if (goal is null) return;
        _agent!.Speed = _strollSpeed;
        _agent.Destination = goal.Value;
    }

    /// <summary>A free spot that is not too far from home, or a place beside somebody who stands alone.</summary>
    private Vector3? Choose()
    {
        choices.Clear();
        foreach (var spot in promenade!.Spots)
            if (Vector3.Distance(spot.Position, home) < Range && Vector3.Distance(spot.Position, Transform.Position) > 2 && IsFree(spot.Position)) choices.Add(spot.Position);
        foreach (var other in everybody)
            if (other != this && other.company is null && !other._agent!.HasPath && Vector3.Distance(other.Transform.Position, home) < Range)
                choices.Add(other.Transform.Position + (Transform.Position - other.Transform.Position).Normalized() * ChatDistance);
        return choices.Count == 0 ? null : Dice.Pick(choices);
    }

    private bool IsFree(Vector3 spot)
    {
        foreach (var other in everybody)
            if (other != this && (Vector3.Distance(other.Transform.Position, spot) < ChatDistance || Vector3.Distance(other._agent!.Destination, spot) < ChatDistance)) return false;
        return true;
    }

    // ---- Standing about ----

    private void Stand(Navigator? child)
    {
        isGivingWay = false;
        _agent!.IsStopped = false;
        if (child != null && _attention is { SeesChild: true } && IsVisitedBy(child!))
        {
            Hush();
            TurnTo(child!.Transform.Position);
            return;
        }
        rest -= Clock.Delta;
        if (rest < 0)
        {
            rest = Dice.Range(6f, 16);
            SetOut();
            return;
        }
        if (company is null) Join();
        if (company is { } other)
        {
            TurnTo(other.Transform.Position);
            Chat(other);
        }
        else if (NearestSight() is { } sight) TurnTo(sight);
    }

    private Vector3? NearestSight()
    {
        Transform? nearest = null;
        foreach (var sight in promenade!.Sights)
            if (nearest is null || Vector3.DistanceSquared(sight.Position, Transform.Position) < Vector3.DistanceSquared(nearest.Position, Transform.Position)) nearest = sight;
        return nearest?.Position;
    }

    private void TurnTo(Vector3 point)
    {
        var towards = (point - Transform.Position) with { Y = 0 };
        if (towards.LengthSquared() < 0.01f) return;
        Transform.Rotation = Maths.TurnTowards(Transform.Rotation, Maths.Look(towards), TurnsPerSecond * Clock.Delta);
    }

    // ---- Company ----

    private void Join()
    {
        foreach (var other in everybody)
        {
            if (other == this || other.company is not null || other._agent!.HasPath || Vector3.Distance(other.Transform.Position, Transform.Position) > Earshot) continue;
            (company, other.company) = (other, this);
            // Both have time for each other, and one of them begins.
            rest = Math.Max(rest, 8);
            other.rest = rest + Dice.Range(1f, 4);
            (talk, other.talk) = (1, 4);
            if (_attention != null) _attention!.Company = other.Transform;
            if (other._attention != null) other._attention!.Company = Transform;
            return;
        }
    }

    /// <summary>They take turns. Nobody goes on chatting over the head of a child.</summary>
    private void Chat(Stroller other)
    {
        if (_attention is { SeesChild: true })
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
        if (_attention != null) _attention!.Company = null;
        other.Part();
    }

    // ---- The child ----

    /// <summary>The child stands close by, or is on the way here.</summary>
    private bool IsVisitedBy(Navigator child) => Vector3.Distance(child.HasPath ? child.Destination : child.Transform.Position, Transform.Position) < Earshot;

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

    private void GiveWay(Vector3 aside)
    {
        Hush();
        isGivingWay = true;
        _agent!.IsStopped = false;
        _agent.Speed = _hurrySpeed;
        _agent.Destination = aside;
    }
}
