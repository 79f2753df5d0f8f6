namespace Engine;

public enum TouchPhase { Began, Moved, Stationary, Ended, Canceled }

/// <summary>A finger in one frame. Its number stays the same from Began to Ended, and one of the two ends always comes.</summary>
public readonly record struct Touch(int Id, Vector2 Position, Vector2 Delta, float DeltaTime, int TapCount, TouchPhase Phase);

public enum Key
{
    A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
    D0, D1, D2, D3, D4, D5, D6, D7, D8, D9,
    F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
    Left, Right, Up, Down, Home, End, PageUp, PageDown,
    Enter, Escape, Space, Tab, Backspace, Delete, Shift, Control, Alt
}

/// <summary>What hands do in this frame; points are pixels from the lower left corner of the screen.</summary>
public static class Input
{
    private const int Mouse = -1;                            // no finger's number

    private static readonly List<Touch> touches = [];
    private static readonly List<Vector2> taken = [];
    private static readonly HashSet<Key> keys = [], keysBefore = [];
    private static readonly bool[] buttons = new bool[3], buttonsBefore = new bool[3];

    static Input() => Statics.Resetting += Reset;

    /// <summary>Here the window says what it sees; so does a test.</summary>
    public static InputDevices Devices { get; private set; } = new();

    /// <summary>By fingers, or by the mouse that stands for one.</summary>
    public static bool IsTouched => TouchCount > 0 || MouseHeld(0);
    public static int TouchCount => touches.Count;
    public static Touch GetTouch(int i) => touches[i];
    /// <summary>Three fingers or more have come together, and some of them are still there.</summary>
    public static bool IsPalmTouch { get; private set; }
    /// <summary>Only remembered: fingers are told apart in any case.</summary>
    public static bool MultiTouch { get; set; } = true;

    /// <summary>The finger that has just come there is for somebody who is seen before all screens: they do not feel it.</summary>
    public static void ClaimTouchAt(Vector2 place) => taken.Add(place);
    internal static bool IsTouchClaimedAt(Vector2 place) => taken.Contains(place);

    public static Vector2 MousePosition { get; private set; }
    /// <summary>Notches of the wheel; up is positive.</summary>
    public static Vector2 Scroll { get; private set; }
    public static bool MouseHeld(int button) => buttons[button];
    public static bool MousePressed(int button) => buttons[button] && !buttonsBefore[button];
    public static bool MouseReleased(int button) => !buttons[button] && buttonsBefore[button];

    public static bool KeyHeld(Key key) => keys.Contains(key);
    public static bool KeyPressed(Key key) => keys.Contains(key) && !keysBefore.Contains(key);
    public static bool KeyReleased(Key key) => !keys.Contains(key) && keysBefore.Contains(key);
    /// <summary>What was typed since the last frame, by the keyboard's layout.</summary>
    public static string TypedText { get; private set; } = "";

    /// <summary>At the start of a frame: from now on it sees what the hands have done.</summary>
    internal static void Step()
    {
        taken.Clear();
        MousePosition = Devices.MousePosition;
        Scroll = Devices.TakeScroll();
        TypedText = Devices.TakeText();
        for (int i = 0; i < buttons.Length; i++) (buttonsBefore[i], buttons[i]) = (buttons[i], Devices.MouseButtons[i]);
        if (MousePressed(0) && TapSeries.Begin(Mouse, MousePosition) is null) buttons[0] = false;
        if (MouseHeld(0)) TapSeries.Follow(Mouse, MousePosition);
        TakeOver(keys, keysBefore);
        TakeOver(Devices.Keys, keys);
        StepTouches();
    }

    private static void TakeOver(HashSet<Key> from, HashSet<Key> to)
    {
        to.Clear();
        foreach (var key in from) to.Add(key);               // the set's own way leaves garbage
    }

    private static void StepTouches()
    {
        touches.RemoveAll(static touch => touch.Phase is TouchPhase.Ended or TouchPhase.Canceled);
        for (int i = 0; i < touches.Count; i++)
        {
            var before = touches[i];
            bool isThere = Devices.Touches.TryGetValue(before.Id, out var place);
            var phase = !isThere ? Devices.HasLostTouches ? TouchPhase.Canceled : TouchPhase.Ended : place == before.Position ? TouchPhase.Stationary : TouchPhase.Moved;
            if (!isThere) place = before.Position;
            TapSeries.Follow(before.Id, place);
            touches[i] = before with { Position = place, Delta = place - before.Position, DeltaTime = Clock.UnscaledDelta, Phase = phase };
        }
        foreach (var (id, place) in Devices.Touches)
            if (!IsDown(id) && TapSeries.Begin(id, place) is { } count) touches.Add(new Touch(id, place, Vector2.Zero, 0, count, TouchPhase.Began));
        Devices.HasLostTouches = false;
        IsPalmTouch = touches.Count > 2 || IsPalmTouch && touches.Count > 0;
    }

    private static bool IsDown(int finger)
    {
        foreach (var touch in touches)
            if (touch.Id == finger) return true;
        return false;
    }

    private static void Reset()
    {
        Devices = new InputDevices();
        touches.Clear();
        keys.Clear();
        keysBefore.Clear();
        Array.Clear(buttons);
        Array.Clear(buttonsBefore);
        (MousePosition, Scroll, TypedText, MultiTouch, IsPalmTouch) = (default, default, "", true, false);
    }
}

/// <summary>Where fingers, mouse and keys are now. Whoever knows writes it here between two frames.</summary>
public sealed class InputDevices
{
    private Vector2 scroll;
    private string text = "";

    /// <summary>Those on the screen, by their numbers.</summary>
    public Dictionary<int, Vector2> Touches { get; } = [];
    public Vector2 MousePosition { get; set; }
    /// <summary>Left, right, middle.</summary>
    public bool[] MouseButtons { get; } = new bool[3];
    public HashSet<Key> Keys { get; } = [];

    public void Scroll(Vector2 notches) => scroll += notches;
    public void Type(string typed) => text += typed;

    /// <summary>The window has lost the hands to another one: what they held was not let go on purpose.</summary>
    public void ReleaseAll()
    {
        HasLostTouches = Touches.Count > 0;
        Touches.Clear();
        Array.Clear(MouseButtons);
        Keys.Clear();
    }

    internal bool HasLostTouches { get; set; }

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
