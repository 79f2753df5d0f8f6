namespace Engine;

public enum TouchPhase { Began, Moved, Stationary, Ended, Canceled }

/// <summary>A touch in one frame. Its ID stays the same until its last phase, which is always either Ended or Canceled.</summary>
/// <param name="TapCount">The number of this tap in a series of quick taps at the same position. The first tap has number 1.</param>
public readonly record struct Touch(int Id, Vector2 Position, Vector2 Delta, float DeltaTime, int TapCount, TouchPhase Phase)
{
    // Times are values of Clock.UnscaledTime.
    internal double StartTime { get; init; }
    /// <summary>When the finger last moved noticeably, or when the touch began.</summary>
    internal double LastMoveTime { get; init; }
    /// <summary>Where the finger was a moment ago. Its next noticeable movement is measured from there.</summary>
    internal (Vector2 Position, double Time) Anchor { get; init; }

    /// <summary>True if the touch belongs to a whole hand on the screen, and not to a single finger.</summary>
    public bool IsPalm { get; init; }
    /// <summary>True if another finger has touched the screen, or was lifted, beside this one and at almost the same time. Both may belong to one hand.</summary>
    public bool HasNeighbour { get; init; }
}

public enum Key
{
    A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
    D0, D1, D2, D3, D4, D5, D6, D7, D8, D9,
    F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
    Left, Right, Up, Down, Home, End, PageUp, PageDown,
    Enter, Escape, Space, Tab, Backspace, Delete, Shift, Control, Alt
}

/// <summary>The input of this frame. Positions are in pixels, from the lower left corner of the screen.</summary>
public static class Input
{
    private const int MouseId = -1;                          // stands for the mouse in a TapSeries; no touch has this ID
    private const double RestDelay = 5;                      // seconds without a movement until a finger no longer counts as a touch
    // A resting hand is never quite still. So a finger only counts as moving if it moves at least this fraction of the screen's height within half a second.
    private const float MinMovement = 0.03f;
    private const double MoveTime = 0.5;

    private static readonly List<Touch> touches = [];
    private static readonly HandDetection hands = new();
    private static readonly List<Vector2> claimed = [];
    private static readonly HashSet<Key> keys = [], previousKeys = [];
    private static readonly bool[] buttons = new bool[3], previousButtons = new bool[3];

    static Input() => Statics.Resetting += Reset;

    /// <summary>The current state of the input devices, as set by the window or by a test.</summary>
    public static InputDevices Devices { get; private set; } = new();

    /// <summary>True while the player touches the screen. The left mouse button counts as a finger.</summary>
    /// <remarks>A finger that has not moved for some seconds doesn't count: small children often leave a hand on the screen.</remarks>
    public static bool IsTouched => MouseHeld(0) || touches.Exists(static touch => Clock.UnscaledTime < touch.LastMoveTime + RestDelay);
    public static int TouchCount => touches.Count;
    public static Touch GetTouch(int i) => touches[i];

    /// <summary>Returns the touch with this ID, or null if there is none.</summary>
    public static Touch? FindTouch(int id)
    {
        foreach (var touch in touches)
            if (touch.Id == id) return touch;
        return null;
    }

    /// <summary>Returns false for a finger that only rests on the screen at the moment. The mouse, which has no touch, always counts as moving.</summary>
    public static bool IsMoving(int id) => FindTouch(id) is not { } touch || touch.LastMoveTime > touch.StartTime && Clock.UnscaledTime <= touch.LastMoveTime + MoveTime;

    /// <summary>Returns false for a finger, or a palm, that has been resting since it was put on the screen. The mouse always counts as having moved.</summary>
    /// <remarks>Movements in the first half second don't count, because a palm takes a moment to come to rest.</remarks>
    public static bool HasMoved(int id) => FindTouch(id) is not { } touch || touch.LastMoveTime > touch.StartTime + MoveTime;

