using Raylib_cs;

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
        using (var window = new Window(0, 0, "Test"))
        {
            Raylib.SetWindowSize(800, 500);
            StepUntil(window, () => Raylib.GetScreenWidth() == 800);
            Window.ToggleFullScreen();
            StepUntil(window, () => Raylib.GetScreenWidth() > 800);
            // Leaves the full-screen mode, because the library would otherwise assume that the next window is already full screen. No frame follows, so the
            // change is not saved.
            Window.ToggleFullScreen();
        }
        using (var window = new Window(0, 0, "Test"))
        {
            StepUntil(window, () => Raylib.GetScreenWidth() > 800);
            Window.ToggleFullScreen();
            StepUntil(window, () => (Raylib.GetScreenWidth(), Raylib.GetScreenHeight()) == (800, 500));
        }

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
        Assert.InRange(Vector2.Distance(WindowSize.InitialSizeOn(new(Raylib.GetMonitorWidth(0), Raylib.GetMonitorHeight(0))), Display.Main.RenderingSize), 0, 1);
        Raylib.SetWindowSize(800, 600);
        RealTimeWait.Until(() =>
        {
            window.WaitForFrame();
            return Raylib.GetRenderWidth() == 800;
        });
        Assert.Equal(new(800, 600), Display.Main.RenderingSize);
    }
}
