using System.Diagnostics;
using Raylib_cs;

namespace Desktop.Tests;

/// <summary>A real mouse and a real keyboard. Need a screen, as "./test" gives one.</summary>
public sealed class MouseAndKeysTests : IDisposable
{
    private readonly Play play = new();
    private readonly Window window = new(640, 360, "Test");
    private readonly MouseAndKeys hands;

    public MouseAndKeysTests()
    {
        Raylib.ClearWindowState(ConfigFlags.HiddenWindow);   // the library remembers it from other tests
        hands = new(window);
    }

    public void Dispose()
    {
        window.Dispose();
        play.Dispose();
    }

    [Fact]
    public void What_begins_and_ends_within_one_frame_still_counts_once_and_where_it_was()
    {
        var corner = Raylib.GetWindowPosition();
        Do("mousemove", $"{corner.X + 300}", $"{corner.Y + 200}");
        RealTimeWait.Until(() =>
        {
            Frame();
            return Raylib.IsWindowFocused() && Raylib.IsCursorOnScreen();
        });
        Do("key", "a");                                      // the very first one only makes this keyboard known
        Frame();
        // Down and up again before anybody looks, and once more elsewhere, as quick fingers type numbers.
        Do("click", "1", "key", "Escape", "mousemove", $"{corner.X + 500}", $"{corner.Y + 100}", "click", "1", "mousemove", $"{corner.X + 20}", $"{corner.Y + 20}");
        var clicks = new List<Vector2>();
        int clicksOver = 0, strikes = 0, strikesOver = 0;
        RealTimeWait.Until(() =>
        {
            Count();
            return clicksOver > 1 && strikesOver > 0;
        });
        for (int i = 0; i < 3; i++) Count();
        Assert.Equal([new(300, 360 - 200), new(500, 360 - 100)], clicks);
        Assert.Equal((2, 1, 1), (clicksOver, strikes, strikesOver));
        Assert.Equal(new(20, 360 - 20), Input.MousePosition);
        Assert.False(Input.MouseHeld(0));

        void Count()
        {
            Frame();
            if (Input.MousePressed(0)) clicks.Add(Input.MousePosition);
            if (Input.MouseReleased(0)) clicksOver++;
            if (Input.KeyPressed(Key.Escape)) strikes++;
            if (Input.KeyReleased(Key.Escape)) strikesOver++;
        }
    }

    /// <summary>As keyboards do that reach the desktop over the net.</summary>
    [Fact]
    public void An_emoji_that_comes_in_two_halves_is_passed_over()
    {
        RealTimeWait.Until(() =>
        {
            Frame();
            return Raylib.IsWindowFocused();
        });
        var typed = "";
        // Frames go on meanwhile: a key that this keyboard lacks is on it for a moment only.
        using var hand = Process.Start("xdotool", ["key", "--delay", "200", "a", "UD83D", "UDE00", "b"]);
        RealTimeWait.Until(() =>
        {
            Frame();
            typed += Input.TypedText;
            return typed.EndsWith('b');
        });
        Assert.DoesNotContain(typed, char.IsSurrogate);
    }

    private void Frame()
    {
        window.WaitForFrame();
        hands.UpdateDevices();
        play.Step();
    }

    private static void Do(params string[] what)
    {
        using var hand = Process.Start("xdotool", what);
        hand.WaitForExit();
    }
}
