using Kestry.Characters;
using Kestry.Vellox.Characters;

namespace Bench;

/// <summary>
/// Simulates a child who finds a random thing in a location, touches it or the ground around it, and sees where the
/// character ends up.
/// </summary>
internal sealed partial class Child
{
    private const float Frame = 1 / 60f;
    /// <summary>Fingers are never quite still. In pixels.</summary>
    private const float Tremble = 2;

    private readonly Driver _play = new();
    /// <summary>Where each finger is on the screen.</summary>
    private readonly Dictionary<int, Func<Vector2>> _fingers = [];
    private Random _random = new(0);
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

    /// <summary>False if a gesture needed ground that doesn't exist, or a place that the child could not see.</summary>
    public bool IsPossible { get; private set; }

    // ---- Gestures ----

    public Child Tap(Vector3? place, int finger = 0) =>
        Press(place, Between(0.1f, 0.4f), finger).Lift(finger).Wait(Between(0.2f, 0.6f));

    /// <summary>Puts a finger on a place, and keeps it there although the view moves.</summary>
    public Child Press(Vector3? place, float seconds = 1, int finger = 0)
    {
        IsPossible &= place is { } point && CanTouch(point);
        Hold(place, Frame, finger);
        IsPossible &= !_hasEntered;                          // the character has entered an exit before this touch
        return Wait(seconds);
    }

    /// <summary>Like <see cref="Press"/>, even if the place is hidden or outside the screen.</summary>
    public Child Hold(Vector3? place, float seconds, int finger = 0)
    {
        IsPossible &= place is not null;
        _fingers[finger] = () => ToScreen(place ?? default);
        return Wait(seconds);
    }

    /// <summary>Holds the finger at the same point of the screen, so that the view moves under it.</summary>
    /// <param name="sway">How far the finger sways to each side, as a fraction of the screen's height.</param>
    public Child Rest(float seconds, float sway = 0)
    {
        var point = _fingers[0]();
        double start = Clock.Time;
        _fingers[0] = () => point + new Vector2(sway * Screen.Y * (float)Math.Sin((Clock.Time - start) * Math.PI), 0);
        return Wait(seconds);
    }

    /// <summary>
    /// Moves the finger over the ground to a place. A finger that isn't on the screen yet starts at the character.
    /// </summary>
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

    // ---- Where the character ends up ----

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
