using System.Diagnostics;
using System.Reflection;

namespace Bench;

/// <summary>Marks a benchmark: a method that measures one or more values and reports each of them.</summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class MeasureAttribute : Attribute;

/// <summary>
/// Runs the benchmarks: <c>dotnet run -c Release --project bench -- [NAME...]</c>. Names select the benchmarks whose
/// class or method contains them; without names, all benchmarks run. Each line of the output has a name, a value, its
/// unit, and the upper limit that is expected.
/// <para>
/// Limits are not enforced, since timings vary between machines. A benchmark that fails prints the reason, and the exit
/// code is 1.
/// </para>
/// <para>
/// With <c>--compare=FILE</c>, which contains the output of an earlier run, lines whose value has changed also show the
/// earlier one.
/// </para>
/// <para>
/// With <c>--once</c>, each benchmark runs only once and measures nothing. It also fails if the game logs an error. The
/// tests use this.
/// </para>
/// <para>
/// Without a display, put <c>xvfb-run -a -s "-screen 0 1280x720x24 -noreset"</c> before the command. Without
/// <c>-noreset</c>, the display restarts when its last window closes, and may refuse the next window.
/// </para>
/// </summary>
public static class Measurements
{
    private const string Compare = "--compare=";

    private static string[] s_earlierLines = [];

    /// <summary>True if each benchmark runs only once, to see whether it works.</summary>
    public static bool IsOnce { get; private set; }

    /// <summary>Runs all benchmarks, or those whose names contain one of the arguments.</summary>
    /// <remarks>Returns the number of failures.</remarks>
    public static int Run(string[] arguments)
    {
        IsOnce = arguments.Contains("--once");
        var compare = Array.Find(arguments, static argument => argument.StartsWith(Compare, StringComparison.Ordinal));
        if (compare is not null) s_earlierLines = File.ReadAllLines(compare[Compare.Length..]);
        string[] names = [.. arguments.Where(argument => argument != "--once" && argument != compare)];
        var methods = typeof(Measurements).Assembly.GetTypes()
            .SelectMany(static type => type.GetMethods(BindingFlags.Static | BindingFlags.Public))
            .Where(static method => method.IsDefined(typeof(MeasureAttribute)))
            .OrderBy(static method => method.DeclaringType!.Name)
            .ToArray();
        var chosen = names.Length == 0 ? methods : Array.FindAll(methods, IsChosen);
        if (chosen.Length == 0)
        {
            Console.Error.WriteLine($"There is no benchmark \"{string.Join(' ', names)}\". Write a part of one or more of these names:\n  {string.Join("\n  ", methods.Select(NameOf))}");
            return 1;
        }
        int failures = 0;
        KnownTypes.Add(typeof(Kestry.StartHooks).Assembly, typeof(Kestry.Vellox.Features).Assembly);
        if (IsOnce) Game.SpeedUp();
        else Console.Out.WriteLine("{0,-64} {1,12} {2,-8} {3}", "name", "value", "unit", "bound");
        foreach (var method in chosen)
        {
            Statics.Reset();
            var userFolder = App.UserFolder = Directory.CreateTempSubdirectory("trotlings-bench").FullName;
            var watch = Stopwatch.StartNew();
            var error = FindError(method);
            if (error is not null) failures++;
            if (error is not null) Console.Out.WriteLine($"{NameOf(method)} failed: {error}");
            else if (IsOnce) Console.Out.WriteLine($"{NameOf(method)} works ({watch.Elapsed.TotalSeconds:0.0} s)");
            Statics.Reset();                                 // waits for background writes
            Directory.Delete(userFolder, recursive: true);
        }
        return failures;

        bool IsChosen(MethodInfo method) =>
            Array.Exists(names, name => NameOf(method).Contains(name, StringComparison.OrdinalIgnoreCase));

        static string? FindError(MethodInfo method)
        {
            string? loggedError = null;
            if (IsOnce) Log.Line += OnLogLine;               // not while measuring, because it takes time
            try
            {
                method.Invoke(null, null);
                return loggedError;
            }
            catch (TargetInvocationException exception)
            {
                return $"{exception.InnerException}";
            }
            finally
            {
                Log.Line -= OnLogLine;
            }

            void OnLogLine(string text, string trace, LogKind kind)
            {
                if (kind is LogKind.Error or LogKind.Exception or LogKind.Assert) loggedError ??= $"{text}\n{trace}";
            }
        }

        static string NameOf(MethodInfo method) => $"{method.DeclaringType!.Name}.{method.Name}";
    }

