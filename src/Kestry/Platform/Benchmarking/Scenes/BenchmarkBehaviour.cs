namespace Kestry.Benchmarking;

/// <summary>A benchmark that measures over many frames in its own scene.</summary>
/// <remarks>If memory runs low, the benchmark ends and keeps its score so far.</remarks>
public abstract class BenchmarkBehaviour : Component, IBenchmark
{
    private const int TargetFrameRate = 60;

    [Authored] private string? _id = null;

    private int _initialTargetFrameRate = -1;

    public event Action<IBenchmark>? Ended;
    public event Action<IBenchmark>? Started;

    public string? ID => _id;
    public abstract long Score { get; }
    public PerformanceLevel PerformanceLevel => PerformanceLevel.None;
    public abstract string Units { get; }
    protected bool IsActive { get; private set; }

    protected override void OnEnabled()
    {
        _initialTargetFrameRate = FrameLoop.TargetFrameRate;
        FrameLoop.TargetFrameRate = TargetFrameRate;
    }

    protected override void OnDisabled() => FrameLoop.TargetFrameRate = _initialTargetFrameRate;

    protected override void OnDestroyed()
    {
        IsActive = false;
        App.LowMemory -= End;
    }

    public virtual void Run(bool force = false) => OnStarted(this);

    // Destroys a benchmark that throws an exception, because it would throw again in each following frame.
    protected sealed override void Update()
    {
        if (IsActive && !Guard.Run(static benchmark => benchmark.Measure(), this, this)) Objects.Destroy(this);
    }

    /// <summary>Called in each frame while the benchmark is running.</summary>
    protected abstract void Measure();

    protected virtual void OnStarted(IBenchmark benchmark)
    {
        ArgumentNullException.ThrowIfNull(benchmark);
        if (IsActive) return;
        IsActive = true;
        App.LowMemory += End;
        Guard.Raise(Started, benchmark);
    }

    protected virtual void OnEnded(IBenchmark benchmark)
    {
        ArgumentNullException.ThrowIfNull(benchmark);
        if (!IsActive) return;
        IsActive = false;
        App.LowMemory -= End;
        BenchmarkAsset.CollectGarbage();
        Guard.Raise(Ended, benchmark);
    }

    protected internal void End() => OnEnded(this);
}
