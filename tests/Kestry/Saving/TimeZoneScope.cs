namespace Kestry.Tests;

/// <summary>Changes the local time zone until it is disposed.</summary>
internal sealed class TimeZoneScope : IDisposable
{
    private const string Variable = "TZ";

    private readonly string? _original = Environment.GetEnvironmentVariable(Variable);

    public TimeZoneScope(string zone) => SetZone(zone);

    public void Dispose() => SetZone(_original);

    private static void SetZone(string? zone)
    {
        Environment.SetEnvironmentVariable(Variable, zone);
        TimeZoneInfo.ClearCachedData();
    }
}
