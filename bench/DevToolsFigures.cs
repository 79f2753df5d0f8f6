using Kestry.Debugging.Dashboard;
using Kestry.Saving;

namespace Bench;

/// <summary>What the developers' panel costs those who play on with it.</summary>
public static class DevToolsFigures
{
    [Measure]
    public static void Console()
    {
        KnownTypes.Add(typeof(Dashboard).Assembly);
        FrameLoop.WaitsForWork = true;
        SaveManager.PrewarmInstance();
        DashboardActivator.Initialize();
        for (int i = 0; i < 10; i++) FrameLoop.Step(1 / 60f);
        Say("closed", lines: 0, bound: 0.1);

        DashboardActivator.ActivateDashboard();
        for (int i = 0; i < 10; i++) FrameLoop.Step(1 / 60f);
        var panel = Objects.FindFirst<Dashboard>()!;
        panel.LoadContent("Console");
        for (int i = 0; i < 10; i++) FrameLoop.Step(1 / 60f);
        Log(300);
        Say("open with a full console", lines: 0, bound: 2);
        Say("and 1,000 lines a second", lines: 17, bound: 16);

        panel.Deactivate();
        Say("closed again", lines: 0, bound: 0.1);

        static void Say(string how, int lines, double bound)
        {
            var (time, _) = Measurements.Time(() =>
            {
                Log(lines);
                FrameLoop.Step(1 / 60f);
            });
            Measurements.Report($"panel: a frame, {how}", time, "ms", bound);
        }

        static void Log(int lines)
        {
            for (int i = 0; i < lines; i++) Engine.Log.Info($"The lanterns are all out! Will you help me to light all {i} of them before the sun goes down over the bay?");
        }
    }
}
