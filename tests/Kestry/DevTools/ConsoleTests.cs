using Kestry.Debugging.Dashboard;
using Kestry.Saving;

namespace Kestry.Tests.DevTools;

public sealed class ConsoleTests : IDisposable
{
    private readonly Play _play = new();

    public ConsoleTests() => Open();

    public void Dispose() => _play.Dispose();

    private void Open()
    {
        SaveManager.PrewarmInstance();
        Dashboard.Prewarm();
        DashboardActivator.ActivateDashboard();
        _play.StepUntil(static () => Objects.Find("HomeTab(Clone)") is not null);
    }

    private Dashboard Panel => Objects.FindFirst<Dashboard>()!;

    private static List<string> Rows => Objects.Find("Lines")!.Transform.Children
        .Where(static row => row.Object.ActiveSelf)
        .Select(static row => row.Get<Text>()!.Value)
        .ToList();

    private void Flip(string name) => _play.Hand.Tap(Play.PointOf(Objects.Find(name)!.Transform.Find("Knob")!.Object));

    private void CloseAndOpen()
    {
        Panel.Deactivate();
        _play.Step();
        Log.Info("closed");
        Panel.Activate();
        ShowConsole();
    }

    private void ShowConsole()
    {
        Panel.LoadContent("Console");
        _play.StepUntil(static () => Objects.Find("ConsoleTab(Clone)") is not null);
        _play.Step();
    }

    private void SetText(string field, string text)
    {
        var input = Objects.Find(field)!.Need<InputField>();
        input.Value = text;
        input.EndEdit.Invoke(text);
        _play.Step(2);
    }

    [Fact]
    public void Console_lists_the_newest_log_messages_in_colour()
    {
        ShowConsole();
        _play.ExpectErrors();
        Log.Info("List<T> of {0}");
        Log.Warning("careful");
        Log.Error("broken");
        _play.Step(2);
        Assert.Equal(["List<T> of {0}", "<color=yellow>careful</color>", "<color=red>broken</color>"], Rows);
        Flip("Traces");
        Assert.Equal(["List<T> of {0}", "<color=yellow>careful</color>"], Rows[..2]);
        Assert.StartsWith("<color=red>broken</color>\n   at ", Rows[2]);

        for (int i = 0; i < 1000; i++)
        {
            Log.Info($"line {i}");
            if (i % 17 == 0) _play.Step();
        }
        _play.Step(2);
        Assert.Equal(Enumerable.Range(800, 200).Select(static i => $"line {i}"), Rows);
        SetText("Limit", "5");
        Assert.Equal(["line 995", "line 996", "line 997", "line 998", "line 999"], Rows);
        SetText("Limit", "1e12");
        Assert.Equal("5", Objects.Find("Limit")!.Need<InputField>().Value);
        Assert.Contains("1e12", Rows[^1]);
        _play.Tap("Clear");
        _play.Step(2);
        Assert.Empty(Rows);
        Log.Info("once more");
        _play.Step(2);
        Assert.Equal(["once more"], Rows);
        SetText("Limit", $"{int.MinValue}");
        Assert.Empty(Rows);
    }

    [Fact]
    public void Closed_console_records_messages_only_if_FromLaunch_is_on()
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

        _play.Restart();
        SaveManager.PrewarmInstance();
        Dashboard.Prewarm();
        Log.Info("early");
        Open();
        ShowConsole();
        Assert.Equal("early", Rows[0]);
    }
}
