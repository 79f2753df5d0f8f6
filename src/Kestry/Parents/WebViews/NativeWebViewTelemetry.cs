using Kestry.Analytics;

namespace Kestry.WebViews;

public static class NativeWebViewTelemetry
{
    static NativeWebViewTelemetry() => Statics.Resetting += static () => PrivacyPolicyUrl = "";

    /// <summary>An event is sent whenever this page is opened.</summary>
    public static string PrivacyPolicyUrl { get; set; } = "";

    internal static void ReportOpened(string url)
    {
        if (PrivacyPolicyUrl.Length > 0 && PrivacyPolicyUrl == url) KestryTelemetry.LogEvent("MainMenu_PrivacyPolicy");
    }
}
