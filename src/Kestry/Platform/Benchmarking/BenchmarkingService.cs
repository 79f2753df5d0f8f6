namespace Kestry.Benchmarking;

/// <summary>Runs all added benchmarks, one after another.</summary>
/// <remarks>Waits only a limited time for each, so that they cannot prevent the app from starting.</remarks>
public sealed class BenchmarkingService : IBenchmarkingService
{
    // Longer than the timeout in BenchmarkSceneAsset, which needs some time to unload its scene.
    private const float TimeoutSeconds = 90;

    private readonly List<IBenchmark> _benchmarks = [];
    private readonly Dictionary<string, IBenchmark> _benchmarksByID = new(StringComparer.OrdinalIgnoreCase);
    private readonly Queue<IBenchmark> _pendingBenchmarks = [];
    private BenchmarkingSplashScreen? _splashScreen;

    public event Action<IBenchmarkingService>? RunAllCompleted;

    public IReadOnlyList<IBenchmark> Benchmarks => _benchmarks;

    public BenchmarkingSplashScreen? SplashScreen
    {
        set
        {
            if (_splashScreen != null) _splashScreen.Destroy();
            _splashScreen = value == null ? null : Objects.Copy(value);
            if (_splashScreen != null) _splashScreen.Hide();
        }
    }

    /// <summary>Ignores a benchmark without an ID, or with an ID that is already in use.</summary>
    public void Add<T>(T benchmark) where T : class, IBenchmark
    {
        ArgumentNullException.ThrowIfNull(benchmark);
        if (benchmark.ID is { } id && _benchmarksByID.TryAdd(id, benchmark)) _benchmarks.Add(benchmark);
    }

    /// <summary>Throws if a benchmark has no ID, or an ID that is already in use.</summary>
    public void AddRange(IEnumerable<IBenchmark?> benchmarks)
    {
        foreach (var benchmark in benchmarks)
        {
            if (benchmark is null) continue;
            _benchmarksByID.Add(benchmark.ID!, benchmark);
            _benchmarks.Add(benchmark);
        }
    }

    public T? Get<T>(string id) where T : class, IBenchmark
    {
        ArgumentNullException.ThrowIfNull(id);
        return (T?)_benchmarksByID.GetValueOrDefault(id);
    }

    public void Remove<T>(T benchmark) where T : class, IBenchmark
    {
        ArgumentNullException.ThrowIfNull(benchmark);
        if (benchmark.ID is { } id && _benchmarksByID.Remove(id)) _benchmarks.Remove(benchmark);
    }

    public void Clear()
    {
        _benchmarks.Clear();
        _benchmarksByID.Clear();
        _pendingBenchmarks.Clear();
    }

    // ---- Running ----

    public void RunAll(bool isForced = false)
    {
        if (_pendingBenchmarks.Count > 0) throw new InvalidOperationException("Benchmarking is already in progress.");
        foreach (var benchmark in _benchmarks) _pendingBenchmarks.Enqueue(benchmark);
        TaskRunner.Start(RunPending(isForced));
    }

    private IEnumerator RunPending(bool isForced)
    {
        while (_pendingBenchmarks.TryDequeue(out var benchmark))
        {
            benchmark.Started += OnStarted;
            yield return benchmark.RunToEnd(isForced, TimeoutSeconds);
            benchmark.Started -= OnStarted;
        }
        SplashScreen = null;
        Guard.Raise(RunAllCompleted, this);
    }

    private void OnStarted(IBenchmark benchmark)
    {
        if (_splashScreen != null && benchmark is BenchmarkSceneAsset) _splashScreen.Show();
    }
}
