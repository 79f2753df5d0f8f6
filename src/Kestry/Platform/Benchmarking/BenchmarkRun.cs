namespace Kestry.Benchmarking;

internal static class BenchmarkRun
{
    /// <summary>
    /// Runs a benchmark and waits for its end, whatever befalls it: it may fail, be destroyed, or never end. The program's start waits for it.
    /// </summary>
    /// <param name="longest">In seconds.</param>
    public static IEnumerator RunToEnd(this IBenchmark benchmark, bool force, float longest)
    {
        bool hasEnded = false;
        benchmark.Ended += OnEnded;
        if (Guard.Run(benchmark.Run, force, benchmark))
        {
            double latest = Clock.UnscaledTime + longest;
            yield return Wait.While(() => !hasEnded && !EngineObject.IsMissing(benchmark) && Clock.UnscaledTime < latest);
        }
        benchmark.Ended -= OnEnded;
        if (!hasEnded) Log.Warning($"benchmark \"{benchmark.ID ?? benchmark.GetType().Name}\" did not come to its end; the program goes on without it");

        void OnEnded(IBenchmark ended) => hasEnded = true;
    }
}
