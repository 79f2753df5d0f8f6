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

/// <summary>
/// Finds a random thing in a location, touches it or the ground around it, and sees where the character ends.
/// </summary>
internal sealed class Child
{
    private const float Frame = 1 / 60f;
    /// <summary>Fingers are never quite still. In pixels.</summary>
    private const float Tremble = 2;

    private readonly Driver _play = new();
    private readonly NavigationPath _path = new();
    /// <summary>Where each finger is on the screen.</summary>
    private readonly Dictionary<int, Func<Vector2>> _fingers = [];
    private Random _random = new(0);
    private Transform? _touchable;                          // null if the thing is an exit or a house
    private Vector3 _entrance;                              // where the character has arrived in the location
    private bool _hasEntered;

    public Child()
    {
        // The date and the random numbers are the same in each run, and so is the layout of the town.
        Clock.CalendarSource = static () => DateTime.UnixEpoch.AddYears(50).AddSeconds(Clock.UnscaledTime);
        Dice.Seed(0);
        _play.StartIn("SaltmereBay", "Tansy");
    }

    private static CharacterNavigator Navigator => (CharacterNavigator)CharacterUtilities.ActiveNavigator!;
    private static Vector3 Position => Navigator.Agent!.Transform.Position;
    private static Vector2 Screen => Display.Main.RenderingSize;
    private bool IsInside => _hasEntered || Navigator.IsOnAnchor;

    /// <summary>A point on the surface of the thing, or the ground in an exit.</summary>
    public Vector3 Thing { get; private set; }
    /// <summary>The ground next to it on the screen, or null if there is none.</summary>
    public Vector3? Beside { get; private set; }
    /// <summary>The ground on its other side, or null if there is none.</summary>
    public Vector3? Beyond { get; private set; }
    /// <summary>False after a gesture that needed missing ground, or something that the child could not see.</summary>
    public bool IsPossible { get; private set; }

    // ---- Places ----

    public void Enter(string location)
    {
        if (!Game.IsIn(location)) _play.EnterDirectly(location);
        // They would stop the character now and then.
        foreach (var stroller in Objects.FindActive<WanderingNpc>()) Objects.Destroy(stroller.Object);
        foreach (var spot in Objects.FindActive<SkillSpot>()) Objects.Destroy(spot.Object);
        _play.StepFor(5);
        _entrance = Position;
        foreach (var gate in Objects.FindActive<ExitGate>()) KeepOut(gate.Get<Hotspot>()!);
    }

    /// <summary>Notices that the character enters an exit or a minigame, but keeps it in the location.</summary>
    private void KeepOut(Hotspot hotspot)
    {
        var canStart = hotspot.StartCondition;
        hotspot.StartCondition = () =>
        {
            _hasEntered |= canStart();
            return false;
        };
    }

