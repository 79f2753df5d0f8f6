using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Desktop;

/// <summary>Passes the input of mouse, keyboard and touch screen to the engine.</summary>
/// <remarks>
/// The engine only knows the state of the devices at the beginning of each frame. So if something is pressed and released between two frames, it is pressed in
/// the next frame, and released in the one after that. All later events wait, too, so that their order stays the same.
/// </remarks>
internal sealed unsafe class DeviceInput
{
    private const int MaxWaitingPresses = 4;                // further clicks and touches are dropped; otherwise, all those during a very long frame would take effect after that frame

    private enum Kind { Mouse, Finger, Key }

    /// <summary>
    /// Maps the library's keys to those of the engine. Each entry is a range of keys: the first one in the library, the first one in the engine, and their
    /// number.
    /// </summary>
    private static readonly (SDL_Scancode Source, Key Target, int Count)[] keys =
    [
        (SDL_Scancode.SDL_SCANCODE_A, Key.A, 26), (SDL_Scancode.SDL_SCANCODE_0, Key.D0, 1), (SDL_Scancode.SDL_SCANCODE_1, Key.D1, 9), (SDL_Scancode.SDL_SCANCODE_F1, Key.F1, 12),
        (SDL_Scancode.SDL_SCANCODE_LEFT, Key.Left, 1), (SDL_Scancode.SDL_SCANCODE_RIGHT, Key.Right, 1), (SDL_Scancode.SDL_SCANCODE_UP, Key.Up, 1), (SDL_Scancode.SDL_SCANCODE_DOWN, Key.Down, 1),
        (SDL_Scancode.SDL_SCANCODE_HOME, Key.Home, 1), (SDL_Scancode.SDL_SCANCODE_END, Key.End, 1), (SDL_Scancode.SDL_SCANCODE_PAGEUP, Key.PageUp, 1), (SDL_Scancode.SDL_SCANCODE_PAGEDOWN, Key.PageDown, 1),
        (SDL_Scancode.SDL_SCANCODE_RETURN, Key.Enter, 1), (SDL_Scancode.SDL_SCANCODE_KP_ENTER, Key.Enter, 1), (SDL_Scancode.SDL_SCANCODE_ESCAPE, Key.Escape, 1), (SDL_Scancode.SDL_SCANCODE_SPACE, Key.Space, 1),
        (SDL_Scancode.SDL_SCANCODE_TAB, Key.Tab, 1), (SDL_Scancode.SDL_SCANCODE_BACKSPACE, Key.Backspace, 1), (SDL_Scancode.SDL_SCANCODE_DELETE, Key.Delete, 1),
        (SDL_Scancode.SDL_SCANCODE_LSHIFT, Key.Shift, 1), (SDL_Scancode.SDL_SCANCODE_RSHIFT, Key.Shift, 1), (SDL_Scancode.SDL_SCANCODE_LCTRL, Key.Control, 1), (SDL_Scancode.SDL_SCANCODE_RCTRL, Key.Control, 1),
        (SDL_Scancode.SDL_SCANCODE_LALT, Key.Alt, 1), (SDL_Scancode.SDL_SCANCODE_RALT, Key.Alt, 1)
    ];

    private readonly Window window;
    private readonly Queue<(SDL_Event Event, string Text)> waiting = [];
    private readonly HashSet<SDL_Scancode> heldKeys = [];
    private readonly HashSet<(Kind, int)> changed = [];     // what was pressed or released in this frame
    private bool isComposing;                               // whether the keys belong to the input method, because it shows a text that it has not passed to the game yet

    public DeviceInput(Window window)
    {
        this.window = window;
        window.InputReceived += Receive;
    }

    private void Receive(SDL_Event received)
    {
        if (IsPress(received) && waiting.Count(static other => IsPress(other.Event)) >= MaxWaitingPresses) return;
        // The library soon releases the memory of a text, so read it now.
        waiting.Enqueue((received, received.Type switch
        {
            SDL_EventType.SDL_EVENT_TEXT_INPUT => Marshal.PtrToStringUTF8((nint)received.text.text)!,
            SDL_EventType.SDL_EVENT_TEXT_EDITING => Marshal.PtrToStringUTF8((nint)received.edit.text)!,
            _ => ""
        }));
    }

    private static bool IsPress(in SDL_Event received) => received.Type is SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN or SDL_EventType.SDL_EVENT_FINGER_DOWN;

