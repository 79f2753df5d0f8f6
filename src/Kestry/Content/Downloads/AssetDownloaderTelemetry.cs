using Kestry.Analytics;

namespace Kestry.Downloads;

/// <summary>What downloads tell the analytics.</summary>
public static class AssetDownloaderTelemetry
{
    public static void LogEvent(string eventName, Dictionary<string, string>? parameters = null) => KestryTelemetry.LogEvent(eventName, parameters);
}