    /// <summary>Lifts all fingers, and chooses the random numbers until the next call.</summary>
    public void Begin(int seed)
    {
        foreach (int finger in _fingers.Keys.ToArray()) Lift(finger);
        CoreServices.Get<IShimmerPayoffService>()?.PausePayoffs(true); // a gift would cover the location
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
        if (thing.Get<ExitGate>() is not null) return Choose(position);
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
        var character = CharacterUtilities.ActiveCharacter!;
        if (Navigator.IsOnAnchor) Navigator.InvokeDeanchor();
        Navigator.Stop();
        Stage.SetCharacterPosition(character, _entrance);    // there is no path from a grandstand to the ground
        if (FindGround(_ => Around(middle, minDistance, maxDistance)) is not { } start) return false;
        Stage.SetCharacterPosition(character, start);
        _play.StepFor(0.3f, 0.05f);
        Stage.SnapToVirtualCamera(character);
        _play.StepFor(1.5f, 0.05f);                          // also ends any series of taps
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
        // A finger does not lead the character around a row of houses.
        if (Beyond is { } end && _path.Length > Vector3.Distance(Position, end) * 1.5f) Beyond = null;
        return point == Vector2.Clamp(point, new(20), Screen - new Vector2(20)) && CanTouch(thing);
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

    /// <summary>Returns the first ground that the character can reach among the results of 60 calls.</summary>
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

    /// <summary>Returns the ground there if it is near the thing, but clearly not in it.</summary>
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

    /// <summary>Returns whether a touch there only leads the character.</summary>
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

    // ---- Gestures ----

    public Child Tap(Vector3? place, int finger = 0) =>
        Press(place, Between(0.1f, 0.4f), finger).Lift(finger).Wait(Between(0.2f, 0.6f));

    /// <summary>Puts a finger on a place, and keeps it there although the view moves.</summary>
    public Child Press(Vector3? place, float seconds = 1, int finger = 0)
    {
        IsPossible &= place is { } point && CanTouch(point);
        Hold(place, Frame, finger);
        IsPossible &= !_hasEntered;                          // otherwise, the character was faster than the finger
        return Wait(seconds);
    }

    /// <summary>Like <see cref="Press"/>, even if the place is hidden or outside the screen.</summary>
    public Child Hold(Vector3? place, float seconds, int finger = 0)
    {
        IsPossible &= place is not null;
        _fingers[finger] = () => ToScreen(place ?? default);
        return Wait(seconds);
    }

    /// <summary>Holds the finger still, so that the view moves under it.</summary>
    public Child Rest(float seconds)
    {
        var point = _fingers[0]();
        _fingers[0] = () => point;
        return Wait(seconds);
    }

    /// <summary>Moves the finger over the ground to a place, from its last one or from the character.</summary>
    public Child Lead(Vector3? to)
    {
        var body = Position + new Vector3(0, 0.6f, 0);
        var start = _fingers.TryGetValue(0, out var finger) && Look(finger()) is { } hit ? hit.Point : body;
        var end = to ?? start;
        float duration = Vector3.Distance(start, end) / Between(2, 5);
        for (float time = 0; time < duration; time += Frame) Hold(Vector3.Lerp(start, end, time / duration), Frame);
        return Hold(to, Frame);
    }

    public Child Lift(int finger = 0)
    {
        _fingers.Remove(finger);
        Input.Devices.EndTouch(finger);
        return Wait(Frame);
    }

    public Child Wait(float seconds)
    {
        for (float time = 0; time < seconds && IsPossible && !_hasEntered; time += Frame)
        {
            foreach (var (finger, point) in _fingers)
            {
                var touch = point() + new Vector2(Between(-Tremble, Tremble), Between(-Tremble, Tremble));
                Input.Devices.Touches[finger] = Vector2.Clamp(touch, new(8), Screen - new Vector2(8));
            }
            _play.Step();
        }
        return this;
    }

    // ---- Where the character ends ----

    /// <summary>Returns whether the character enters an exit or a minigame, or sits down.</summary>
    public bool Enters() => FindEnd() is null;
    public bool StopsAt(Vector3? goal, float maxDistance = 1.2f) =>
        FindEnd() is { } end && Vector3.Distance(end, goal ?? default) < maxDistance;

    /// <summary>Returns whether the character stops near the thing, and not behind it.</summary>
    public bool StopsInFront() =>
        FindEnd() is { } end && Vector3.Distance(end, Thing.WithY(0)) < 5 && end.Z < Thing.Z + 1;

    /// <summary>Waits until the character stands still. Returns null if it has entered something or sat down.</summary>
    private Vector3? FindEnd()
    {
        float still = 0;
        for (float time = 0; time < 10 && still < 1 && !IsInside; time += 0.1f)
        {
            var before = Position;
            Wait(0.1f);
            still = Vector3.Distance(before, Position) < 0.02f ? still + 0.1f : 0;
        }
        IsPossible &= IsInside || Navigator.IsControllable;
        return IsInside ? null : Position;
    }
}
