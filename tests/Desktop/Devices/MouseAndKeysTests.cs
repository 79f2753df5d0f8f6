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
        hands.Dispose();
        window.Dispose();
        play.Dispose();
    }

    [Fact]
    public void What_begins_and_ends_within_one_frame_still_counts_once()
    {
        var corner = Raylib.GetWindowPosition();
        Do("mousemove", $"{corner.X + 300}", $"{corner.Y + 200}");
        Patience.Until(() =>
        {
            Frame();
            return Raylib.IsWindowFocused() && Raylib.IsCursorOnScreen();
        });
        Do("key", "a");                                      // the very first one only makes this keyboard known
        Frame();
        Do("click", "1", "key", "Escape");                   // down and up again, before anybody looks
        int clicks = 0, clicksOver = 0, strikes = 0, strikesOver = 0;
        Patience.Until(() =>
        {
            Count();
            return clicksOver > 0 && strikesOver > 0;
        });
        for (int i = 0; i < 3; i++) Count();
        Assert.Equal((1, 1, 1, 1), (clicks, clicksOver, strikes, strikesOver));
        Assert.False(Input.MouseHeld(0));

        void Count()
        {
            Frame();
            if (Input.MousePressed(0)) clicks++;
            if (Input.MouseReleased(0)) clicksOver++;
            if (Input.KeyPressed(Key.Escape)) strikes++;
            if (Input.KeyReleased(Key.Escape)) strikesOver++;
        }
    }

    private void Frame()
    {
        hands.Tell();
        play.Step();
    }

    private static void Do(params string[] what)
    {
        using var hand = Process.Start("xdotool", what);
        hand.WaitForExit();
    }
}
