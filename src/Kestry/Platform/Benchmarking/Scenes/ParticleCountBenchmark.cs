namespace Kestry.Benchmarking;

/// <remarks>Not used by this app.</remarks>
[Known]
public sealed class ParticleCountBenchmarkSettings : FrameRateBenchmarkSettings
{
    /// <summary>How many particles are added after each frame that was fast enough.</summary>
    [Authored] public int FillStep { get; set => field = Math.Max(0, value); } = 100;
    [Authored] public int InitialParticleCount { get; set; } = 10000;
    /// <summary>A template, which is copied for the benchmark.</summary>
    [Authored] public ParticleSystem? ParticleSystem { get; set; }
}

/// <summary>Measures how many particles the device can animate smoothly.</summary>
public sealed class ParticleCountBenchmarkAsset : BenchmarkSceneAsset<ParticleCountBenchmarkBehaviour>
{
    [Authored] private ParticleCountBenchmarkSettings _settings = new();

    public override string Units => "Particles";

    protected override void Configure(ParticleCountBenchmarkBehaviour behaviour) => behaviour.Settings = _settings;
}

/// <summary>
/// Adds particles until the frame rate drops, or until they would need more than a hundredth of the device's memory.
/// </summary>
public sealed class ParticleCountBenchmarkBehaviour : FrameRateBenchmarkBehaviour<ParticleCountBenchmarkSettings>
{
    private const int MemoryDivisor = 100;
    private const float EndlessLifetime = 2147483648;

    private ParticleSystem? _system;

    public override long Score => _system?.Count ?? 0;
    public override string Units => "Particles";

    public override void Run(bool force = false)
    {
        ArgumentNullException.ThrowIfNull(Settings.ParticleSystem, "system");
        if (_system is null)
        {
            _system = Objects.Copy(Settings.ParticleSystem);
            long maxCount = ((long)Device.MemoryMegabytes << 20) / ParticleSystem.RecordSize / MemoryDivisor;
            _system.MaxCount = (int)Math.Min(int.MaxValue, maxCount);
            _system.StartLifetime = new(EndlessLifetime);
            _system.Emit(Settings.InitialParticleCount);
        }
        base.Run(force);
    }

    protected override bool IncreaseLoad()
    {
        if (Settings.FillStep == 0) return false;
        if (_system!.Count + Settings.FillStep < _system.MaxCount) _system.Emit(Settings.FillStep);
        else End();
        return true;
    }
}
