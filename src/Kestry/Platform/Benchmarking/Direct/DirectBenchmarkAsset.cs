namespace Kestry.Benchmarking;

/// <summary>A benchmark that needs no scene and has ended when <see cref="Run"/> returns.</summary>
/// <remarks>Not used by this app.</remarks>
public abstract class DirectBenchmarkAsset : BenchmarkAsset
{
    public sealed override void Run(bool force = false)
    {
        if (IsDue(force))
        {
            OnStarted();
            Score = Measure();
        }
        OnEnded();
    }

    protected abstract long Measure();
}

public sealed class SystemMemoryBenchmarkAsset : DirectBenchmarkAsset
{
    public override string Units => "MB";

    protected override long Measure() => Device.MemoryMegabytes;
}

/// <summary>Counts how many copies of a template can be created within <see cref="_duration"/> seconds.</summary>
public sealed class InstanceCountBenchmarkAsset : DirectBenchmarkAsset
{
    [Authored] private SceneObject _template = null!;
    [Authored] private float _duration = 1;

    public override string Units => "Instances/s";

    protected override long Measure()
    {
        var copies = new List<SceneObject>();
        for (double end = Clock.RealTime + _duration; Clock.RealTime < end;) copies.Add(Objects.Copy(_template));
        copies.ForEach(Objects.DestroyNow);
        return copies.Count;
    }
}