    /// <summary>Applies the events since the last frame. Call this before each frame.</summary>
    public void UpdateDevices()
    {
        changed.Clear();
        while (waiting.TryPeek(out var next) && Apply(next.Event, next.Text)) waiting.Dequeue();
        Input.Devices.Keys.Clear();
        foreach (var held in heldKeys)
            foreach (var (source, key, count) in keys)
                if (held - source is >= 0 and var offset && offset < count) Input.Devices.Keys.Add(key + offset);
    }

    /// <summary>Returns false if the event has to wait for the next frame.</summary>
    private bool Apply(in SDL_Event next, string text)
    {
        var devices = Input.Devices;
        switch (next.Type)
        {
            case SDL_EventType.SDL_EVENT_MOUSE_MOTION:
                if (changed.Contains((Kind.Mouse, 0))) return false;
                devices.MousePosition = InImage(new(next.motion.x, next.motion.y));
                break;
            case SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN or SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP:
                int button = next.button.Button switch { SDLButton.SDL_BUTTON_LEFT => 0, SDLButton.SDL_BUTTON_RIGHT => 1, SDLButton.SDL_BUTTON_MIDDLE => 2, _ => -1 };
                if (button < 0 || devices.MouseButtons[button] == next.button.down) break;
                if (!changed.Add((Kind.Mouse, 0))) return false;
                (devices.MouseButtons[button], devices.MousePosition) = (next.button.down, InImage(new(next.button.x, next.button.y)));
                break;
            case SDL_EventType.SDL_EVENT_MOUSE_WHEEL:
                devices.Scroll(new(-next.wheel.x, next.wheel.y));
                break;
            case SDL_EventType.SDL_EVENT_FINGER_DOWN or SDL_EventType.SDL_EVENT_FINGER_MOTION or SDL_EventType.SDL_EVENT_FINGER_UP or SDL_EventType.SDL_EVENT_FINGER_CANCELED:
                return ApplyTouch(next.tfinger);
            case SDL_EventType.SDL_EVENT_KEY_DOWN or SDL_EventType.SDL_EVENT_KEY_UP:
                if (heldKeys.Contains(next.key.scancode) == next.key.down || next.key.down && isComposing) break;
                if (!changed.Add((Kind.Key, (int)next.key.scancode))) return false;
                if (next.key.down) heldKeys.Add(next.key.scancode);
                else heldKeys.Remove(next.key.scancode);
                if (next.key.down && devices.TextField is null) devices.Type(DigitOf((uint)next.key.key));
                break;
            case SDL_EventType.SDL_EVENT_TEXT_EDITING:
                isComposing = text.Length > 0;
                break;
            case SDL_EventType.SDL_EVENT_TEXT_INPUT:
                devices.Type(text);
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_FOCUS_LOST:
                devices.ReleaseAll();
                heldKeys.Clear();
                break;
        }
        return true;
    }

    /// <summary>Players can type digits even if there is no text field, for example for an age gate.</summary>
    private static string DigitOf(uint key) => key switch
    {
        >= SDLK_0 and <= SDLK_9 => ((char)key).ToString(),
        >= SDLK_KP_1 and <= SDLK_KP_9 => ((char)('1' + key - SDLK_KP_1)).ToString(),
        SDLK_KP_0 => "0",
        _ => ""
    };

    private bool ApplyTouch(in SDL_TouchFingerEvent next)
    {
        var devices = Input.Devices;
        int finger = (int)((ulong)next.fingerID & int.MaxValue);
        bool isNew = next.type == SDL_EventType.SDL_EVENT_FINGER_DOWN, isMoving = next.type == SDL_EventType.SDL_EVENT_FINGER_MOTION;
        if (isNew ? SDL_GetTouchDeviceType(next.touchID) > SDL_TouchDeviceType.SDL_TOUCH_DEVICE_DIRECT : !devices.Touches.ContainsKey(finger)) return true;      // the touch pad of a laptop also reports fingers, but moves the mouse
        if (isMoving ? changed.Contains((Kind.Finger, finger)) : !changed.Add((Kind.Finger, finger))) return false;
        if (isNew || isMoving) devices.Touches[finger] = InImage(new Vector2(next.x, next.y) * window.Size / window.PixelsPerPoint);
        else if (next.type == SDL_EventType.SDL_EVENT_FINGER_UP) devices.Touches.Remove(finger);
        else devices.CancelTouch(finger);
        return true;
    }

    /// <param name="position">In points, from the upper left corner of the window.</param>
    /// <returns>In pixels, from the lower left corner of the image.</returns>
    private Vector2 InImage(Vector2 position)
    {
        position *= window.PixelsPerPoint;
        return new Vector2(position.X, window.Size.Y - position.Y) - window.Area.Position;
    }
}
