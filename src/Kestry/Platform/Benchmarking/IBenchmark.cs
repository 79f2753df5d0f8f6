namespace Kestry.Benchmarking;

/// <summary>How much a machine can do.</summary>
public enum PerformanceLevel { None = 0, Low = 1000, Medium = 2000, High = 3000 }

/// <summary>Something that is measured, mostly once an install.</summary>
public interface IBenchmark
{
    event Action<IBenchmark>? Ended;
    event Action<IBenchmark>? Started;
    string? ID { get; }
    long Score { get; }
    PerformanceLevel PerformanceLevel { get; }
    string Units { get; }
    /// <param name="force">Also when there is a score already.</param>
    void Run(bool force = false);
}

public interface IBenchmarkingService
{
    event Action<IBenchmarkingService>? RunAllCompleted;
    IReadOnlyList<IBenchmark> Benchmarks { get; }
    /// <summary>A template of what hides the scenes of benchmarks.</summary>
    BenchmarkingSplashScreen? SplashScreen { set; }
    void Add<T>(T benchmark) where T : class, IBenchmark;
    void Clear();
    T? Get<T>(string id) where T : class, IBenchmark;
    void Remove<T>(T benchmark) where T : class, IBenchmark;
    void RunAll(bool isForced = false);
}
