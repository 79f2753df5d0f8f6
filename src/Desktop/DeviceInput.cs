using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Desktop;

/// <summary>Passes the input of mouse, keyboard and touch screen to the engine.</summary>
/// <remarks>
/// The engine only knows the state of the devices at the beginning of each frame. So if something is pressed and
/// released between two frames, it is pressed in the next frame, and released in the one after that. All later events
/// wait, too, so that their order stays the same.
/// </remarks>
internal sealed unsafe class DeviceInput
{
    /// <summary>
    /// Further clicks and touches are dropped. Otherwise, all those during a very long frame would take effect after
    /// that frame.
    /// </summary>
    private const int MaxWaitingPresses = 4;
    /// <summary>In seconds. Nobody sees a new control and touches it sooner.</summary>
    private const float MinReactionTime = 0.15f;

    private enum Kind { Mouse, Finger, Key }

    /// <summary>
    /// Maps the library's keys to those of the engine. Each entry is a range of keys: the first one in the library, the
    /// first one in the engine, and their number.
    /// </summary>
    private static readonly (SDL_Scancode Source, Key Target, int Count)[] s_keys =
    [
        (SDL_Scancode.SDL_SCANCODE_A, Key.A, 26), (SDL_Scancode.SDL_SCANCODE_0, Key.D0, 1), (SDL_Scancode.SDL_SCANCODE_1, Key.D1, 9), (SDL_Scancode.SDL_SCANCODE_F1, Key.F1, 12),
        (SDL_Scancode.SDL_SCANCODE_LEFT, Key.Left, 1), (SDL_Scancode.SDL_SCANCODE_RIGHT, Key.Right, 1), (SDL_Scancode.SDL_SCANCODE_UP, Key.Up, 1), (SDL_Scancode.SDL_SCANCODE_DOWN, Key.Down, 1),
        (SDL_Scancode.SDL_SCANCODE_HOME, Key.Home, 1), (SDL_Scancode.SDL_SCANCODE_END, Key.End, 1), (SDL_Scancode.SDL_SCANCODE_PAGEUP, Key.PageUp, 1), (SDL_Scancode.SDL_SCANCODE_PAGEDOWN, Key.PageDown, 1),
        (SDL_Scancode.SDL_SCANCODE_RETURN, Key.Enter, 1), (SDL_Scancode.SDL_SCANCODE_KP_ENTER, Key.Enter, 1), (SDL_Scancode.SDL_SCANCODE_ESCAPE, Key.Escape, 1), (SDL_Scancode.SDL_SCANCODE_SPACE, Key.Space, 1),
        (SDL_Scancode.SDL_SCANCODE_TAB, Key.Tab, 1), (SDL_Scancode.SDL_SCANCODE_BACKSPACE, Key.Backspace, 1), (SDL_Scancode.SDL_SCANCODE_DELETE, Key.Delete, 1),
        (SDL_Scancode.SDL_SCANCODE_LSHIFT, Key.Shift, 1), (SDL_Scancode.SDL_SCANCODE_RSHIFT, Key.Shift, 1), (SDL_Scancode.SDL_SCANCODE_LCTRL, Key.Control, 1), (SDL_Scancode.SDL_SCANCODE_RCTRL, Key.Control, 1),
        (SDL_Scancode.SDL_SCANCODE_LALT, Key.Alt, 1), (SDL_Scancode.SDL_SCANCODE_RALT, Key.Alt, 1)
    ];

    private readonly Window _window;
    private readonly Queue<(SDL_Event Event, string Text)> _waiting = [];
    private readonly HashSet<SDL_Scancode> _heldKeys = [];
    private readonly HashSet<(Kind, int)> _changed = [];    // what was pressed or released in this frame
    /// <summary>The fingers on the screen, and the IDs of their touches in the engine.</summary>
    private readonly Dictionary<(SDL_TouchID, SDL_FingerID), int> _fingers = [];
    /// <summary>
    /// Whether the keys belong to the input method, because it shows a text that it has not passed to the game yet.
    /// </summary>
    private bool _isComposing;

    public DeviceInput(Window window)
    {
        _window = window;
        window.InputReceived += Receive;
        // Otherwise, a second finger could press a control in the view that the first one has just opened.
        TapSeries.ReactionTime = Math.Max(TapSeries.ReactionTime, MinReactionTime);
    }

    private void Receive(SDL_Event received)
    {
        if (IsPress(received) && _waiting.Count(static other => IsPress(other.Event)) >= MaxWaitingPresses) return;
        // The library soon releases the memory of a text, so read it now.
        _waiting.Enqueue((received, received.Type switch
        {
            SDL_EventType.SDL_EVENT_TEXT_INPUT => Marshal.PtrToStringUTF8((nint)received.text.text)!,
            SDL_EventType.SDL_EVENT_TEXT_EDITING => Marshal.PtrToStringUTF8((nint)received.edit.text)!,
            _ => ""
        }));
    }

    private static bool IsPress(in SDL_Event received) =>
        received.Type is SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN or SDL_EventType.SDL_EVENT_FINGER_DOWN;

