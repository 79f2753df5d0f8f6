using System.Text;
using Raylib_cs;

namespace Desktop;

/// <summary>Passes the input of mouse and keyboard to the engine.</summary>
internal sealed class MouseAndKeys(Window window)
{
    /// <summary>
    /// Maps the library's keys to those of the engine. Each entry is a range of keys: the first one in the library, the first one in the engine, and their
    /// number.
    /// </summary>
    private static readonly (KeyboardKey Source, Key Target, int Count)[] keys =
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

    /// <summary>Reads the current state of the mouse and the keyboard. Call this before each frame.</summary>
    public void UpdateDevices()
    {
        var devices = Input.Devices;
        bool isFocused = Raylib.IsWindowFocused();
        if (wasFocused && !isFocused) devices.ReleaseAll();
        wasFocused = isFocused;

        var scale = new Vector2(Raylib.GetRenderWidth(), Raylib.GetRenderHeight()) / Vector2.Max(Vector2.One, new(Raylib.GetScreenWidth(), Raylib.GetScreenHeight()));
        var position = Raylib.GetMousePosition();
        // Apply only one event per frame: if a click began and ended since the last frame, the button is pressed in this frame and released in the next.
        if (Clicks.TryTake(out var click)) (devices.MouseButtons[click.Button], position) = (click.IsDown, click.Position);
        else
            for (int i = 0; i < buttons.Length; i++) devices.MouseButtons[i] = Raylib.IsMouseButtonDown(buttons[i]);
        position *= scale;
        devices.MousePosition = new Vector2(position.X, Raylib.GetRenderHeight() - position.Y) - window.Area.Position;
        if (Raylib.GetMouseWheelMoveV() is var notches && notches != Vector2.Zero) devices.Scroll(notches);

        devices.Keys.Clear();
        foreach (var (source, key, count) in keys)
            for (int i = 0; i < count; i++)
                if (Raylib.IsKeyDown(source + i)) devices.Keys.Add(key + i);
        for (int pressed = Raylib.GetKeyPressed(); pressed != 0; pressed = Raylib.GetKeyPressed())
            foreach (var (source, key, count) in keys)
                if (pressed - (int)source is >= 0 and var offset && offset < count) devices.Keys.Add(key + offset);        // a key that was pressed since the last frame counts even if it is already released
        for (int character = Raylib.GetCharPressed(); character != 0; character = Raylib.GetCharPressed())
            if (Rune.IsValid(character)) devices.Type(char.ConvertFromUtf32(character));    // some keyboards send an emoji as two halves, which are not valid on their own
    }
}
