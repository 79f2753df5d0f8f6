using Kestry.Patterns.Singleton;

namespace Kestry.WebViews;

/// <summary>Shows pages for parents, such as the privacy policy.</summary>
public sealed class NativeWebViewManager : SingletonComponent<NativeWebViewManager>
{
    public void OpenNativeWebView(string url, params NativeWebViewOption?[] options) => throw new NotImplementedException("web views are being built");
    public static void NativeWebViewShowView(string url) => Instance.OpenNativeWebView(url);
}

public static class NativeWebViewTelemetry
{
    static NativeWebViewTelemetry() => Statics.Resetting += static () => PrivacyPolicyUrl = "";

    /// <summary>Opening this page is worth an event.</summary>
    public static string PrivacyPolicyUrl { get; set; } = "";
}
