using System.Text.Json;
using Kestry.Debugging.Dashboard;
using Kestry.Saving;

namespace Kestry.Tests.DevTools;

public sealed class StatisticsTests : IDisposable
{
    private const string IdPrefix = "Kestry.Debugging.Dashboard.Statistics.Profilers.";

    private readonly Play _play = new();

    public StatisticsTests()
    {
        SimulateLaunch();
        Counters.Register("Draw Calls Count", static () => 42);
        Counters.Register("Triangles Count", static () => 7000);
        Counters.Register("Vertices Count", static () => 21000);
        Counters.Register("Total Used Memory", static () => 268435456);
    }

    public void Dispose() => _play.Dispose();

    /// <summary>Does what the app does before it opens its first view.</summary>
    private static void SimulateLaunch()
    {
        SaveManager.PrewarmInstance();
        Dashboard.Prewarm();
    }

    private void ShowStatistics()
    {
        DashboardActivator.ActivateDashboard();
        _play.StepUntil(static () => Objects.Find("HomeTab(Clone)") is not null);
        Objects.FindFirst<Dashboard>()!.LoadContent("Statistics");
        _play.StepUntil(static () => Objects.Find("StatisticsTab(Clone)") is not null);
        _play.Step(2);
    }

    private string GetOverlayText()
    {
        _play.Step(5);
        var rows = Objects.FindActive<StatisticsDataLabel>().Where(static row => row.Recorder is not null);
        var texts = rows.Select(static row => row.Object.AllInChildren<Text>().Select(static text => text.Value));
        return string.Join(", ", texts.Select(static row => string.Join(": ", row)));
    }

    [Fact]
    public void Selected_counters_are_shown_again_after_a_restart()
    {
        ShowStatistics();
        _play.Tap("Triangles Count");
        _play.Tap("Draw Calls Count");
        _play.Hand.Tap(Play.PointOf(Objects.Find("StatisticsFromLaunch")!.Transform.Find("Knob")!.Object));
        _play.Tap("ShowChosen");
        Assert.Null(Objects.Find("StatisticsTab(Clone)"));
        Assert.Equal("Triangles Count: 7000, Draw Calls Count: 42", GetOverlayText());
        Assert.Equal([IdPrefix + "TrianglesCountRecorder", IdPrefix + "DrawCallsCountRecorder"], JsonSerializer.Deserialize<string[]>(SaveManager.Instance.Load("StatisticsSaveTabData", "")!)!);

        _play.Restart();
        SimulateLaunch();
        Assert.Equal("Triangles Count: 7000, Draw Calls Count: 42", GetOverlayText());

        ShowStatistics();
        _play.Tap("ShowDefaults");
        Assert.Equal("Triangles Count: 7000, Vertices Count: 21000, Total Used Memory: 256", GetOverlayText());
    }

    [Theory, InlineData("nonsense"), InlineData("""{"a": 1}"""), InlineData("""["Nobody.Knows.This", 3]"""), InlineData("")]
    public void Invalid_saved_list_selects_no_counters(string saved)
    {
        new StatisticsTab().SetLaunchValues([]);
        SaveManager.Instance.Save("StatisticsSaveTabData", saved);
        SimulateLaunch();
        Assert.Equal("", GetOverlayText());
        Assert.NotNull(Objects.FindFirst<StatisticsOverlay>());
    }

    [Fact]
    public void Stopped_counters_show_zero_and_the_overlay_can_be_removed()
    {
        Statistics.UpdateProfilerList([IdPrefix + "DrawCallsCountRecorder"]);
        Statistics.SetupVisualOverlay();
        Assert.Equal("Draw Calls Count: 42", GetOverlayText());
        Statistics.StopAllProfilers();
        Assert.Equal("Draw Calls Count: 0", GetOverlayText());
        Statistics.DestoryVisuals();
        _play.Step();
        Assert.Null(Objects.FindFirst<StatisticsOverlay>());

        Statistics.UpdateProfilerList([]);
        Statistics.EnableDefaultOptions();
        Statistics.SetupVisualOverlay();
        Assert.Equal("Vertices Count: 21000, Triangles Count: 7000, Total Used Memory: 256", GetOverlayText());
        var rows = Statistics.GetProfilerIds().Select(static id =>
            $"{Statistics.GetLabelNameForId(id)}: {Statistics.GetUpdatedDataForId(id)}");
        Assert.Equal(GetOverlayText(), string.Join(", ", rows));
    }

    [Fact]
    public void Overlay_allocates_nothing_while_its_values_are_unchanged()
    {
        Statistics.EnableDefaultOptions();
        Statistics.SetupVisualOverlay();
        _play.Step(600);
        Assert.Equal(0, Play.AllocatedBytes(() => _play.Step(10)));
    }

    [Fact]
    public void SamplingSize_below_two_is_ignored()
    {
        Statistics.SamplingSize = 100;
        Statistics.SamplingSize = 1;
        Assert.Equal(100, Statistics.SamplingSize);
    }
}
