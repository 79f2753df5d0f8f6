using System.Diagnostics;

namespace Desktop.Tests;

/// <summary>Needs a display, as "./test" provides.</summary>
public sealed class WindowTests
{
    [Theory]
    [InlineData(1920, 1080, 1280, 720)]
    [InlineData(3840, 2160, 2560, 1440)]                    // a 4K screen
    [InlineData(1600, 900, 1280, 720)]
    [InlineData(1280, 800, 1152, 720)]                      // the minimum width of 1280 would fill this screen, so the window gets 90% of it
    public void Window_initially_fills_two_thirds_of_the_screen(int screenWidth, int screenHeight, int width, int height) =>
        Assert.Equal(new(width, height), WindowSize.InitialSizeOn(new(screenWidth, screenHeight)));

    [Fact]
    public void GenericGpu_returns_the_name_of_the_graphics_card()
    {
        using var play = new Play();
        using var window = new Window(640, 360, "Test", isHidden: true);
        Assert.NotEqual("", new Kestry.Hardware.GenericGpu().Name);
    }

    [Fact]
    public void Window_restores_its_size_and_full_screen_mode()
    {
        using var play = new Play();
        using var windowManager = Process.Start("openbox");     // makes windows full screen; the virtual display has no window manager of its own
        using (var window = new Window(0, 0, "Test"))
        {
            Display.Main.Resize(new(800, 500), FullScreenMode.Windowed);
            StepUntil(window, () => window.Size.X == 800);
            Window.ToggleFullScreen();
            StepUntil(window, () => window.Size.X > 800);
        }
        using (var window = new Window(0, 0, "Test"))
        {
            StepUntil(window, () => window.Size.X > 800);
            Window.ToggleFullScreen();
            StepUntil(window, () => window.Size == new Vector2(800, 500));
        }
        windowManager.Kill();

        void StepUntil(Window window, Func<bool> condition) => RealTimeWait.Until(() =>
        {
            window.WaitForFrame();
            play.Step();
            return condition();
        });
    }

    [Fact]
    public void Layout_uses_the_real_window_size_from_the_first_frame()
    {
        using var play = new Play();
        using var window = new Window(0, 0, "Test");
        window.WaitForFrame();
        Assert.InRange(Vector2.Distance(WindowSize.InitialSizeOn(WindowSize.Screen), Display.Main.RenderingSize), 0, 1);
        Display.Main.Resize(new(800, 600), FullScreenMode.Windowed);
        RealTimeWait.Until(() =>
        {
            window.WaitForFrame();
            return window.Size.X == 800;
        });
        Assert.Equal(new(800, 600), Display.Main.RenderingSize);
    }
}
