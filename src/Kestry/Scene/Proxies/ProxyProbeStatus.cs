namespace Kestry.Proxies.Probes;

/// <summary>How far the proxies around a probe are. Those that cannot be loaded, or that the probe does not decide about, do not count.</summary>
public record struct ProxyProbeStatus
{
    public int ActiveCount, ExpectedActiveCount, ExpectedLoadedCount, ExpectedIdleCount, LoadedCount, LoadingCount, TotalCount, UnloadingCount;

    /// <summary>It is known of all proxies where they belong. Until then nothing can be said.</summary>
    public bool IsKnown;

    /// <summary>All that should be there is there; so it is where there is nothing.</summary>
    public readonly bool IsLoaded => IsKnown && ActiveCount == ExpectedActiveCount && LoadedCount == ExpectedLoadedCount;
}

public interface IProxyProbe
{
    ProxyProbeStatus Status { get; }
}
