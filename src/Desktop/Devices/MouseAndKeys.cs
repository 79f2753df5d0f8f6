using Raylib_cs;

namespace Desktop;

/// <summary>Tells the engine what hands do at the desk.</summary>
internal sealed class MouseAndKeys(Window window)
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

    private bool wasFocused = true;

    private static IEnumerable<(KeyboardKey, Key)> Row(KeyboardKey first, Key firstIs, int count) =>
        Enumerable.Range(0, count).Select(i => (first + i, firstIs + i));

    /// <summary>Before each frame.</summary>
    public void Tell()
    {
        var hands = Input.Hands;
        bool isFocused = Raylib.IsWindowFocused();
        if (wasFocused && !isFocused) hands.LetGo();
        wasFocused = isFocused;

        var scale = new Vector2(Raylib.GetRenderWidth(), Raylib.GetRenderHeight()) / Vector2.Max(Vector2.One, new(Raylib.GetScreenWidth(), Raylib.GetScreenHeight()));
        var point = Raylib.GetMousePosition();
        // One a frame: what began and ended since the last one is seen in this and the next.
        if (Clicks.TryTake(out var click)) (hands.MouseButtons[click.Button], point) = (click.IsDown, click.Place);
        else
            for (int i = 0; i < buttons.Length; i++) hands.MouseButtons[i] = Raylib.IsMouseButtonDown(buttons[i]);
        point *= scale;
        hands.MousePosition = new Vector2(point.X, Raylib.GetRenderHeight() - point.Y) - window.Area.Position;
        if (Raylib.GetMouseWheelMoveV() is var notches && notches != Vector2.Zero) hands.Turn(notches);

        hands.Keys.Clear();
        foreach (var (at, key) in keys)
            if (Raylib.IsKeyDown(at)) hands.Keys.Add(key);
        for (int struck = Raylib.GetKeyPressed(); struck != 0; struck = Raylib.GetKeyPressed())
            foreach (var (at, key) in keys)
                if ((int)at == struck) hands.Keys.Add(key);  // it may be up again
        for (int letter = Raylib.GetCharPressed(); letter != 0; letter = Raylib.GetCharPressed()) hands.Type(char.ConvertFromUtf32(letter));
    }
}
