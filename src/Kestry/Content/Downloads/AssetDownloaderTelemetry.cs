using Kestry.Analytics;

namespace Kestry.Downloads;

/// <summary>Sends analytics events about downloads.</summary>
public static class AssetDownloaderTelemetry
{
    public static void LogEvent(string eventName, Dictionary<string, string>? parameters = null) =>
        KestryTelemetry.LogEvent(eventName, parameters);
}
