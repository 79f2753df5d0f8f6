namespace Kestry.Benchmarking;

/// <summary>
/// Displays values of a benchmark while it is running. Hidden until another object in the scene activates it.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public abstract class BenchmarkDisplay : Component
{
    protected override void OnWake() => Object.SetActive(false);

    protected static void Show(Text text, string name, int count)
    {
        ArgumentOutOfRangeException.ThrowIfNegative(count);
        text.Value = $"<b>{name}</b>: {count}";
    }
}

public sealed class FrameRateStatisticsUI : BenchmarkDisplay
{
    [Authored] private FrameRateStatistics? _source = null;
    [Authored] private Text _average = null!;
    [Authored] private Text _instantaneous = null!;

    protected override void Update()
    {
        if (_source == null) return;
        Show(_average, "Average", _source.AverageFrameRate);
        Show(_instantaneous, "Instantaneous", _source.InstantaneousFrameRate);
    }

    private static void Show(Text text, string name, float frameRate) =>
        text.Value = $"<b>{name}</b>: {frameRate:F2} FPS ({(frameRate == 0 ? 0 : 1000 / frameRate):F2} ms)";
}

public sealed class VertexCountBenchmarkBehaviourUI : BenchmarkDisplay
{
    [Authored] private VertexCountBenchmarkBehaviour? _source = null;
    [Authored] private Text _meshes = null!;
    [Authored] private Text _vertices = null!;

    protected override void Update()
    {
        if (_source == null) return;
        Show(_meshes, "Meshes", _source.MeshCount);
        Show(_vertices, "Vertices", _source.VertexCount);
    }
}

public sealed class ParticleCountBenchmarkBehaviourUI : BenchmarkDisplay
{
    [Authored] private ParticleCountBenchmarkBehaviour? _source = null;
    [Authored] private Text _particles = null!;

    protected override void Update()
    {
        if (_source != null) Show(_particles, "Particles", (int)_source.Score);
    }
}
