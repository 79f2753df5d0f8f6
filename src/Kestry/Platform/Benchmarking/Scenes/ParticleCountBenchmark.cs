namespace Kestry.Benchmarking;

/// <remarks>Nobody in this program uses it.</remarks>
[Known]
public sealed class ParticleCountBenchmarkSettings : FrameRateBenchmarkSettings
{
    [Authored] public int FillStep { get; set => field = Math.Max(0, value); } = 100;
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
public sealed class ParticleCountBenchmarkBehaviour : FrameRateBenchmarkBehaviour<ParticleCountBenchmarkSettings>
{
    private const int ShareOfMemory = 100;
    private const float ForEver = 2147483648;

    private ParticleSystem? _system;

    public override long Score => _system?.Count ?? 0;
    public override string Units => "Particles";

    public override void Run(bool force = false)
    {
        ArgumentNullException.ThrowIfNull(Settings.ParticleSystem, "system");
        if (_system is null)
        {
            _system = Objects.Copy(Settings.ParticleSystem);
            _system.MaxCount = (int)Math.Min(int.MaxValue, ((long)Device.MemoryMegabytes << 20) / ParticleSystem.RecordSize / ShareOfMemory);
            _system.StartLifetime = new(ForEver);
            _system.Emit(Settings.InitialParticleCount);
        }
        base.Run(force);
    }

    protected override bool AskForMore()
    {
        if (Settings.FillStep == 0) return false;
        if (_system!.Count + Settings.FillStep < _system.MaxCount) _system.Emit(Settings.FillStep);
        else End();
        return true;
    }
}
