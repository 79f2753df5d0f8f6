using System.Diagnostics;
using System.Reflection;
using System.Runtime.CompilerServices;

namespace Bench;

/// <summary>A method that measures one or more figures and prints a line for each.</summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class MeasureAttribute : Attribute;

/// <summary>
/// "dotnet run -c Release --project bench" measures everything, with a name only what carries it. Each line: name, value, unit, bound.
/// Without a screen, write <c>xvfb-run -a -s "-screen 0 1280x720x24 -noreset"</c> before it: one that begins anew when its last window closes refuses the next.
/// No bound is asserted: machines are noisy, people judge. What can't be measured at all says why, and fails the run.
/// </summary>
public static class Measurements
{
    /// <summary>How many could not be measured.</summary>
    public static int Run(string[] names)
    {
        int failures = 0;
        Console.Out.WriteLine("{0,-44} {1,12} {2,-8} {3}", "name", "value", "unit", "bound");
        foreach (var method in typeof(Measurements).Assembly.GetTypes().SelectMany(type => type.GetMethods(BindingFlags.Static | BindingFlags.Public))
            .Where(m => m.IsDefined(typeof(MeasureAttribute))).OrderBy(m => m.DeclaringType!.Name))
            if (names.Length == 0 || names.Any(name => $"{method.DeclaringType!.Name}.{method.Name}".Contains(name, StringComparison.OrdinalIgnoreCase)))
            {
                Statics.Reset();
                var player = App.UserFolder = Directory.CreateTempSubdirectory("trotlings-bench").FullName;
                try
                {
                    method.Invoke(null, null);
                }
                catch (TargetInvocationException failure)
                {
                    failures++;
                    Console.Out.WriteLine($"{method.DeclaringType!.Name}.{method.Name} can't be measured: {failure.InnerException!.Message}");
                }
                Statics.Reset();                             // whoever still writes has come to an end
                Directory.Delete(player, recursive: true);
            }
        return failures;
    }

    public static void Report(string name, double value, string unit, double bound)
    {
        if (!double.IsFinite(value)) throw new InvalidOperationException($"\"{name}\" has no value");
        Console.Out.WriteLine("{0,-44} {1,12:0.###} {2,-8} {3}", name, value, unit, double.IsNaN(bound) ? "" : $"< {bound:0.###}");
    }

    public static void StepUntil(Func<bool> isSo, [CallerArgumentExpression(nameof(isSo))] string what = "")
    {
        for (double end = Clock.UnscaledTime + 60; !isSo(); FrameLoop.Step(1 / 60f))
            if (Clock.UnscaledTime > end) throw new TimeoutException("it never happens that " + what);
    }

    /// <summary>The middle of many runs in milliseconds, after a warm-up, and the bytes that one run leaves behind.</summary>
    /// <param name="after">Tidies up after each run, unmeasured.</param>
    public static (double Milliseconds, long Bytes) Time(Action run, int times = 200, int warmUp = 50, Action? after = null)
    {
        for (int i = 0; i < warmUp; i++)
        {
            run();
            after?.Invoke();
        }
        var samples = new double[times];
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < times; i++)
        {
            long begin = Stopwatch.GetTimestamp();
            run();
            samples[i] = Stopwatch.GetElapsedTime(begin).TotalMilliseconds;
            after?.Invoke();
        }
        long bytes = (GC.GetAllocatedBytesForCurrentThread() - before) / times;
        Array.Sort(samples);
        return (samples[times / 2], bytes);
    }

    /// <summary>Kilobytes. The town is another one on each visit, and up to a megabyte larger or smaller: the least of ten tells.</summary>
    public static double HeapGrowth(Action run)
    {
        long before = Least();
        for (int i = 0; i < 10; i++) run();
        return (Least() - before) / 1024.0;

        long Least() => Enumerable.Range(0, 10).Min(_ =>
        {
            run();
            return GC.GetTotalMemory(forceFullCollection: true);
        });
    }

    /// <summary>Milliseconds that all cores together spend on one run: others on the machine hardly change it.</summary>
    public static double Work(Action run, int times)
    {
        using var self = Process.GetCurrentProcess();
        var before = self.TotalProcessorTime;
        for (int i = 0; i < times; i++) run();
        self.Refresh();
        return (self.TotalProcessorTime - before).TotalMilliseconds / times;
    }
}
