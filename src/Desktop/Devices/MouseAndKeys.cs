using Raylib_cs;

namespace Desktop;

/// <summary>Tells the engine what hands do at the desk.</summary>
internal sealed class MouseAndKeys(Window window) : IDisposable
{
    private static readonly (KeyboardKey At, Key Is)[] keys =
    [
        .. Row(KeyboardKey.A, Key.A, 26), .. Row(KeyboardKey.Zero, Key.D0, 10), .. Row(KeyboardKey.F1, Key.F1, 12),
        (KeyboardKey.Left, Key.Left), (KeyboardKey.Right, Key.Right), (KeyboardKey.Up, Key.Up), (KeyboardKey.Down, Key.Down),
        (KeyboardKey.Home, Key.Home), (KeyboardKey.End, Key.End), (KeyboardKey.PageUp, Key.PageUp), (KeyboardKey.PageDown, Key.PageDown),
        (KeyboardKey.Enter, Key.Enter), (KeyboardKey.KpEnter, Key.Enter), (KeyboardKey.Escape, Key.Escape), (KeyboardKey.Space, Key.Space),
        (KeyboardKey.Tab, Key.Tab), (KeyboardKey.Backspace, Key.Backspace), (KeyboardKey.Delete, Key.Delete),
        (KeyboardKey.LeftShift, Key.Shift), (KeyboardKey.RightShift, Key.Shift), (KeyboardKey.LeftControl, Key.Control), (KeyboardKey.RightControl, Key.Control),
        (KeyboardKey.LeftAlt, Key.Alt), (KeyboardKey.RightAlt, Key.Alt)
    ];
    private static readonly MouseButton[] buttons = [MouseButton.Left, MouseButton.Right, MouseButton.Middle];

    private readonly QuickClicks clicks = new();
    private bool wasFocused = true;
    private int waiting;                                     // buttons that are down again, but were not seen up yet

    private static IEnumerable<(KeyboardKey, Key)> Row(KeyboardKey first, Key firstIs, int count) =>
        Enumerable.Range(0, count).Select(i => (first + i, firstIs + i));

    /// <summary>Before each frame.</summary>
    public void Tell()
    {
        var hands = Input.Hands;
        var (clicked, clickedAnew) = clicks.Take();          // first, or a click would count where the mouse was before
        Raylib.PollInputEvents();
        bool isFocused = Raylib.IsWindowFocused();
        if (wasFocused && !isFocused) hands.LetGo();
        wasFocused = isFocused;

        var scale = new Vector2(Raylib.GetRenderWidth(), Raylib.GetRenderHeight()) / Vector2.Max(Vector2.One, new(Raylib.GetScreenWidth(), Raylib.GetScreenHeight()));
        var point = Raylib.GetMousePosition() * scale;
        hands.MousePosition = new Vector2(point.X, Raylib.GetRenderHeight() - point.Y) - window.Area.Position;
        // A click may have begun and ended since the last frame: it counts in this one and ends with the next. Or the last one has ended, and a
        // new one begun: that one waits for the next frame.
        if (!Raylib.IsCursorOnScreen()) (clicked, clickedAnew) = (0, 0);
        clicked |= waiting;
        waiting = 0;
        for (int i = 0; i < buttons.Length; i++)
        {
            bool wasDown = hands.MouseButtons[i];
            if (wasDown && (clickedAnew >> i & 1) != 0)
            {
                hands.MouseButtons[i] = false;
                waiting |= 1 << i;
            }
            else hands.MouseButtons[i] = Raylib.IsMouseButtonDown(buttons[i]) || !wasDown && (clicked >> i & 1) != 0;
        }
        if (Raylib.GetMouseWheelMoveV() is var notches && notches != Vector2.Zero) hands.Turn(notches);

        hands.Keys.Clear();
        foreach (var (at, key) in keys)
            if (Raylib.IsKeyDown(at)) hands.Keys.Add(key);
        for (int struck = Raylib.GetKeyPressed(); struck != 0; struck = Raylib.GetKeyPressed())
            foreach (var (at, key) in keys)
                if ((int)at == struck) hands.Keys.Add(key);  // it may be up again
        for (int letter = Raylib.GetCharPressed(); letter != 0; letter = Raylib.GetCharPressed()) hands.Type(char.ConvertFromUtf32(letter));
    }

    public void Dispose() => clicks.Dispose();
}
