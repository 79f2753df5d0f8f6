using Kestry.Characters;
using Kestry.Core;
using Kestry.Hotspots;
using Kestry.TouchInput;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Trotlings;

namespace Bench;

// This file chooses a thing that the child can touch, and the ground around it.
internal sealed partial class Child
{
    private readonly NavigationPath _path = new();
    private Transform? _touchable;                          // null if the thing is an exit or a house
    private Vector3 _entrance;                              // where the character has arrived in the location

    /// <summary>A point on the surface of the chosen thing. If this is an exit, a point on the ground there.</summary>
    public Vector3 Thing { get; private set; }
    /// <summary>The ground next to the thing on the screen, or null if there is none.</summary>
    public Vector3? Beside { get; private set; }
    /// <summary>The ground behind the thing, as seen from the character, or null if there is none.</summary>
    public Vector3? Beyond { get; private set; }
    /// <summary>The path or the stairs behind an exit, or null if they are outside the screen.</summary>
    public Vector3? Behind { get; private set; }
    /// <summary>A place next to this path, such as a lawn or the sea, or null if it is outside the screen.</summary>
    public Vector3? BesidePath { get; private set; }

    public void Enter(string location)
    {
        if (!Game.IsIn(location)) _play.EnterDirectly(location);
        // Remove NPCs and animals that would stop the character now and then.
        foreach (var stroller in Objects.FindActive<WanderingNpc>()) Objects.Destroy(stroller.Object);
        foreach (var spot in Objects.FindActive<SkillSpot>()) Objects.Destroy(spot.Object);
        _play.StepFor(5);
        _entrance = Position;
        foreach (var gate in Objects.FindActive<ExitGate>()) KeepOut(gate.Get<Hotspot>()!);
    }

    /// <summary>
    /// Remembers when the character enters an exit or a minigame, but doesn't let it leave the location.
    /// </summary>
    private void KeepOut(Hotspot hotspot)
    {
        var canStart = hotspot.StartCondition;
        hotspot.StartCondition = () =>
        {
            _hasEntered |= canStart();
            return false;
        };
    }

    /// <summary>Lifts all fingers, and starts a new sequence of random numbers.</summary>
    public void Begin(int seed)
    {
        foreach (int finger in _fingers.Keys.ToArray()) Lift(finger);
        // The animation of a gift would cover the location.
        CoreServices.Get<IShimmerPayoffService>()?.PausePayoffs(true);
        _random = new(seed);
        Dice.Seed(seed);
    }

    /// <summary>Places the character near a random thing. Returns false if the child can't touch it there.</summary>
    public bool Find<T>() where T : Component
    {
        T[] things = [.. Objects.FindActive<T>().OrderBy(static thing => thing.Transform.Position.X)];
        if (things.Length == 0) return false;
        var thing = things[_random.Next(things.Length)];
        var position = thing.Transform.Position;
        if (!Place(position, 3, 5.5f) || thing == null) return false;
        if (thing is CharacterAnchorHotspotProp && IsTaken(position)) return false;
        if (thing.Get<ExitGate>() is not null)
        {
            var path = position + thing.Transform.Forward * 1.8f;
            var side = thing.Transform.Right * 4;
            Behind = IsOnScreen(path) ? path : null;
            BesidePath = IsOnScreen(path + side) ? path + side : IsOnScreen(path - side) ? path - side : null;
            return Choose(position);
        }
        if (ScreenBounds.Of(thing.Object) is not { } bounds || Look(bounds.Middle) is not { } hit) return false;
        return Choose(hit.Point, thing.Transform);
    }

    /// <summary>Like <see cref="Find"/>, for a house, a tree or anything else that doesn't react to touches.</summary>
    public bool FindHouse()
    {
        if (!Place(Vector3.Zero, 0, 22)) return false;
        for (int i = 0; i < 100; i++)
        {
            var point = new Vector2(Between(0.1f, 0.9f), Between(0.25f, 0.9f)) * Screen;
            if (!IsFree(point) || Look(point) is not { Collider: MeshCollider } hit || IsGround(hit)) continue;
            if (hit.Point.Y > 0.5f && ExitGate.FindAt(hit.Point) is null) return Choose(hit.Point);
        }
        return false;
    }

    private static bool IsTaken(Vector3 seat) => Array.Exists(
        Objects.FindActive<NonPlayableTrotling>(), npc => Vector3.Distance(npc.Transform.Position, seat) < 1.5f);

