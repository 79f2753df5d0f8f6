namespace Kestry.Benchmarking;

[Known]
public sealed class VertexCountBenchmarkSettings : FrameRateBenchmarkSettings
{
    /// <summary>How many copies of the mesh are added after each frame that was fast enough.</summary>
    [Authored] public int FillStep { get; set => field = Math.Max(0, value); } = 100;
    [Authored] public int InitialMeshCount { get; set; } = 10000;
    [Authored] public Material? Material { get; set; }
    /// <summary>A model that provides the mesh if <see cref="Mesh"/> is not set.</summary>
    [Authored] public MeshFilter? Model { get; set; }
    public Mesh? Mesh { get => field ?? Model?.SharedMesh; set; }
}

/// <summary>Measures how many vertices the device can render smoothly.</summary>
public sealed class VertexCountBenchmarkAsset : BenchmarkSceneAsset<VertexCountBenchmarkBehaviour>
{
    [Authored] private VertexCountBenchmarkSettings _settings = new();

    public override string Units => "Vertices";

    protected override void Configure(VertexCountBenchmarkBehaviour behaviour) =>
        (behaviour.Settings, behaviour.SufficientScore) = (_settings, SufficientScore);
}

/// <summary>Fills the view with copies of a mesh until the frame rate drops.</summary>
public sealed class VertexCountBenchmarkBehaviour : FrameRateBenchmarkBehaviour<VertexCountBenchmarkSettings>
{
    private const int InitialCapacity = 32767;

    private readonly List<Vector3> _positions = new(InitialCapacity);
    private readonly List<Quaternion> _rotations = new(InitialCapacity);
    private Camera _camera = null!;

    public long SufficientScore { get; set; } = long.MaxValue;
    public int MeshCount { get; private set; }
    public int VertexCount => MeshCount * (Settings.Mesh?.VertexCount ?? 0);
    public override long Score => VertexCount;
    public override string Units => "Vertices";

    public override void Run(bool force = false)
    {
        ArgumentNullException.ThrowIfNull(Settings.Mesh);
        ArgumentNullException.ThrowIfNull(Settings.Material);
        _camera = Camera.Main ?? throw new InvalidOperationException("The scene of a benchmark needs a main camera.");
        _positions.Clear();
        _rotations.Clear();
        Fill(Settings.InitialMeshCount);
        base.Run(force);
    }

    protected override void Measure()
    {
        base.Measure();
        Painter.Current.DrawCopies(Settings.Mesh!, Settings.Material!, _positions, _rotations);
    }

    protected override bool IncreaseLoad()
    {
        if (Score > SufficientScore) return false;
        Fill(MeshCount + Settings.FillStep);
        return Settings.FillStep > 0;
    }

    private void Fill(int count)
    {
        ArgumentOutOfRangeException.ThrowIfNegative(count);
        MeshCount = count;
        while (_positions.Count < count)
        {
            _positions.Add(RandomPointInView());
            _rotations.Add(Dice.Rotation);
        }
    }

    private Vector3 RandomPointInView()
    {
        float depth = (_camera.Far - _camera.Near) * Dice.Value;
        float height = 2 * _camera.HalfHeight(depth), width = height * _camera.Aspect;
        float x = Dice.Range(-width / 2, width / 2), y = Dice.Range(-height / 2, height / 2);
        return _camera.Transform.ToWorld(new(x, y, depth));
    }
}
