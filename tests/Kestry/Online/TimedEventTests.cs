using Kestry.Analytics;
using Kestry.Pausing;
using Kestry.Saving;

namespace Kestry.Tests.Online;

public sealed class TimedEventTests : IDisposable
{
    private readonly Play _play = new();
    private readonly List<string> _ended = [];

    public void Dispose() => _play.Dispose();

    private TimedEventsManager CreateManager(float threshold = 0)
    {
        var manager = new TimedEventsManager { FlushThreshold = threshold };
        manager.OnEventEnded += timer =>
        {
            var text = $"{timer.EventName} {timer.AccumulatedTime:F1} {timer.EventId![^2..]} {timer.ParametersString}";
            _ended.Add(text.Trim());
        };
        manager.OnLoadValidationFailed += () => _ended.Add("validation failed");
        return manager;
    }

    [Fact]
    public void Starting_a_running_timed_event_again_logs_the_time_so_far()
    {
        var manager = CreateManager();
        manager.StartTimedEvent("Beach", new() { ["With"] = "Tansy", ["At"] = "noon" });
        _play.StepFor(2);
        manager.StartTimedEvent("Beach");
        _play.Step(1, delta: 5);                             // standby time does not count
        _play.StepFor(1);
        manager.EndTimedEvent("Beach");
        manager.EndTimedEvent("Beach");
        Assert.Equal(["Beach 2.0 _0 At: noon; With: Tansy", "Beach 1.0 _1"], _ended);
    }

    [Fact]
    public void Timed_event_shorter_than_FlushThreshold_continues_when_it_is_started_again()
    {
        var manager = CreateManager(threshold: 3);
        manager.StartTimedEvent("Beach");
        _play.StepFor(2);
        manager.EndTimedEvent("Beach");
        _play.StepFor(2);
        manager.StartTimedEvent("Beach");
        _play.StepFor(1.5f);
        Assert.Equal("Beach 3.0 _0", Assert.Single(_ended));
    }

    [Fact]
    public void Ended_event_can_be_restarted_by_its_handler()
    {
        var manager = CreateManager();
        manager.OnEventEnded += timer => manager.StartTimedEvent(timer.EventName);
        manager.StartTimedEvent("Beach");
        for (int seconds = 1; seconds <= 2; seconds++)
        {
            _play.StepFor(seconds);
            manager.EndTimedEvent("Beach");
        }
        Assert.Equal(["Beach 1.0 _0", "Beach 2.0 _1"], _ended);
    }

    [Fact]
    public void Running_event_follows_IsHandlingPauseManager()
    {
        var manager = CreateManager();
        manager.IsHandlingPauseManager = true;
        manager.StartTimedEvent("Beach");
        PauseManager.Instance.Pause();
        _play.StepFor(1);
        manager.IsHandlingPauseManager = false;
        _play.StepFor(2);
        manager.EndTimedEvent("Beach");
        Assert.Equal("Beach 2.0 _0", Assert.Single(_ended));
    }

    [Fact]
    public void Debug_log_lists_timed_events_without_their_parameters()
    {
        var manager = CreateManager(threshold: 3);
        manager.IsDebugEnabled = true;
        manager.StartTimedEvent("Beach", new() { ["With"] = "Tansy" });
        manager.StartTimedEvent("Beach");
        manager.FlushThreshold = 0;
        manager.EndTimedEvent("Beach");
        Assert.Equal(["Started timed event \"Beach\"", "Ended timed event \"Beach\" without flush (below threshold: 0.000000 / 3.000000).", "Resumed timed event \"Beach\" (0.000000)...",
            "Flushed timed event \"Beach\" (0.000000).", "Ended timed event \"Beach\" (0.000000)."], _play.LogLines.Select(static line => line[(line.IndexOf(']') + 2)..]));
    }

    [Fact]
    public void Ended_and_removed_events_are_deleted_from_the_save_data()
    {
        var manager = CreateManager();
        manager.StartTimedEvent("Beach");
        manager.StartTimedEvent("Town");
        manager.StartTimedEvent("Clouds");
        _play.StepFor(6);                                    // long enough for all events to be saved
        manager.EndTimedEvent("Beach");
        manager.RemoveTimedEvent("Town");
        _play.ExpectErrors();
        KestryTelemetry.Configuration.LoadFromJsonString("""{"TimerCutoff": 5}""");
        manager.EndTimedEvent("Clouds");                     // discarded, because it took too long
        manager.FlushSavedTimers();
        Assert.StartsWith("Beach", Assert.Single(_ended));
        Assert.DoesNotContain("Beach", SaveManager.Instance.Load("TimedTelemetryEvents", ""));
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Event_that_was_running_at_quit_is_logged_at_the_next_launch(bool isModified)
    {
        CreateManager().StartTimedEvent("A \"quoted\" name");
        _play.StepFor(6);
        if (isModified) SaveManager.Instance.Save("TimedTelemetryEvents", SaveManager.Instance.Load("TimedTelemetryEvents", "")!.Replace("ACCUMULATED_TIME\":", "ACCUMULATED_TIME\":9"));
        _play.Restart();
        var log = CreateManager().Logger.LogFilePath;
        _play.Step();
        Assert.Equal(isModified ? "validation failed" : "A \"quoted\" name 5.0 _0", Assert.Single(_ended));
        if (isModified) Assert.False(File.Exists(log));
        else Assert.Contains(",\"A \"\"quoted\"\" name\",\"", File.ReadAllText(log));
    }
}