    /// <summary>Returns false for a touch that began almost at the same time as an earlier one, because a whole hand has touched the screen.</summary>
    /// <remarks>Touches that began much earlier may belong to the other hand. They don't count, and neither do those that end in this frame.</remarks>
    public static bool IsFirstOfHand(int id)
    {
        if (FindTouch(id) is not { } touch) return true;     // the mouse
        foreach (var earlier in touches)                     // the list is sorted by time
            if (earlier.Id == id) break;
            else if (earlier.Phase is not (TouchPhase.Ended or TouchPhase.Canceled) && touch.StartTime < earlier.StartTime + TapSeries.SimultaneousTime) return false;
        return true;
    }

    /// <summary>When a touch, a key or a mouse button was last held, as <see cref="Clock.UnscaledTime"/>.</summary>
    public static double LastUseTime { get; private set; }
    /// <summary>Stored, but without effect: simultaneous touches are always reported separately.</summary>
    public static bool MultiTouch { get; set; } = true;

    /// <summary>Makes the UI ignore the touch that has begun at this position in this frame, because it belongs to an object in front of the UI.</summary>
    public static void ClaimTouchAt(Vector2 position) => claimed.Add(position);
    internal static bool IsTouchClaimedAt(Vector2 position) => claimed.Contains(position);

    public static Vector2 MousePosition { get; private set; }
    /// <summary>How far the wheel was turned, in notches; up is positive.</summary>
    public static Vector2 Scroll { get; private set; }
    /// <param name="button">0 is the left button, 1 the right one, 2 the middle one.</param>
    public static bool MouseHeld(int button) => buttons[button];
    public static bool MousePressed(int button) => buttons[button] && !previousButtons[button];
    public static bool MouseReleased(int button) => !buttons[button] && previousButtons[button];
    /// <summary>True if the mouse buttons were released because the window has lost the focus. Such a release is not a click.</summary>
    public static bool IsMouseCanceled { get; private set; }
    /// <summary>The number of the latest click in a series of quick clicks at the same position.</summary>
    internal static int MouseTapCount { get; private set; }

    public static bool KeyHeld(Key key) => keys.Contains(key);
    public static bool KeyPressed(Key key) => keys.Contains(key) && !previousKeys.Contains(key);
    public static bool KeyReleased(Key key) => !keys.Contains(key) && previousKeys.Contains(key);
    /// <summary>The text that was typed since the last frame, according to the keyboard layout.</summary>
    public static string TypedText { get; private set; } = "";

    /// <summary>Reads the state of the mouse, the keyboard and the touch screen. Runs at the start of each frame.</summary>
    internal static void Step()
    {
        claimed.Clear();
        MousePosition = Devices.MousePosition;
        Scroll = Devices.TakeScroll();
        TypedText = Devices.TakeText();
        for (int i = 0; i < buttons.Length; i++) (previousButtons[i], buttons[i]) = (buttons[i], Devices.MouseButtons[i]);
        (IsMouseCanceled, Devices.HasLostMouse) = (Devices.HasLostMouse, false);
        // TapSeries.Begin returns null if the tap has to be ignored, for example because a new button has appeared under the finger since the last tap.
        if (MousePressed(0) && (MouseTapCount = TapSeries.Begin(MouseId, MousePosition) ?? 0) == 0) buttons[0] = false;
        if (MouseHeld(0) || MouseReleased(0)) TapSeries.Follow(MouseId, MousePosition, isLifted: MouseReleased(0));
        CopyKeys(keys, previousKeys);
        CopyKeys(Devices.Keys, keys);
        StepTouches();
        if (IsTouched || keys.Count > 0 || Array.IndexOf(buttons, true) >= 0) LastUseTime = Clock.UnscaledTime;
    }

    private static void CopyKeys(HashSet<Key> from, HashSet<Key> to)
    {
        to.Clear();
        foreach (var key in from) to.Add(key);               // instead of UnionWith, which would allocate memory
    }

