namespace Kestry.Benchmarking;

/// <remarks>Nobody in this program uses it.</remarks>
[Known]
public sealed class ParticleCountBenchmarkSettings
{
    [Authored] public int FillStep { get; set => field = Math.Max(0, value); } = 100;
    [Authored] public int FrameRateThreshold { get; set; } = 30;
    [Authored] public float IdleTimeout { get; set => field = Math.Max(0, value); } = 3;
    [Authored] public int InitialParticleCount { get; set; } = 10000;
    /// <summary>A template.</summary>
    [Authored] public ParticleSystem? ParticleSystem { get; set; }
}

/// <summary>How many particles can fly.</summary>
public sealed class ParticleCountBenchmarkAsset : BenchmarkSceneAsset<ParticleCountBenchmarkBehaviour>
{
    [Authored] private ParticleCountBenchmarkSettings _settings = new();

    public override string Units => "Particles";

    protected override void Configure(ParticleCountBenchmarkBehaviour behaviour) => behaviour.Settings = _settings;
}

/// <summary>Lets more and more particles fly until the frames get slow, or until they would fill too much of the memory.</summary>
public sealed class ParticleCountBenchmarkBehaviour : BenchmarkBehaviour
{
    private const int ShareOfMemory = 100;
    private const float ForEver = 2147483648;

    [Authored] private FrameRateStatistics _statistics = null!;

    private ParticleSystem? _system;
    private float _idleTimer;

    public ParticleCountBenchmarkSettings Settings { private get; set; } = new();
    public override long Score => _system?.Count ?? 0;
    public override string Units => "Particles";

    public override void Run(bool force = false)
    {
        ArgumentNullException.ThrowIfNull(Settings.ParticleSystem, "system");
        base.Run(force);
        if (_system is not null) return;
        _system = Objects.Copy(Settings.ParticleSystem);
        _system.MaxCount = (int)Math.Min(int.MaxValue, ((long)Device.MemoryMegabytes << 20) / ParticleSystem.RecordSize / ShareOfMemory);
        _system.StartLifetime = new(ForEver);
        _system.Emit(Settings.InitialParticleCount);
    }

    protected override void Update()
    {
        if (!IsActive || _idleTimer >= Settings.IdleTimeout) return;
        if (!_statistics.Holds(Settings.FrameRateThreshold)) _idleTimer += Clock.UnscaledDelta;
        else if (_system!.Count + Settings.FillStep < _system.MaxCount)
        {
            _system.Emit(Settings.FillStep);
            _idleTimer = 0;
        }
        else End();
        if (_idleTimer >= Settings.IdleTimeout) End();
    }
}
