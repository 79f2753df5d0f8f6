using Raylib_cs;

namespace Desktop.Tests;

/// <summary>Needs a screen, as "./test" gives one.</summary>
public sealed class WindowTests
{
    [Theory]
    [InlineData(1920, 1080, 1280, 720)]
    [InlineData(3840, 2160, 2560, 1440)]                     // a sharp one
    [InlineData(1600, 900, 1280, 720)]
    [InlineData(1280, 800, 1152, 720)]                       // so much does not fit
    public void At_first_it_fills_two_thirds_of_the_screen(int screenWidth, int screenHeight, int width, int height) =>
        Assert.Equal(new(width, height), WindowSize.FirstOn(new(screenWidth, screenHeight)));

    [Fact]
    public void Who_draws_in_it_tells_its_name()
    {
        using var play = new Play();
        using var window = new Window(640, 360, "Test", isHidden: true);
        Assert.NotEqual("", new Kestry.Hardware.GenericGpu().Name);
    }

    [Fact]
    public void Later_it_is_as_it_was_left()
    {
        using var play = new Play();
        using (var window = new Window(0, 0, "Test"))
        {
            Raylib.SetWindowSize(800, 500);
            StepUntil(window, () => Raylib.GetScreenWidth() == 800);
            Window.ToggleFullScreen();
            StepUntil(window, () => Raylib.GetScreenWidth() > 800);
            Window.ToggleFullScreen();                       // no frame sees it, but the library would take the next one for full already
        }
        using (var window = new Window(0, 0, "Test"))
        {
            StepUntil(window, () => Raylib.GetScreenWidth() > 800);
            Window.ToggleFullScreen();
            StepUntil(window, () => (Raylib.GetScreenWidth(), Raylib.GetScreenHeight()) == (800, 500));
        }

        void StepUntil(Window window, Func<bool> isSo) => RealTimeWait.Until(() =>
        {
            window.WaitForFrame();
            play.Step();
            return isSo();
        });
    }

    [Fact]
    public void What_is_laid_out_knows_how_large_the_window_is_from_the_first_frame_on()
    {
        using var play = new Play();
        using var window = new Window(0, 0, "Test");
        window.WaitForFrame();
        Assert.InRange(Vector2.Distance(WindowSize.FirstOn(new(Raylib.GetMonitorWidth(0), Raylib.GetMonitorHeight(0))), Display.Main.RenderingSize), 0, 1);
        Raylib.SetWindowSize(800, 600);
        RealTimeWait.Until(() =>
        {
            window.WaitForFrame();
            return Raylib.GetRenderWidth() == 800;
        });
        Assert.Equal(new(800, 600), Display.Main.RenderingSize);
    }
}
