namespace Desktop.Tests;

public sealed class DrawScheduleTests
{
    /// <summary>
    /// Simulates a display with vertical synchronisation, where presenting an image takes until the next refresh.
    /// </summary>
    [Theory]
    [InlineData(30, 30, 60, 1)]
    [InlineData(59.94, 59, 60, 1)]
    [InlineData(60, 60, 60, 1)]
    [InlineData(75, 75, 60, 1)]
    [InlineData(119.88, 119, 60, 2)]
    [InlineData(120, 120, 60, 2)]
    [InlineData(120, 120, 60, 2, 1.4)]                      // drawing takes longer than one refresh, but not longer than two
    [InlineData(144, 144, 60, 2)]
    [InlineData(165, 165, 60, 2)]
    [InlineData(240, 240, 60, 4)]
    [InlineData(60, 60, 30, 2)]                             // in the background
    [InlineData(144, 144, 30, 4)]
    public void Images_are_drawn_at_equal_intervals(
        double refreshRate, int reportedRate, float frameRate, int refreshes, double drawingTime = 0.3)
    {
        var schedule = new DrawSchedule();
        var random = new Random(1);
        var drawn = new List<long>();
        for (long refresh = 0; refresh < 10_000;)
        {
            double start = refresh + 0.25 * random.NextDouble();
            bool isDrawn = schedule.Begin(start / refreshRate, reportedRate, frameRate);
            refresh = (long)Math.Ceiling(start + (isDrawn ? drawingTime : 0.05));
            if (isDrawn) drawn.Add(refresh);
        }
        Assert.Equal([refreshes], drawn.Zip(drawn.Skip(1), static (last, next) => next - last).Distinct());
        Assert.Equal((float)refreshes / reportedRate, DrawSchedule.IntervalFor(reportedRate, frameRate));
    }
}
