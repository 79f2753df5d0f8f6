using System.Diagnostics;
using SDL;

namespace Desktop.Tests;

/// <summary>Uses a real mouse and keyboard. Needs a display, as "./test" provides.</summary>
public sealed class DeviceInputTests : IDisposable
{
    private readonly Play _play = new();
    private readonly Window _window = new(640, 360, "Test");
    private readonly DeviceInput _deviceInput;

    public DeviceInputTests() => _deviceInput = new(_window);

    public void Dispose()
    {
        _window.Dispose();
        _play.Dispose();
    }

    [Fact]
    public void All_clicks_and_key_presses_between_two_frames_are_reported()
    {
        var corner = _window.Position;
        RunXdotool("mousemove", $"{corner.X + 300}", $"{corner.Y + 200}");
        RealTimeWait.Until(() =>
        {
            StepFrame();
            return _window.IsFocused && Input.MousePosition == new Vector2(300, 360 - 200);
        });
        RunXdotool("key", "a");                             // the first key only registers this keyboard
        StepFrame();
        // A click, a key press and a right click at another position, all between two frames, as when a player quickly
        // taps the digits of a number.
        RunXdotool("click", "1", "key", "Escape", "mousemove", $"{corner.X + 500}", $"{corner.Y + 100}", "click", "3", "mousemove", $"{corner.X + 20}", $"{corner.Y + 20}");
        var clicks = new List<Vector2>();
        int releasedClicks = 0, pressedKeys = 0, releasedKeys = 0;
        RealTimeWait.Until(() =>
        {
            CountInput();
            return releasedClicks > 1 && releasedKeys > 0;
        });
        for (int i = 0; i < 3; i++) CountInput();
        Assert.Equal([new(300, 360 - 200), new(500, 360 - 100)], clicks);
        Assert.Equal((2, 1, 1), (releasedClicks, pressedKeys, releasedKeys));
        Assert.Equal(new(20, 360 - 20), Input.MousePosition);
        Assert.False(Input.MouseHeld(0));

        void CountInput()
        {
            StepFrame();
            if (Input.MousePressed(0)) clicks.Add(Input.MousePosition);
            if (Input.MouseReleased(0)) releasedClicks++;
            if (Input.KeyPressed(Key.Escape)) pressedKeys++;
            if (Input.KeyReleased(Key.Escape)) releasedKeys++;
        }
    }

    /// <summary>
    /// The keyboard of a remote desktop can send an emoji as two halves (surrogates), which are no characters on their
    /// own.
    /// </summary>
    [Fact]
    public void Emoji_typed_as_two_surrogate_characters_is_ignored()
    {
        RealTimeWait.Until(() =>
        {
            StepFrame();
            return _window.IsFocused;
        });
        Input.Devices.TextField = Objects.New("Field");
        var typed = "";
        // If the keyboard lacks a character, xdotool assigns it to a key, but only for a moment. So frames continue
        // while xdotool is running: the character has to be read during that moment.
        using var process = Process.Start("xdotool", ["key", "--delay", "200", "a", "UD83D", "UDE00", "b"]);
        RealTimeWait.Until(() =>
        {
            StepFrame();
            typed += Input.TypedText;
            return typed.EndsWith('b');
        });
        Assert.DoesNotContain(typed, char.IsSurrogate);
    }

    [Fact]
    public void Quick_tap_beside_a_resting_finger_is_reported()
    {
        Touch(SDL_EventType.SDL_EVENT_FINGER_DOWN, finger: 1, x: 0.1f);
        StepFrame();
        Touch(SDL_EventType.SDL_EVENT_FINGER_DOWN, finger: 2, x: 0.5f);
        Touch(SDL_EventType.SDL_EVENT_FINGER_UP, finger: 2, x: 0.5f);
        StepFrame();
        Assert.Equal(2, Input.TouchCount);
        Assert.Equal((TouchPhase.Stationary, TouchPhase.Began), (Input.GetTouch(0).Phase, Input.GetTouch(1).Phase));
        Assert.Equal(new(320, 90), Input.GetTouch(1).Position);
        StepFrame();
        Assert.Equal(2, Input.TouchCount);
        Assert.Equal((TouchPhase.Stationary, TouchPhase.Ended), (Input.GetTouch(0).Phase, Input.GetTouch(1).Phase));
        Assert.False(Input.MouseHeld(0));
    }

    /// <param name="seconds">Time between the appearance of a button and the touch of another finger there.</param>
    [Theory, InlineData(0.05f, false), InlineData(0.25f, true)]
    public void Second_finger_presses_a_new_button_only_if_the_player_can_have_seen_it(float seconds, bool isPressed)
    {
        Objects.New("Events").Add<EventSystem>();
        var canvas = Objects.New("Screen", layoutRectangle: true).Add<Canvas>();
        canvas.Mode = RenderMode.ScreenOverlay;
        canvas.Object.Add<CanvasRaycaster>();
        var (open, delete) = (AddButton("Open", 0.1f), AddButton("Delete", 0.5f));
        int pressCount = 0;
        open.Click.Add(() => delete.Object.SetActive(true));
        delete.Click.Add(() => pressCount++);
        delete.Object.SetActive(false);
        _play.StepFor(1);

        Tap(finger: 1, x: 0.1f);
        Assert.True(delete.IsActiveAndEnabled);
        _play.StepFor(seconds);
        Tap(finger: 2, x: 0.5f);
        Assert.Equal(isPressed ? 1 : 0, pressCount);

        Button AddButton(string name, float x)
        {
            var rect = (LayoutRect)Objects.New(name, canvas.Transform, layoutRectangle: true).Transform;
            rect.Set(new(x, 0.25f), new(x, 0.25f), Vector2.Zero, new(80, 80));
            rect.Object.Add<Image>().Color = Color.White;
            return rect.Object.Add<Button>();
        }

        void Tap(int finger, float x)
        {
            Touch(SDL_EventType.SDL_EVENT_FINGER_DOWN, finger, x);
            StepFrame();
            Touch(SDL_EventType.SDL_EVENT_FINGER_UP, finger, x);
            StepFrame();
        }
    }

