namespace Engine;

public enum TouchPhase { Began, Moved, Stationary, Ended, Canceled }

/// <summary>A touch in one frame.</summary>
/// <remarks>Its ID stays the same until its last phase, which is always either Ended or Canceled.</remarks>
/// <param name="TapCount">
/// The number of this tap in a series of quick taps at the same position. The first tap has number 1.
/// </param>
public readonly record struct Touch(
    int Id, Vector2 Position, Vector2 Delta, float DeltaTime, int TapCount, TouchPhase Phase)
{
    /// <summary>True if several fingers of a hand have touched the screen together. They are a single touch.</summary>
    public bool IsWholeHand { get; init; }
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
    private const float MinMouseMovement = 0.05f;            // of the screen's height; an unused mouse can tremble
    private const int MouseId = -1;                          // for the mouse in a TapSeries; no touch has this ID

    private static readonly List<Touch> s_touches = [];
    private static readonly HandTracker s_hands = new();
    private static readonly List<Vector2> s_claimed = [];
    private static readonly HashSet<Key> s_keys = [], s_previousKeys = [];
    private static readonly bool[] s_buttons = new bool[3], s_previousButtons = new bool[3];
    private static Vector2 s_lastUsePosition;                // of the mouse at LastUseTime

    static Input() => Statics.Resetting += Reset;

    /// <summary>The current state of the input devices, as set by the window or by a test.</summary>
    public static InputDevices Devices { get; private set; } = new();

    /// <summary>True while the player touches the screen. A mouse button counts as a finger.</summary>
    /// <remarks>
    /// A finger that has not moved for some seconds doesn't count: small children often leave a hand on the screen.
    /// </remarks>
    public static bool IsTouched => MouseHeld(0) || s_touches.Count > 0 && s_hands.IsPlaying;
    public static int TouchCount => s_touches.Count;
    public static Touch GetTouch(int i) => s_touches[i];

    /// <summary>Returns the touch with this ID, or null if there is none.</summary>
    public static Touch? FindTouch(int id)
    {
        foreach (var touch in s_touches)
            if (touch.Id == id) return touch;
        return null;
    }

    /// <summary>Returns whether an object in the world reacts to touches at a screen position.</summary>
    /// <remarks>Set by the module that manages such objects.</remarks>
    public static Func<Vector2, bool>? ReactsInWorld { get; set; }

    /// <summary>
    /// When a touch, a key or a mouse button was last held, or the mouse was moved, as
    /// <see cref="Clock.UnscaledTime"/>.
    /// </summary>
    public static double LastUseTime { get; private set; }
    /// <summary>
    /// Returns whether a player began to tap at this position before a certain time, and has not stopped since.
    /// </summary>
    /// <param name="time">The <see cref="Clock.UnscaledTime"/>.</param>
    public static bool HasTappedSince(double time, Vector2 position) => TapSpots.HaveTappedSince(time, position);
    /// <summary>Stored, but without effect: the touches of several hands are always reported.</summary>
    public static bool MultiTouch { get; set; } = true;

    /// <summary>
    /// Makes the UI ignore the touch that has begun at this position in this frame, because it belongs to an object in
    /// front of the UI.
    /// </summary>
    public static void ClaimTouchAt(Vector2 position) => s_claimed.Add(position);
    internal static bool IsTouchClaimedAt(Vector2 position) => s_claimed.Contains(position);

    /// <summary>
    /// Keeps a touch from ending by mistake, because it holds something that the player can't simply pick up again.
    /// </summary>
    /// <remarks>
    /// The touch then continues while it rests and another hand plays, and also if the finger leaves the screen for a
    /// moment while it moves.
    /// </remarks>
    public static void Hold(int touchId) => s_hands.Hold(touchId);

    /// <summary>
    /// Lets a touch continue if the finger leaves the screen for a moment, as dry and wet fingers do while they move.
    /// </summary>
    /// <remarks>
    /// Call this for a touch that drags, scrolls, traces or leads something. Unless it is a tap, it then ends 0.1
    /// seconds after the finger was lifted.
    /// </remarks>
    /// <param name="inTaps">
    /// If true, taps also end later, and quick taps count as one. Use this if a finger that skips before it moves would
    /// otherwise do something twice.
    /// </param>
    public static void AllowSkips(int touchId, bool inTaps = false) => s_hands.AllowSkips(touchId, inTaps);

    /// <summary>
    /// Returns whether a touch is that of a thumb at the edge of the screen, while a finger of the other hand drags or
    /// leads something.
    /// </summary>
    /// <remarks>
    /// The thumb belongs to a hand that holds the tablet. So it may touch objects, but must not lead a character.
    /// </remarks>
    public static bool IsGripping(int touchId) => s_hands.IsGripping(touchId);

    /// <summary>
    /// Returns whether a touch continues although no finger is on the screen, because one may land again.
    /// </summary>
    public static bool IsLifted(int touchId) => s_hands.IsLifted(touchId);

    public static Vector2 MousePosition { get; private set; }
    /// <summary>How far the wheel was turned, in notches; up is positive.</summary>
    public static Vector2 Scroll { get; private set; }
    /// <param name="button">0 is any button, 1 the right one, 2 the middle one.</param>
    public static bool MouseHeld(int button) => s_buttons[button];
    public static bool MousePressed(int button) => s_buttons[button] && !s_previousButtons[button];
    public static bool MouseReleased(int button) => !s_buttons[button] && s_previousButtons[button];
    /// <summary>True if the mouse buttons were released because the window has lost the focus.</summary>
    /// <remarks>Such a release is not a click.</remarks>
    public static bool IsMouseCanceled { get; private set; }
    /// <summary>The number of the latest click in a series of quick clicks at the same position.</summary>
    public static int MouseTapCount { get; private set; }

    public static bool KeyHeld(Key key) => s_keys.Contains(key);
    public static bool KeyPressed(Key key) => s_keys.Contains(key) && !s_previousKeys.Contains(key);
    public static bool KeyReleased(Key key) => !s_keys.Contains(key) && s_previousKeys.Contains(key);
    /// <summary>The text that was typed since the last frame, according to the keyboard layout.</summary>
    public static string TypedText { get; private set; } = "";

    /// <summary>Reads the state of the mouse, the keyboard and the touch screen.</summary>
    /// <remarks>Runs at the start of each frame.</remarks>
    internal static void Step()
    {
        s_claimed.Clear();
        MousePosition = Devices.MousePosition;
        Scroll = Devices.TakeScroll();
        TypedText = Devices.TakeText();
        for (int i = 0; i < s_buttons.Length; i++)
            (s_previousButtons[i], s_buttons[i]) = (s_buttons[i], Devices.MouseButtons[i]);
        // Small children press any button, and a tap on a touch pad with two fingers is a right click.
        s_buttons[0] |= s_buttons[1] || s_buttons[2];
        (IsMouseCanceled, Devices.HasLostMouse) = (Devices.HasLostMouse, false);
        // TapSeries.Begin returns null if the tap has to be ignored, for example because a new button has appeared
        // under the finger since the last tap.
        if (MousePressed(0))
        {
            MouseTapCount = TapSeries.Begin(MouseId, MousePosition) ?? 0;
            if (MouseTapCount == 0) s_buttons[0] = false;
        }
        if (MouseHeld(0) || MouseReleased(0)) TapSeries.Follow(MouseId, MousePosition, isLifted: MouseReleased(0));
        CopyKeys(s_keys, s_previousKeys);
        CopyKeys(Devices.Keys, s_keys);
        StepTouches();
        float minMovement = MinMouseMovement * Display.Main.RenderingSize.Y;
        bool hasMouseMoved = Vector2.Distance(MousePosition, s_lastUsePosition) > minMovement;
        if (hasMouseMoved || IsTouched || s_keys.Count > 0 || MouseHeld(0))
        {
            LastUseTime = Clock.UnscaledTime;
            s_lastUsePosition = MousePosition;
        }
    }

    private static void CopyKeys(HashSet<Key> from, HashSet<Key> to)
    {
        to.Clear();
        foreach (var key in from) to.Add(key);               // instead of UnionWith, which would allocate memory
    }

    private static void StepTouches()
    {
        s_touches.RemoveAll(static touch => touch.Phase is TouchPhase.Ended or TouchPhase.Canceled);
        s_hands.Step(Devices, MousePressed(0));
        for (int i = 0; i < s_touches.Count; i++)
        {
            var previous = s_touches[i];
            TouchPhase phase;
            if (s_hands.Touches.TryGetValue(previous.Id, out var position))
                phase = position == previous.Position ? TouchPhase.Stationary : TouchPhase.Moved;
            else
                (position, phase) = s_hands.EndedTouches[previous.Id];
            TapSeries.Follow(previous.Id, position, isLifted: phase is TouchPhase.Ended or TouchPhase.Canceled);
            s_touches[i] = previous with
            {
                Position = position,
                Delta = position - previous.Position,
                DeltaTime = Clock.UnscaledDelta,
                Phase = phase,
                IsWholeHand = previous.IsWholeHand || s_hands.IsWholeHand(previous.Id)
            };
        }
        foreach (var (id, position) in s_hands.Touches)
        {
            if (FindTouch(id) is not null || TapSeries.Begin(id, position) is not { } count) continue;
            s_touches.Add(new(id, position, Vector2.Zero, 0, count, TouchPhase.Began)
            {
                IsWholeHand = s_hands.IsWholeHand(id)
            });
        }
        Devices.EndedTouches.Clear();
    }

    private static void Reset()
    {
        Devices = new InputDevices();
        s_touches.Clear();
        s_hands.Clear();
        s_keys.Clear();
        s_previousKeys.Clear();
        Array.Clear(s_buttons);
        Array.Clear(s_previousButtons);
        ReactsInWorld = null;
        MousePosition = default;
        s_lastUsePosition = default;
        Scroll = default;
        TypedText = "";
        MultiTouch = true;
        IsMouseCanceled = false;
        MouseTapCount = 0;
        LastUseTime = 0;
    }
}

