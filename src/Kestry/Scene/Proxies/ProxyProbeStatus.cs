namespace Kestry.Proxies.Probes;

/// <summary>How far the proxies around a probe are. Those that cannot be loaded, or that the probe does not decide about, do not count.</summary>
public record struct ProxyProbeStatus
{
    public int ActiveCount, ExpectedActiveCount, ExpectedLoadedCount, ExpectedIdleCount, LoadedCount, LoadingCount, TotalCount, UnloadingCount;

    /// <summary>There is nobody to wait for, and never will be. Without it, zeros only say that nobody has counted yet.</summary>
    public bool IsEmpty;

    /// <summary>All that should be there is there.</summary>
    public readonly bool IsLoaded => (TotalCount > 0 || IsEmpty) && ActiveCount == ExpectedActiveCount && LoadedCount == ExpectedLoadedCount;
}

public interface IProxyProbe
{
    ProxyProbeStatus Status { get; }
}
