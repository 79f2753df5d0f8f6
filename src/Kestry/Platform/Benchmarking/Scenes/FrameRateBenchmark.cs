namespace Kestry.Benchmarking;

public abstract class FrameRateBenchmarkSettings
{
    [Authored] public int FrameRateThreshold { get; set; } = 30;
    /// <summary>For so long the frames must be too slow.</summary>
    [Authored] public float IdleTimeout { get; set => field = Math.Max(0, value); } = 3;
}

/// <summary>Asks for more and more while the frames are quick enough.</summary>
public abstract class FrameRateBenchmarkBehaviour<TSettings> : BenchmarkBehaviour where TSettings : FrameRateBenchmarkSettings, new()
{
    [Authored] private FrameRateStatistics? _statistics = null;

    private float _idleTimer;

    public TSettings Settings { protected get; set; } = new();

    public override void Run(bool force = false)
    {
        ArgumentNullException.ThrowIfNull(_statistics, "statistics");
        _idleTimer = 0;
        base.Run(force);
    }

    protected override void Measure()
    {
        if (_statistics!.Holds(Settings.FrameRateThreshold) && AskForMore()) _idleTimer = 0;
        else if ((_idleTimer += Clock.UnscaledDelta) >= Settings.IdleTimeout) End();
    }

    /// <summary>False when there is no more to ask for.</summary>
    protected abstract bool AskForMore();
}
