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
        Raylib.ClearWindowState(ConfigFlags.HiddenWindow);      // the library keeps the flag from other tests
        mouseAndKeys = new(window);
    }

    public void Dispose()
    {
        window.Dispose();
        play.Dispose();
    }

    [Fact]
    public void Click_and_key_press_within_one_frame_count_once_and_at_their_position()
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
        // Press and release between two frames, then click elsewhere, as when a number is entered quickly.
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

    /// <summary>Keyboards of a remote desktop can do this.</summary>
    [Fact]
    public void Emoji_that_is_sent_in_two_halves_is_ignored()
    {
        RealTimeWait.Until(() =>
        {
            StepFrame();
            return Raylib.IsWindowFocused();
        });
        var typed = "";
        // Frames continue in the meantime, because a character that this keyboard lacks is only assigned to it for a moment.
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
