using Kestry.Analytics;

namespace Kestry.WebViews;

public static class NativeWebViewTelemetry
{
    static NativeWebViewTelemetry() => Statics.Resetting += static () => PrivacyPolicyUrl = "";

    /// <summary>The address of the privacy policy. Whenever this page is opened, a telemetry event is logged.</summary>
    public static string PrivacyPolicyUrl { get; set; } = "";

    internal static void ReportOpened(string url)
    {
        if (PrivacyPolicyUrl.Length > 0 && PrivacyPolicyUrl == url) KestryTelemetry.LogEvent("MainMenu_PrivacyPolicy");
    }
}
