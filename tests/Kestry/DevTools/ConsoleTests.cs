using Kestry.Debugging.Dashboard;
using Kestry.Saving;

namespace Kestry.Tests.DevTools;

public sealed class ConsoleTests : IDisposable
{
    private readonly Play play = new();

    public ConsoleTests() => Open();

    public void Dispose() => play.Dispose();

    private void Open()
    {
        SaveManager.PrewarmInstance();
        Dashboard.Prewarm();
        DashboardActivator.ActivateDashboard();
        play.StepUntil(static () => Objects.Find("HomeTab(Clone)") is not null);
    }

    private Dashboard Panel => Objects.FindFirst<Dashboard>()!;
    private static List<string> Rows => [.. Objects.Find("Lines")!.Transform.Children.Where(static row => row.Object.ActiveSelf).Select(static row => row.Get<Text>()!.Value)];

    private void Flip(string name) => play.Hand.Tap(Play.PointOf(Objects.Find(name)!.Transform.Find("Knob")!.Object));

    private void CloseAndOpen()
    {
        Panel.Deactivate();
        play.Step();
        Log.Info("closed");
        Panel.Activate();
        ShowConsole();
    }

    private void ShowConsole()
    {
        Panel.LoadContent("Console");
        play.StepUntil(static () => Objects.Find("ConsoleTab(Clone)") is not null);
        play.Step();
    }

    private void Write(string field, string text)
    {
        var input = Objects.Find(field)!.Need<InputField>();
        input.Value = text;
        input.EndEdit.Invoke(text);
        play.Step(2);
    }

    [Fact]
    public void It_shows_the_newest_lines_in_their_colours()
    {
        ShowConsole();
        play.ExpectErrors();
        Log.Info("List<T> of {0}");
        Log.Warning("careful");
        Log.Error("broken");
        play.Step(2);
        Assert.Equal(["List<T> of {0}", "<color=yellow>careful</color>", "<color=red>broken</color>"], Rows);
        Flip("Traces");
        Assert.Equal(["List<T> of {0}", "<color=yellow>careful</color>"], Rows[..2]);
        Assert.StartsWith("<color=red>broken</color>\n   at ", Rows[2]);

        for (int i = 0; i < 1000; i++)
        {
            Log.Info($"line {i}");
            if (i % 17 == 0) play.Step();
        }
        play.Step(2);
        Assert.Equal(Enumerable.Range(800, 200).Select(static i => $"line {i}"), Rows);
        Write("Limit", "5");
        Assert.Equal(["line 995", "line 996", "line 997", "line 998", "line 999"], Rows);
        Write("Limit", "1e12");
        Assert.Equal("5", Objects.Find("Limit")!.Need<InputField>().Value);
        Assert.Contains("1e12", Rows[^1]);
        play.Tap("Clear");
        play.Step(2);
        Assert.Empty(Rows);
        Log.Info("once more");
        play.Step(2);
        Assert.Equal(["once more"], Rows);
        Write("Limit", "-1");
        Assert.Empty(Rows);
    }

    /// <summary>Which lines are gathered, while the panel is closed and when it is opened again.</summary>
    [Fact]
    public void Only_one_that_listens_from_launch_on_listens_for_ever()
    {
        Log.Info("before");
        ShowConsole();
        Log.Info("shown");
        Panel.LoadContent("Home");
        Log.Info("beside");
        CloseAndOpen();
        Assert.Equal(["shown", "beside"], Rows);

        Flip("FromLaunch");
        CloseAndOpen();
        Assert.Equal(["shown", "beside", "closed"], Rows);

        play.Restart();
        SaveManager.PrewarmInstance();
        Dashboard.Prewarm();
        Log.Info("early");
        Open();
        ShowConsole();
        Assert.Equal("early", Rows[0]);
    }
}
