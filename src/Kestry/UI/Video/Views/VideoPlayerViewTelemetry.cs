using Kestry.Analytics;

namespace Kestry.Video;

/// <summary>Reports when the two intro videos start and end. Other videos are not reported.</summary>
public static class VideoPlayerViewTelemetry
{
    public const string DebugTag = "Videos";

    public static class VideoNames
    {
        public const string KestryIntro = "KestrySplashScreen", GameIntro = "Intro";
    }

    public static class EventNames
    {
        public const string KestryIntroStarted = "Intro.Kestry_Started", KestryIntroCompleted = "Intro.Kestry_Completed";
        public const string GameIntroStarted = "Intro.Game_Started", GameIntroCompleted = "Intro.Game_Completed";
    }

    public static class ResultParameterValues
    {
        public const string NotSkipped = "not skipped", Skipped = "skipped";
    }

    public static void OnPlaybackStarted(string fileName) =>
        Log(fileName, EventNames.KestryIntroStarted, EventNames.GameIntroStarted, null);
    public static void OnPlaybackCompleted(string fileName) =>
        Log(fileName, EventNames.KestryIntroCompleted, EventNames.GameIntroCompleted, ResultParameterValues.NotSkipped);
    public static void OnPlaybackSkipped(string fileName) =>
        Log(fileName, EventNames.KestryIntroCompleted, EventNames.GameIntroCompleted, ResultParameterValues.Skipped);

    public static void LogTelemetryEvent(string name, string? result) =>
        KestryTelemetry.LogEvent(name, result is null ? null : new() { ["result"] = result });

    private static void Log(string fileName, string kestryEvent, string gameEvent, string? result)
    {
        if (fileName.Equals(VideoNames.KestryIntro, StringComparison.OrdinalIgnoreCase))
            LogTelemetryEvent(kestryEvent, result);
        else if (fileName.Equals(VideoNames.GameIntro, StringComparison.OrdinalIgnoreCase))
            LogTelemetryEvent(gameEvent, result);
    }
}
