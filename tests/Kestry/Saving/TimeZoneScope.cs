namespace Kestry.Tests;

/// <summary>In another part of the world, where clocks show another time, until it ends.</summary>
internal sealed class TimeZoneScope : IDisposable
{
    private const string Zone = "TZ";

    private readonly string? home = Environment.GetEnvironmentVariable(Zone);

    public TimeZoneScope(string zone) => Go(zone);

    public void Dispose() => Go(home);

    private static void Go(string? zone)
    {
        Environment.SetEnvironmentVariable(Zone, zone);
        TimeZoneInfo.ClearCachedData();
    }
}