    /// <summary>Prints a measured value with its expected limit. Exceeding the limit is not an error.</summary>
    /// <param name="name">
    /// Unique, in the form "area: operation, metric". Without a metric, the value is a duration.
    /// </param>
    /// <param name="bound">The upper limit that is expected, or NaN.</param>
    public static void Report(string name, double value, string unit, double bound)
    {
        if (!double.IsFinite(value)) throw new InvalidOperationException($"The value of \"{name}\" is not a finite number.");
        if (IsOnce) return;
        var start = $"{name,-64} ";
        var result = $"{value,12:0.###} {unit,-8}";
        var limit = double.IsNaN(bound) ? "" : $"< {bound:0.###}";
        var earlier = Array.Find(s_earlierLines, line => line.StartsWith(start, StringComparison.Ordinal));
        bool hasChanged = earlier?.StartsWith(start + result, StringComparison.Ordinal) == false;
        var change = hasChanged ? $" was {earlier!.Substring(start.Length, result.Length).Trim()}" : "";
        Console.Out.WriteLine($"{start}{result} {limit}{change}");
    }

    /// <summary>Returns how often a benchmark repeats something.</summary>
    public static int Times(int count) => IsOnce ? 1 : count;

    /// <summary>
    /// Returns the median duration of a run in milliseconds, and the average number of bytes that a run allocates on
    /// this thread.
    /// </summary>
    /// <param name="cleanUp">Called after each run. Its duration is not included, but its allocations are.</param>
    public static (double Milliseconds, long Bytes) Time(
        Action run, int times = 200, int warmUp = 50, Action? cleanUp = null)
    {
        times = Times(times);
        warmUp = Times(warmUp);
        for (int i = 0; i < warmUp; i++)
        {
            run();
            cleanUp?.Invoke();
        }
        var samples = new double[times];
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < times; i++)
        {
            long start = Stopwatch.GetTimestamp();
            run();
            samples[i] = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
            cleanUp?.Invoke();
        }
        long bytes = (GC.GetAllocatedBytesForCurrentThread() - before) / times;
        Array.Sort(samples);
        return (samples[times / 2], bytes);
    }

    /// <summary>
    /// Returns how much the heap has grown after 20 runs, in KB. The town has a random layout on each visit, which
    /// changes the heap size by up to 1 MB, so both sizes are the minimum of ten measurements.
    /// </summary>
    public static double HeapGrowth(Action run)
    {
        if (IsOnce)
        {
            run();
            return 0;
        }
        long before = MinHeapSize();
        for (int i = 0; i < 10; i++) run();
        return (MinHeapSize() - before) / 1024.0;

        long MinHeapSize() => Enumerable.Range(0, 10).Min(_ =>
        {
            run();
            return GC.GetTotalMemory(forceFullCollection: true);
        });
    }

    /// <summary>Returns the CPU time of one run in milliseconds, summed over all cores.</summary>
    /// <remarks>Other processes on the machine hardly affect it.</remarks>
    public static double CpuTime(Action run, int times)
    {
        times = Times(times);
        using var process = Process.GetCurrentProcess();
        var before = process.TotalProcessorTime;
        for (int i = 0; i < times; i++) run();
        process.Refresh();
        return (process.TotalProcessorTime - before).TotalMilliseconds / times;
    }
}
