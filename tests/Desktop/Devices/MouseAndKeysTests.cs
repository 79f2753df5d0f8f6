using System.Diagnostics;
using Raylib_cs;

namespace Desktop.Tests;

/// <summary>Uses a real mouse and keyboard. Needs a display, as "./test" provides.</summary>
public sealed class MouseAndKeysTests : IDisposable
{
    private readonly Play play = new();
    private readonly Window window = new(640, 360, "Test");
    private readonly MouseAndKeys mouseAndKeys;

    public MouseAndKeysTests()
    {
        Raylib.ClearWindowState(ConfigFlags.HiddenWindow);      // other tests may have set this flag, which the library keeps
        mouseAndKeys = new(window);
    }

    public void Dispose()
    {
        window.Dispose();
        play.Dispose();
    }

    [Fact]
    public void All_clicks_and_key_presses_between_two_frames_are_reported()
    {
        var corner = Raylib.GetWindowPosition();
        RunXdotool("mousemove", $"{corner.X + 300}", $"{corner.Y + 200}");
        RealTimeWait.Until(() =>
        {
            StepFrame();
            return Raylib.IsWindowFocused() && Raylib.IsCursorOnScreen();
        });
        RunXdotool("key", "a");                             // the first key only registers this keyboard
        StepFrame();
        // A click, a key press and a click at another position, all between two frames, as when a player quickly taps the digits of a number.
        RunXdotool("click", "1", "key", "Escape", "mousemove", $"{corner.X + 500}", $"{corner.Y + 100}", "click", "1", "mousemove", $"{corner.X + 20}", $"{corner.Y + 20}");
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

    /// <summary>The keyboard of a remote desktop can send an emoji as two halves (surrogates), which are no characters on their own.</summary>
    [Fact]
    public void Emoji_typed_as_two_surrogate_characters_is_ignored()
    {
        RealTimeWait.Until(() =>
        {
            StepFrame();
            return Raylib.IsWindowFocused();
        });
        var typed = "";
        // If the keyboard lacks a character, xdotool assigns it to a key, but only for a moment. So frames continue while xdotool is running: the character
        // has to be read during that moment.
        using var process = Process.Start("xdotool", ["key", "--delay", "200", "a", "UD83D", "UDE00", "b"]);
        RealTimeWait.Until(() =>
        {
            StepFrame();
            typed += Input.TypedText;
            return typed.EndsWith('b');
        });
        Assert.DoesNotContain(typed, char.IsSurrogate);
    }

    private void StepFrame()
    {
        window.WaitForFrame();
        mouseAndKeys.UpdateDevices();
        play.Step();
    }

    private static void RunXdotool(params string[] arguments)
    {
        using var process = Process.Start("xdotool", arguments);
        process.WaitForExit();
    }
}
