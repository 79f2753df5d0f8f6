using Kestry.Analytics;
using Kestry.Saving;

namespace Kestry.Tests.Online;

public sealed class TimedEventTests : IDisposable
{
    private readonly Play play = new();
    private readonly List<string> ended = [];

    public void Dispose() => play.Dispose();

    private TimedEventsManager Begin(float threshold = 0)
    {
        var manager = new TimedEventsManager { FlushThreshold = threshold };
        manager.OnEventEnded += timer => ended.Add($"{timer.EventName} {timer.AccumulatedTime:F1} {timer.EventId![^2..]} {timer.ParametersString}".Trim());
        manager.OnLoadValidationFailed += () => ended.Add("forged");
        return manager;
    }

    [Fact]
    public void A_second_start_ends_the_first()
    {
        var manager = Begin();
        manager.StartTimedEvent("Beach", new() { ["With"] = "Tansy", ["At"] = "noon" });
        play.StepFor(2);
        manager.StartTimedEvent("Beach");
        play.Step(1, delta: 5);                              // the computer slept
        play.StepFor(1);
        manager.EndTimedEvent("Beach");
        manager.EndTimedEvent("Beach");
        Assert.Equal(["Beach 2.0 _0 At: noon; With: Tansy", "Beach 1.0 _1"], ended);
    }

    [Fact]
    public void What_was_short_goes_on_at_its_next_start()
    {
        var manager = Begin(threshold: 3);
        manager.StartTimedEvent("Beach");
        play.StepFor(2);
        manager.EndTimedEvent("Beach");
        play.StepFor(2);
        manager.StartTimedEvent("Beach");
        play.StepFor(1.5f);
        Assert.Equal("Beach 3.0 _0", Assert.Single(ended));
    }

    [Fact]
    public void Who_hears_that_something_has_ended_may_begin_it_again()
    {
        var manager = Begin();
        manager.OnEventEnded += timer => manager.StartTimedEvent(timer.EventName);
        manager.StartTimedEvent("Beach");
        for (int seconds = 1; seconds <= 2; seconds++)
        {
            play.StepFor(seconds);
            manager.EndTimedEvent("Beach");
        }
        Assert.Equal(["Beach 1.0 _0", "Beach 2.0 _1"], ended);
    }

    [Fact]
    public void The_log_tells_on_wish_what_happens_but_not_with_what()
    {
        var manager = Begin(threshold: 3);
        manager.IsDebugEnabled = true;
        manager.StartTimedEvent("Beach", new() { ["With"] = "Tansy" });
        manager.StartTimedEvent("Beach");
        manager.FlushThreshold = 0;
        manager.EndTimedEvent("Beach");
        Assert.Equal(["Started timed event \"Beach\"", "Ended timed event \"Beach\" without flush (below threshold: 0.000000 / 3.000000).", "Resumed timed event \"Beach\" (0.000000)...",
            "Flushed timed event \"Beach\" (0.000000).", "Ended timed event \"Beach\" (0.000000)."], play.LogLines.Select(static line => line[(line.IndexOf(']') + 2)..]));
    }

    [Fact]
    public void What_was_reported_or_forgotten_never_comes_again()
    {
        var manager = Begin();
        manager.StartTimedEvent("Beach");
        manager.StartTimedEvent("Town");
        play.StepFor(6);                                     // by now both are saved
        manager.EndTimedEvent("Beach");
        manager.RemoveTimedEvent("Town");
        manager.FlushSavedTimers();
        Assert.StartsWith("Beach", Assert.Single(ended));
        Assert.DoesNotContain("Beach", SaveManager.Instance.Load("TimedTelemetryEvents", ""));
    }

    [Theory, InlineData(false), InlineData(true)]
    public void What_ran_at_the_end_is_written_down_at_the_next_start(bool isForged)
    {
        Begin().StartTimedEvent("A \"quoted\" name");
        play.StepFor(6);
        if (isForged) SaveManager.Instance.Save("TimedTelemetryEvents", SaveManager.Instance.Load("TimedTelemetryEvents", "")!.Replace("ACCUMULATED_TIME\":", "ACCUMULATED_TIME\":9"));
        play.Restart();
        var log = Begin().Logger.LogFilePath;
        play.Step();
        Assert.Equal(isForged ? "forged" : "A \"quoted\" name 5.0 _0", Assert.Single(ended));
        if (isForged) Assert.False(File.Exists(log));
        else Assert.Contains(",\"A \"\"quoted\"\" name\",\"", File.ReadAllText(log));
    }
}
