using System.Text;
using Raylib_cs;

namespace Desktop;

/// <summary>Tells the engine what hands do at the desk.</summary>
internal sealed class MouseAndKeys(Window window)
{
    /// <summary>So many that follow each other.</summary>
    private static readonly (KeyboardKey At, Key Is, int Count)[] keys =
    [
        (KeyboardKey.A, Key.A, 26), (KeyboardKey.Zero, Key.D0, 10), (KeyboardKey.F1, Key.F1, 12),
        (KeyboardKey.Left, Key.Left, 1), (KeyboardKey.Right, Key.Right, 1), (KeyboardKey.Up, Key.Up, 1), (KeyboardKey.Down, Key.Down, 1),
        (KeyboardKey.Home, Key.Home, 1), (KeyboardKey.End, Key.End, 1), (KeyboardKey.PageUp, Key.PageUp, 1), (KeyboardKey.PageDown, Key.PageDown, 1),
        (KeyboardKey.Enter, Key.Enter, 1), (KeyboardKey.KpEnter, Key.Enter, 1), (KeyboardKey.Escape, Key.Escape, 1), (KeyboardKey.Space, Key.Space, 1),
        (KeyboardKey.Tab, Key.Tab, 1), (KeyboardKey.Backspace, Key.Backspace, 1), (KeyboardKey.Delete, Key.Delete, 1),
        (KeyboardKey.LeftShift, Key.Shift, 1), (KeyboardKey.RightShift, Key.Shift, 1), (KeyboardKey.LeftControl, Key.Control, 1), (KeyboardKey.RightControl, Key.Control, 1),
        (KeyboardKey.LeftAlt, Key.Alt, 1), (KeyboardKey.RightAlt, Key.Alt, 1)
    ];
    private static readonly MouseButton[] buttons = [MouseButton.Left, MouseButton.Right, MouseButton.Middle];

    private bool wasFocused = true;

    /// <summary>Before each frame.</summary>
    public void UpdateDevices()
    {
        var hands = Input.Devices;
        bool isFocused = Raylib.IsWindowFocused();
        if (wasFocused && !isFocused) hands.ReleaseAll();
        wasFocused = isFocused;

        var scale = new Vector2(Raylib.GetRenderWidth(), Raylib.GetRenderHeight()) / Vector2.Max(Vector2.One, new(Raylib.GetScreenWidth(), Raylib.GetScreenHeight()));
        var point = Raylib.GetMousePosition();
        // One a frame: what began and ended since the last one is seen in this and the next.
        if (Clicks.TryTake(out var click)) (hands.MouseButtons[click.Button], point) = (click.IsDown, click.Position);
        else
            for (int i = 0; i < buttons.Length; i++) hands.MouseButtons[i] = Raylib.IsMouseButtonDown(buttons[i]);
        point *= scale;
        hands.MousePosition = new Vector2(point.X, Raylib.GetRenderHeight() - point.Y) - window.Area.Position;
        if (Raylib.GetMouseWheelMoveV() is var notches && notches != Vector2.Zero) hands.Scroll(notches);

        hands.Keys.Clear();
        foreach (var (at, key, count) in keys)
            for (int i = 0; i < count; i++)
                if (Raylib.IsKeyDown(at + i)) hands.Keys.Add(key + i);
        for (int struck = Raylib.GetKeyPressed(); struck != 0; struck = Raylib.GetKeyPressed())
            foreach (var (at, key, count) in keys)
                if (struck - (int)at is >= 0 and var i && i < count) hands.Keys.Add(key + i);      // it may be up again
        for (int letter = Raylib.GetCharPressed(); letter != 0; letter = Raylib.GetCharPressed())
            if (Rune.IsValid(letter)) hands.Type(char.ConvertFromUtf32(letter));             // some send an emoji in two halves
    }
}
