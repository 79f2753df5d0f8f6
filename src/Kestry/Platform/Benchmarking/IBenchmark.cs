namespace Kestry.Benchmarking;

/// <summary>How powerful a device is, according to the score of a benchmark.</summary>
/// <remarks><c>None</c> if the benchmark only provides a score.</remarks>
public enum PerformanceLevel { None = 0, Low = 1000, Medium = 2000, High = 3000 }

/// <summary>Measures the performance of the device, usually once for each graphics card and driver.</summary>
public interface IBenchmark
{
    event Action<IBenchmark>? Ended;
    event Action<IBenchmark>? Started;
    string? ID { get; }
    long Score { get; }
    PerformanceLevel PerformanceLevel { get; }
    string Units { get; }
    /// <param name="force">Runs the benchmark even if it already has a score.</param>
    void Run(bool force = false);
}

public interface IBenchmarkingService
{
    event Action<IBenchmarkingService>? RunAllCompleted;
    IReadOnlyList<IBenchmark> Benchmarks { get; }
    /// <summary>A template for the screen that covers the scenes of benchmarks.</summary>
    BenchmarkingSplashScreen? SplashScreen { set; }
    void Add<T>(T benchmark) where T : class, IBenchmark;
    void Clear();
    T? Get<T>(string id) where T : class, IBenchmark;
    void Remove<T>(T benchmark) where T : class, IBenchmark;
    void RunAll(bool isForced = false);
}