    /// <summary>Applies the events since the last frame. Call this before each frame.</summary>
    public void UpdateDevices()
    {
        _changed.Clear();
        while (_waiting.TryPeek(out var next) && Apply(next.Event, next.Text)) _waiting.Dequeue();
        Input.Devices.Keys.Clear();
        foreach (var held in _heldKeys)
            foreach (var (source, key, count) in s_keys)
                if (held - source is >= 0 and var offset && offset < count) Input.Devices.Keys.Add(key + offset);
    }

    /// <summary>Returns false if the event has to wait for the next frame.</summary>
    private bool Apply(in SDL_Event next, string text)
    {
        var devices = Input.Devices;
        switch (next.Type)
        {
            case SDL_EventType.SDL_EVENT_MOUSE_MOTION:
                if (_changed.Contains((Kind.Mouse, 0))) return false;
                devices.MousePosition = InImage(new(next.motion.x, next.motion.y));
                if (!SDL_CursorVisible()) SDL_ShowCursor();
                break;
            case SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN or SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP:
                int button = IndexOf(next.button.Button);
                if (button < 0 || devices.MouseButtons[button] == next.button.down) break;
                if (!_changed.Add((Kind.Mouse, 0))) return false;
                devices.MouseButtons[button] = next.button.down;
                devices.MousePosition = InImage(new(next.button.x, next.button.y));
                break;
            case SDL_EventType.SDL_EVENT_MOUSE_WHEEL:
                devices.Scroll(new(-next.wheel.x, next.wheel.y));
                break;
            case SDL_EventType.SDL_EVENT_FINGER_DOWN:
                BeginTouch(next.tfinger);
                break;
            case SDL_EventType.SDL_EVENT_FINGER_MOTION:
            case SDL_EventType.SDL_EVENT_FINGER_UP:
            case SDL_EventType.SDL_EVENT_FINGER_CANCELED:
                return ContinueTouch(next.tfinger);
            case SDL_EventType.SDL_EVENT_KEY_DOWN or SDL_EventType.SDL_EVENT_KEY_UP:
                if (_heldKeys.Contains(next.key.scancode) == next.key.down || next.key.down && _isComposing) break;
                if (!_changed.Add((Kind.Key, (int)next.key.scancode))) return false;
                if (next.key.down) _heldKeys.Add(next.key.scancode);
                else _heldKeys.Remove(next.key.scancode);
                if (next.key.down && devices.TextField is null) devices.Type(DigitOf((uint)next.key.key));
                break;
            case SDL_EventType.SDL_EVENT_TEXT_EDITING:
                _isComposing = text.Length > 0;
                break;
            case SDL_EventType.SDL_EVENT_TEXT_INPUT:
                devices.Type(text);
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_FOCUS_LOST:
                devices.ReleaseAll();
                _heldKeys.Clear();
                _fingers.Clear();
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

    /// <returns>The index in <see cref="InputDevices.MouseButtons"/>, or -1 for other buttons.</returns>
    private static int IndexOf(SDLButton button) => button switch
    {
        SDLButton.SDL_BUTTON_LEFT => 0,
        SDLButton.SDL_BUTTON_RIGHT => 1,
        SDLButton.SDL_BUTTON_MIDDLE => 2,
        _ => -1
    };

    private void BeginTouch(in SDL_TouchFingerEvent next)
    {
        // The touch pad of a laptop also reports fingers, but moves the mouse.
        if (SDL_GetTouchDeviceType(next.touchID) > SDL_TouchDeviceType.SDL_TOUCH_DEVICE_DIRECT) return;
        // The library gives each touch a new number. The engine gets the lowest one that is free, so that what is
        // stored for a finger can be used again.
        int finger = 1;                                     // the mouse has the number 0
        while (Input.Devices.Touches.ContainsKey(finger) || _changed.Contains((Kind.Finger, finger))) finger++;
        _changed.Add((Kind.Finger, finger));
        _fingers[(next.touchID, next.fingerID)] = finger;
        Input.Devices.Touches[finger] = InImage(next);
        SDL_HideCursor();                                   // it would stay where the finger was
    }

    /// <summary>Moves or ends a touch. Returns false if the event has to wait for the next frame.</summary>
    private bool ContinueTouch(in SDL_TouchFingerEvent next)
    {
        var devices = Input.Devices;
        // Other touches were ignored, or cancelled when the window lost the focus.
        if (!_fingers.TryGetValue((next.touchID, next.fingerID), out int finger)) return true;
        if (_changed.Contains((Kind.Finger, finger))) return false;
        devices.Touches[finger] = InImage(next);
        if (next.type == SDL_EventType.SDL_EVENT_FINGER_MOTION) return true;
        if (next.type == SDL_EventType.SDL_EVENT_FINGER_UP) devices.EndTouch(finger);
        else devices.CancelTouch(finger);
        _changed.Add((Kind.Finger, finger));
        _fingers.Remove((next.touchID, next.fingerID));
        return true;
    }

    /// <summary>
    /// Converts a position in the window, in points from its upper left corner, to pixels from the lower left corner of
    /// the image.
    /// </summary>
    private Vector2 InImage(Vector2 position)
    {
        position *= _window.PixelsPerPoint;
        return new Vector2(position.X, _window.Size.Y - position.Y) - _window.Area.Position;
    }

    /// <summary>The same for a touch, whose position is a fraction of the window's size.</summary>
    private Vector2 InImage(in SDL_TouchFingerEvent touch) =>
        new Vector2(touch.x, 1 - touch.y) * _window.Size - _window.Area.Position;
}