    private bool Place(Vector3 middle, float minDistance, float maxDistance)
    {
        _play.StepFor(0.2f, 0.05f);                          // a touch ends a moment after the finger was lifted
        var character = CharacterUtilities.ActiveCharacter!;
        if (Navigator.IsOnAnchor) Navigator.InvokeDeanchor();
        Navigator.Stop();
        Stage.SetCharacterPosition(character, _entrance);    // there is no path from a grandstand to the ground
        if (FindGround(_ => Around(middle, minDistance, maxDistance)) is not { } start) return false;
        Stage.SetCharacterPosition(character, start);
        _play.StepFor(0.3f, 0.05f);
        Stage.SnapToVirtualCamera(character);
        _play.StepFor(1.5f, 0.05f);                          // long enough to end any series of taps
        (_hasEntered, IsPossible) = (false, true);
        return Navigator.IsControllable && Vector3.Distance(Position, start) < 1;
    }

    private bool Choose(Vector3 thing, Transform? touchable = null)
    {
        (Thing, _touchable) = (thing, touchable);
        var point = ToScreen(thing);
        var away = (thing - Position).WithY(0).Normalized();
        Beside = FindGround(i => LookBeside(point + Direction() * (0.1f + i * 0.005f) * Screen.Y));
        Beyond = FindGround(_ => Around(thing.WithY(0) + away * 4, 0, 1));
        // Not if there is a row of houses between them, for example. A finger doesn't lead the character around it.
        if (Beyond is { } end && _path.Length > Vector3.Distance(Position, end) * 1.5f) Beyond = null;
        return IsOnScreen(thing) && CanTouch(thing);
    }

    private static bool IsOnScreen(Vector3 place)
    {
        var point = ToScreen(place);
        return point == Vector2.Clamp(point, new(20), Screen - new Vector2(20));
    }

    /// <summary>Returns whether a finger hits this place, and not the character or an object in front of it.</summary>
    private bool CanTouch(Vector3 place)
    {
        var point = ToScreen(place);
        if (Look(point) is not { } hit || Vector3.Distance(hit.Point, place) > 0.3f) return false;
        if (Camera.Main!.Get<KeepInSight>()?.IsCutAwayAt(hit) == true) return false;
        if (place != Thing || _touchable == null) return IsFree(point);
        return TouchManager.Instance.FindFirst(point)?.Transform.IsChildOf(_touchable) == true;
    }

    /// <summary>Chooses up to 60 points, and returns the first one that the character can reach.</summary>
    private Vector3? FindGround(Func<int, Vector3?> choose)
    {
        for (int i = 0; i < 60; i++)
        {
            if (choose(i) is not { } point || ExitGate.FindAt(point) is not null) continue;
            if (!Navigation.Nearest(point, 0.2f, Navigation.AllAreas, out var ground)) continue;
            Navigator.Agent!.ComputePath(ground.Point, _path);
            if (_path.Status == PathStatus.Complete) return ground.Point;
        }
        return null;
    }

    /// <summary>Returns the ground at a point of the screen if it is near the thing, but clearly outside it.</summary>
    private Vector3? LookBeside(Vector2 point)
    {
        if (!IsFree(point) || !IsFree(Vector2.Lerp(point, ToScreen(Thing), 0.2f))) return null;
        if (Look(point) is not { } hit || !IsGround(hit)) return null;
        if (Vector3.Distance(hit.Point, Thing.WithY(0)) > 4) return null;
        return ExitGate.FindAt(Vector3.Lerp(hit.Point, Thing, 0.2f)) is null ? hit.Point : null;
    }

    private static Hit? Look(Vector2 point)
    {
        var camera = Camera.Main!;
        var ray = camera.ScreenRay(point);
        return Physics.Raycast(ray, out var hit, 200, camera.CullingMask, TriggerMode.Ignore) ? hit : null;
    }

    /// <summary>Returns whether a touch at this point hits no object, and only makes the character walk.</summary>
    private static bool IsFree(Vector2 point) =>
        TouchManager.Instance.FindFirst(point)?.Get<CameraTouchHandler>() is not null;

    private static bool IsGround(Hit hit) => (Layers.Mask("Terrain") & 1 << hit.Collider.Object.Layer) != 0;
    private static Vector2 ToScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    private float Between(float min, float max) => min + (max - min) * _random.NextSingle();

    private Vector2 Direction()
    {
        var (x, y) = MathF.SinCos(Between(0, MathF.Tau));
        return new(x, y);
    }

    private Vector3 Around(Vector3 middle, float minDistance, float maxDistance)
    {
        var offset = Direction() * Between(minDistance, maxDistance);
        return middle + new Vector3(offset.X, 0, offset.Y);
    }
}
