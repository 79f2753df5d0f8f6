using System.Text.Json;
using Kestry.Debugging.Dashboard;
using Kestry.Saving;

namespace Kestry.Tests.DevTools;

public sealed class StatisticsTests : IDisposable
{
    private const string Ids = "Kestry.Debugging.Dashboard.Statistics.Profilers.";

    private readonly Play play = new();

    public StatisticsTests()
    {
        Begin();
        Counters.Register("Draw Calls Count", static () => 42);
        Counters.Register("Triangles Count", static () => 7000);
        Counters.Register("Vertices Count", static () => 21000);
        Counters.Register("Total Used Memory", static () => 268435456);
    }

    public void Dispose() => play.Dispose();

    /// <summary>As the program does, before its first screen.</summary>
    private static void Begin()
    {
        SaveManager.PrewarmInstance();
        Dashboard.Prewarm();
    }

    private void ShowStatistics()
    {
        DashboardActivator.ActivateDashboard();
        play.StepUntil(static () => Objects.Find("HomeTab(Clone)") is not null);
        Objects.FindFirst<Dashboard>()!.LoadContent("Statistics");
        play.StepUntil(static () => Objects.Find("StatisticsTab(Clone)") is not null);
        play.Step(2);
    }

    private string Watched()
    {
        play.Step(5);
        var rows = Objects.FindActive<StatisticsDataLabel>().Where(static row => row.Recorder is not null);
        return string.Join(", ", rows.Select(static row => string.Join(": ", row.Object.AllInChildren<Text>().Select(static text => text.Value))));
    }

    [Fact]
    public void What_is_chosen_is_watched_again_from_the_next_start_on()
    {
        ShowStatistics();
        play.Tap("Triangles Count");
        play.Tap("Draw Calls Count");
        play.Hand.Tap(Play.PointOf(Objects.Find("StatisticsFromLaunch")!.Transform.Find("Knob")!.Object));
        play.Tap("ShowChosen");
        Assert.Null(Objects.Find("StatisticsTab(Clone)"));
        Assert.Equal("Triangles Count: 7000, Draw Calls Count: 42", Watched());
        Assert.Equal([Ids + "TrianglesCountRecorder", Ids + "DrawCallsCountRecorder"], JsonSerializer.Deserialize<string[]>(SaveManager.Instance.Load("StatisticsSaveTabData", "")!)!);

        play.Restart();
        Begin();
        Assert.Equal("Triangles Count: 7000, Draw Calls Count: 42", Watched());

        ShowStatistics();
        play.Tap("ShowDefaults");
        Assert.Equal("Triangles Count: 7000, Vertices Count: 21000, Total Used Memory: 256", Watched());
    }

    [Theory, InlineData("nonsense"), InlineData("""{"a": 1}"""), InlineData("""["Nobody.Knows.This", 3]"""), InlineData("")]
    public void A_damaged_list_watches_nothing(string saved)
    {
        new StatisticsTab().SetLaunchValues([]);
        SaveManager.Instance.Save("StatisticsSaveTabData", saved);
        Begin();
        Assert.Equal("", Watched());
        Assert.NotNull(Objects.FindFirst<StatisticsOverlay>());
    }

    [Fact]
    public void What_is_watched_can_be_stopped_and_taken_away()
    {
        Statistics.UpdateProfilerList([Ids + "DrawCallsCountRecorder"]);
        Statistics.SetupVisualOverlay();
        Assert.Equal("Draw Calls Count: 42", Watched());
        Statistics.StopAllProfilers();
        Assert.Equal("Draw Calls Count: 0", Watched());
        Statistics.DestoryVisuals();
        play.Step();
        Assert.Null(Objects.FindFirst<StatisticsOverlay>());

        Statistics.UpdateProfilerList([]);
        Statistics.EnableDefaultOptions();
        Statistics.SetupVisualOverlay();
        Assert.Equal("Vertices Count: 21000, Triangles Count: 7000, Total Used Memory: 256", Watched());
        Assert.Equal(Watched(), string.Join(", ", Statistics.GetProfilerIds().Select(static id => $"{Statistics.GetLabelNameForId(id)}: {Statistics.GetUpdatedDataForId(id)}")));
    }

    [Fact]
    public void Values_that_stay_the_same_leave_no_garbage()
    {
        Statistics.EnableDefaultOptions();
        Statistics.SetupVisualOverlay();
        play.Step(600);
        Assert.Equal(0, Play.AllocatedBytes(() => play.Step(10)));
    }

    [Fact]
    public void Fewer_than_two_frames_make_no_average()
    {
        Statistics.SamplingSize = 100;
        Statistics.SamplingSize = 1;
        Assert.Equal(100, Statistics.SamplingSize);
    }
}
