namespace Kestry.Benchmarking;

public abstract class FrameRateBenchmarkSettings
{
    [Authored] public int FrameRateThreshold { get; set; } = 30;
    /// <summary>
    /// The benchmark ends if the load could not be increased for this many seconds, usually because the frame rate is
    /// too low.
    /// </summary>
    [Authored] public float IdleTimeout { get; set => field = Math.Max(0, value); } = 3;
}

/// <summary>
/// A benchmark that makes its scene harder and harder to draw, until the frame rate falls below a threshold.
/// </summary>
public abstract class FrameRateBenchmarkBehaviour<TSettings> : BenchmarkBehaviour
    where TSettings : FrameRateBenchmarkSettings, new()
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
        if (_statistics!.IsAbove(Settings.FrameRateThreshold) && IncreaseLoad()) _idleTimer = 0;
        else if ((_idleTimer += Clock.UnscaledDelta) >= Settings.IdleTimeout) End();
    }

    /// <summary>Makes the scene harder to draw, for example by adding particles or lights.</summary>
    /// <remarks>Returns false if this is not possible any more.</remarks>
    protected abstract bool IncreaseLoad();
}