/// <summary>The current state of touches, mouse and keyboard.</summary>
/// <remarks>Written by the window or by a test between two frames.</remarks>
public sealed class InputDevices
{
    private Vector2 _scroll;
    private string _text = "";

    /// <summary>
    /// The position of each finger on the touch screen, in pixels from the lower left corner. The key is the ID of the
    /// finger.
    /// </summary>
    /// <remarks>
    /// Sorted by the time at which the fingers have landed, because a hand presses what its first finger hits.
    /// </remarks>
    public OrderedDictionary<int, Vector2> Touches { get; } = [];
    public Vector2 MousePosition { get; set; }
    /// <summary>In the order left, right, middle.</summary>
    public bool[] MouseButtons { get; } = new bool[3];
    public HashSet<Key> Keys { get; } = [];
    /// <summary>The text field that the player is typing into.</summary>
    /// <remarks>Only while there is one, the window offers an input method, for example for Japanese.</remarks>
    public SceneObject? TextField { get; set; }

    public void Scroll(Vector2 notches) => _scroll += notches;
    public void Type(string typed) => _text += typed;

    /// <summary>Releases everything when the window loses the focus.</summary>
    /// <remarks>Touches are canceled, not ended, because the player has not lifted the fingers.</remarks>
    public void ReleaseAll()
    {
        while (Touches.Count > 0) CancelTouch(Touches.GetAt(0).Key);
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
        var taken = _scroll;
        _scroll = Vector2.Zero;
        return taken;
    }

    internal string TakeText()
    {
        var taken = _text;
        _text = "";
        return taken;
    }
}
