namespace Kestry.Benchmarking;

internal static class BenchmarkRun
{
    /// <summary>
    /// Runs a benchmark and waits until it has ended. Stops waiting if it fails, is destroyed or exceeds the timeout,
    /// so that it cannot prevent the app from starting.
    /// </summary>
    /// <param name="timeout">In seconds.</param>
    public static IEnumerator RunToEnd(this IBenchmark benchmark, bool force, float timeout)
    {
        bool hasEnded = false;
        benchmark.Ended += OnEnded;
        if (Guard.Run(benchmark.Run, force, benchmark))
        {
            double deadline = Clock.UnscaledTime + timeout;
            yield return Wait.While(IsRunning);

            bool IsRunning() => !hasEnded && !EngineObject.IsMissing(benchmark) && Clock.UnscaledTime < deadline;
        }
        benchmark.Ended -= OnEnded;
        if (!hasEnded)
            Log.Warning($"Benchmark \"{benchmark.ID ?? benchmark.GetType().Name}\" did not finish and is skipped");

        void OnEnded(IBenchmark ended) => hasEnded = true;
    }
}