    private static void StepTouches()
    {
        touches.RemoveAll(static touch => touch.Phase is TouchPhase.Ended or TouchPhase.Canceled);
        for (int i = 0; i < touches.Count; i++)
        {
            var previous = touches[i];
            TouchPhase phase;
            if (Devices.Touches.TryGetValue(previous.Id, out var position)) phase = position == previous.Position ? TouchPhase.Stationary : TouchPhase.Moved;
            else if (Devices.EndedTouches.TryGetValue(previous.Id, out var end)) (position, phase) = end;
            else (position, phase) = (previous.Position, TouchPhase.Ended);
            TapSeries.Follow(previous.Id, position, isLifted: phase is TouchPhase.Ended or TouchPhase.Canceled);
            touches[i] = UpdateMovement(previous with { Position = position, Delta = position - previous.Position, DeltaTime = Clock.UnscaledDelta, Phase = phase });
        }
        foreach (var (id, position) in Devices.Touches)
            if (FindTouch(id) is null && TapSeries.Begin(id, position) is { } count)
                touches.Add(new(id, position, Vector2.Zero, 0, count, TouchPhase.Began) { StartTime = Clock.UnscaledTime, LastMoveTime = Clock.UnscaledTime, Anchor = (position, Clock.UnscaledTime) });
        Devices.EndedTouches.Clear();
        hands.Mark(touches);
    }

    private static Touch UpdateMovement(Touch touch)
    {
        double now = Clock.UnscaledTime;
        if (Vector2.Distance(touch.Position, touch.Anchor.Position) > MinMovement * Display.Main.RenderingSize.Y) return touch with { LastMoveTime = now, Anchor = (touch.Position, now) };
        return now > touch.Anchor.Time + MoveTime ? touch with { Anchor = (touch.Position, now) } : touch;
    }

    private static void Reset()
    {
        Devices = new InputDevices();
        touches.Clear();
        hands.Clear();
        keys.Clear();
        previousKeys.Clear();
        Array.Clear(buttons);
        Array.Clear(previousButtons);
        (MousePosition, Scroll, TypedText, MultiTouch, IsMouseCanceled, MouseTapCount, LastUseTime) = (default, default, "", true, false, 0, 0);
    }
}

/// <summary>The current state of touches, mouse and keyboard. Written by the window or by a test between two frames.</summary>
public sealed class InputDevices
{
    private Vector2 scroll;
    private string text = "";

    /// <summary>The position of each touch, in pixels from the lower left corner of the screen. The key is the ID of the touch.</summary>
    public Dictionary<int, Vector2> Touches { get; } = [];
    public Vector2 MousePosition { get; set; }
    /// <summary>In the order left, right, middle.</summary>
    public bool[] MouseButtons { get; } = new bool[3];
    public HashSet<Key> Keys { get; } = [];
    /// <summary>The text field that the player is typing into. Only while there is one, the window offers an input method, for example for Japanese.</summary>
    public SceneObject? TextField { get; set; }

    public void Scroll(Vector2 notches) => scroll += notches;
    public void Type(string typed) => text += typed;

    /// <summary>Releases everything when the window loses the focus. Touches are canceled, not ended, because the player has not lifted the fingers.</summary>
    public void ReleaseAll()
    {
        foreach (int id in Touches.Keys) CancelTouch(id);
        HasLostMouse |= Array.IndexOf(MouseButtons, true) >= 0;
        Array.Clear(MouseButtons);
        Keys.Clear();
    }

    /// <summary>Ends a touch at its last position, even if the finger has moved there since the last frame.</summary>
    public void EndTouch(int id) => EndTouch(id, TouchPhase.Ended);

    /// <summary>Ends a touch that the system has taken over, for example for a gesture of its own.</summary>
    public void CancelTouch(int id) => EndTouch(id, TouchPhase.Canceled);

    private void EndTouch(int id, TouchPhase phase)
    {
        if (Touches.Remove(id, out var position)) EndedTouches[id] = (position, phase);
    }

    /// <summary>The touches that have ended since the last frame.</summary>
    internal Dictionary<int, (Vector2 Position, TouchPhase Phase)> EndedTouches { get; } = [];
    /// <summary>Whether the window has lost the focus since the last frame, while a mouse button was held.</summary>
    internal bool HasLostMouse { get; set; }

    internal Vector2 TakeScroll()
    {
        var taken = scroll;
        scroll = Vector2.Zero;
        return taken;
    }

    internal string TakeText()
    {
        var taken = text;
        text = "";
        return taken;
    }
}