    [Fact]
    public void Touch_is_canceled_when_the_system_takes_it_over_for_a_gesture()
    {
        Touch(SDL_EventType.SDL_EVENT_FINGER_DOWN, finger: 1, x: 0.1f);
        StepFrame();
        Touch(SDL_EventType.SDL_EVENT_FINGER_MOTION, finger: 1, x: 0.2f);
        Touch(SDL_EventType.SDL_EVENT_FINGER_CANCELED, finger: 1, x: 0.2f);
        StepFrame();
        Assert.Equal(TouchPhase.Canceled, Input.GetTouch(0).Phase);
        StepFrame();
        Assert.Equal(0, Input.TouchCount);
    }

    /// <summary>
    /// Parents type the answers of age gates with any keyboard, also after they have used an input method, for example
    /// for Japanese.
    /// </summary>
    [Fact]
    public unsafe void Number_pad_types_its_digits_after_an_input_method_was_used()
    {
        fixed (byte* text = "ka\0"u8, none = "\0"u8)
            foreach (var shown in (nint[])[(nint)text, (nint)none])
            {
                Push(new() { edit = new() { type = SDL_EventType.SDL_EVENT_TEXT_EDITING, text = (byte*)shown } });
                StepFrame();
            }
        var typed = "";
        for (int i = 0; i < 10; i++)
        {
            var digit = new SDL_KeyboardEvent
            {
                type = SDL_EventType.SDL_EVENT_KEY_DOWN,
                scancode = SDL_Scancode.SDL_SCANCODE_KP_1 + i,
                key = (SDL_Keycode)((uint)SDL3.SDLK_KP_1 + i),
                down = true
            };
            Push(new() { key = digit });
            StepFrame();
            typed += Input.TypedText;
        }
        Assert.Equal("1234567890", typed);
    }

    /// <summary>The image of the game doesn't fill a window that is higher than 4:3.</summary>
    /// <remarks>This must not shift what is touched.</remarks>
    [Fact]
    public void Mouse_and_finger_hit_what_is_under_them_in_a_window_with_a_border()
    {
        Display.Main.Resize(new(640, 600), FullScreenMode.Windowed);
        RealTimeWait.Until(() =>
        {
            StepFrame();
            return _window.Area.Position == new Vector2(0, 60);
        });
        Push(new() { motion = new() { type = SDL_EventType.SDL_EVENT_MOUSE_MOTION, x = 320, y = 150 } });
        // The finger is at three quarters of the window's height, from the top.
        Touch(SDL_EventType.SDL_EVENT_FINGER_DOWN, finger: 1, x: 0.5f);
        StepFrame();
        Assert.Equal((new(320, 600 - 150 - 60), new(320, 150 - 60)), (Input.MousePosition, Input.GetTouch(0).Position));
    }

    /// <summary>
    /// Laptops with a touch screen: a child touches it, then a parent uses the mouse, and another window appears.
    /// </summary>
    [Fact]
    public unsafe void Parent_can_use_the_mouse_after_a_child_has_touched_the_screen()
    {
        Touch(SDL_EventType.SDL_EVENT_FINGER_DOWN, finger: 1, x: 0.5f);
        StepFrame();
        Assert.False(SDL3.SDL_CursorVisible());
        Push(new() { motion = new() { type = SDL_EventType.SDL_EVENT_MOUSE_MOTION, x = 320, y = 150 } });
        Push(new() { wheel = new() { type = SDL_EventType.SDL_EVENT_MOUSE_WHEEL, y = 1 } });
        StepFrame();
        Assert.True(SDL3.SDL_CursorVisible());
        Assert.Equal(1, Input.Scroll.Y);                    // up
        Push(new() { window = new() { type = SDL_EventType.SDL_EVENT_WINDOW_FOCUS_LOST } });
        StepFrame();
        Assert.Equal(TouchPhase.Canceled, Input.GetTouch(0).Phase);
    }

    private static unsafe void Push(SDL_Event next) => SDL3.SDL_PushEvent(&next);

    private static void Touch(SDL_EventType type, int finger, float x)
    {
        var touch = new SDL_TouchFingerEvent { type = type, fingerID = (SDL_FingerID)finger, x = x, y = 0.75f };
        Push(new() { tfinger = touch });
    }

    private void StepFrame()
    {
        _window.WaitForFrame();
        _deviceInput.UpdateDevices();
        _play.Step();
    }

    private static void RunXdotool(params string[] arguments)
    {
        using var process = Process.Start("xdotool", arguments);
        process.WaitForExit();
    }
}
