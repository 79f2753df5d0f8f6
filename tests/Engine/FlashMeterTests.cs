namespace Engine.Tests;

/// <summary>Measures short films whose number of flashes in a second is known.</summary>
public sealed class FlashMeterTests
{
    private const int Width = 160, Height = 90;             // in cells of the meter; 10 degrees are 31 of them
    private const double FramesPerSecond = 60;

    private static readonly Color32 s_black = new(0, 0, 0, 255), s_white = new(255, 255, 255, 255);
    // Their relative luminance is 0.045 and 0.08.
    private static readonly Color32 s_darkGrey = new(60, 60, 60, 255), s_dimGrey = new(80, 80, 80, 255);
    // Its relative luminance is 0.83.
    private static readonly Color32 s_brightGrey = new(235, 235, 235, 255);
    // Both have a relative luminance of 0.1.
    private static readonly Color32 s_red = new(190, 0, 0, 255), s_grey = new(90, 90, 90, 255);

    private static float Measure(Func<double, int, int, Color32> film)
    {
        var (meter, frame) = (new FlashMeter(), new Texture(Width, Height));
        for (int i = 0; i < 2 * FramesPerSecond; i++)
        {
            for (int y = 0; y < Height; y++)
                for (int x = 0; x < Width; x++) frame.Pixels[y * Width + x] = film(i / FramesPerSecond, x, y);
            meter.Add(frame, i / FramesPerSecond);
        }
        return meter.MaxFlashes;
    }

    /// <summary>Returns whether a light that flashes this often is on.</summary>
    private static bool IsOn(double time, float flashesPerSecond) => time * flashesPerSecond % 1 >= 0.5;
    private static bool IsInSquare(int x, int y, int size) =>
        Math.Abs(x - 80) < size / 2 && Math.Abs(y - 45) < size / 2;

    [Theory, InlineData(2), InlineData(3), InlineData(4), InlineData(10)]
    public void Flashing_square_counts_as_often_as_it_flashes(float flashesPerSecond) =>
        Assert.Equal(
            flashesPerSecond,
            Measure((time, x, y) => IsInSquare(x, y, 20) && IsOn(time, flashesPerSecond) ? s_white : s_black));

    [Fact]
    public void Flashes_to_saturated_red_count_without_a_change_of_luminance() =>
        Assert.Equal(4, Measure(static (time, _, _) => IsOn(time, 4) ? s_red : s_grey));

    [Fact]
    public void Chessboard_whose_squares_change_places_flashes()
    {
        Assert.Equal(4, Measure(static (time, x, y) => IsOn(time, 4) == IsWhiteSquare(x, y) ? s_white : s_black));

        static bool IsWhiteSquare(int x, int y) => (x / 5 + y / 5) % 2 == 0;
    }

    [Fact]
    public void Neighbouring_squares_that_flash_in_turn_count_together()
    {
        float flashes = Measure(static (time, x, y) =>
        {
            double ownTime = x < 80 ? time : time + 0.125;
            return IsInSquare(x, y, 18) && IsOn(ownTime, 4) ? s_white : s_black;
        });
        Assert.Equal(4, flashes);
    }

    [Fact]
    public void Bars_that_move_past_flash() =>
        Assert.Equal(5, Measure(static (time, x, _) => ((int)(time * 60) + x) % 12 < 6 ? s_white : s_black));

    [Fact]
    public void Small_faint_and_bright_flashes_and_single_movements_are_harmless()
    {
        Assert.Equal(0, Measure(static (time, x, y) => IsInSquare(x, y, 12) && IsOn(time, 10) ? s_white : s_black));
        Assert.Equal(0, Measure(static (time, _, _) => IsOn(time, 10) ? s_dimGrey : s_darkGrey));
        Assert.Equal(0, Measure(static (time, _, _) => IsOn(time, 10) ? s_white : s_brightGrey));
        Assert.Equal(1, Measure(static (time, x, _) => Math.Abs(x - time * 80) < 15 ? s_white : s_black));
    }
}
