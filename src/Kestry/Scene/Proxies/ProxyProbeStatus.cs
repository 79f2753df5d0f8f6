namespace Kestry.Proxies.Probes;

/// <summary>
/// How many objects near a <see cref="IProxyProbe"/> have been loaded. Excludes objects that cannot be loaded, or that
/// the probe has to ignore.
/// </summary>
public record struct ProxyProbeStatus
{
    /// <summary>Active proxies are shown, loaded ones are hidden, and idle ones are unloaded.</summary>
    /// <remarks>The expected counts are the target.</remarks>
    public int ActiveCount, ExpectedActiveCount, ExpectedLoadedCount, ExpectedIdleCount;
    public int LoadedCount, LoadingCount, TotalCount, UnloadingCount;

    /// <summary>
    /// True if there are no proxies to wait for. If this is false and all numbers in this struct are 0, the proxies
    /// have not been counted yet.
    /// </summary>
    public bool IsEmpty;

    /// <summary>True if all proxies that the probe needs are loaded, and those nearest to it are also shown.</summary>
    public readonly bool IsLoaded =>
        (TotalCount > 0 || IsEmpty)
        && ActiveCount == ExpectedActiveCount
        && LoadedCount == ExpectedLoadedCount;
}

/// <summary>A component that loads the objects near it. The probes of a stage follow the player character.</summary>
public interface IProxyProbe
{
    ProxyProbeStatus Status { get; }
}
