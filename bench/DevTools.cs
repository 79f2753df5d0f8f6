using Kestry.Debugging.Dashboard;
using Kestry.Saving;

namespace Bench;

/// <summary>Measures how much the developer panel adds to each frame of the game.</summary>
public static class DevTools
{
    [Measure]
    public static void Panel_states()
    {
        FrameLoop.WaitsForWork = true;
        SaveManager.PrewarmInstance();
        DashboardActivator.Initialize();
        for (int i = 0; i < 10; i++) FrameLoop.Step(1 / 60f);
        Report("closed", lines: 0, bound: 0.1);

        DashboardActivator.ActivateDashboard();
        for (int i = 0; i < 10; i++) FrameLoop.Step(1 / 60f);
        var panel = Objects.FindFirst<Dashboard>()!;
        panel.LoadContent("Console");
        for (int i = 0; i < 10; i++) FrameLoop.Step(1 / 60f);
        Log(300);
        Report("with a full console", lines: 0, bound: 2);
        Report("with 1,000 new lines a second", lines: 17, bound: 16);

        panel.Deactivate();
        Report("closed again", lines: 0, bound: 0.1);

        static void Report(string state, int lines, double bound)
        {
            var (time, _) = Measurements.Time(() =>
            {
                Log(lines);
                FrameLoop.Step(1 / 60f);
            });
            Measurements.Report($"dev tools: panel {state}", time, "ms", bound);
        }

        static void Log(int lines)
        {
            for (int i = 0; i < lines; i++) Engine.Log.Info($"The lanterns are all out! Will you help me to light all {i} of them before the sun goes down over the bay?");
        }
    }
}
