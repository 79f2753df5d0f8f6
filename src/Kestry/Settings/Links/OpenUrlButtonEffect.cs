using Kestry.Core;
using Kestry.Platforms;
using Kestry.UI;
using Kestry.WebViews;

namespace Kestry.Settings;

/// <summary>Opens one of the web pages that are configured for the settings.</summary>
public class OpenUrlButtonEffect : AgeGateButtonEffect
{
    [Authored] private SettingsUrlType _urlType = SettingsUrlType.None;
    /// <summary>
    /// Whether to open the page in the app's web view, which disables the UI until the page is closed. Otherwise the
    /// platform opens it.
    /// </summary>
    [Authored] private bool _useNativeWebView = true;
    /// <summary>JavaScript that runs in the web view once the page has loaded.</summary>
    [Authored] private TextAsset? _pageScript = null;

    public void OpenUrl() => OpenUrl(GetUrl(), _useNativeWebView);

    protected virtual string GetUrl() => Settings?.GetUrl(_urlType) ?? "";
    protected override bool ArePreconditionsSatisfied() => NetworkReachabilityDialog.EvaluateConnectivity(null, null);
    protected override void OnAgeGateSuccess() => OpenUrl();

    protected virtual void OpenUrl(string url, bool useNativeView)
    {
        if (url.Length == 0) WarnAboutMissingUrl();
        else if (!useNativeView) CoreServices.Get<IPlatformService>()?.UriHandler.Open(url);
        else if (_pageScript is { Text.Length: > 0 } script)
        {
            var option = NativeWebViewOption.Javascript(ProcessJavascript(script.Text));
            NativeWebViewManager.Instance.OpenNativeWebView(url, option);
        }
        else NativeWebViewManager.Instance.OpenNativeWebView(url);
    }

    private void WarnAboutMissingUrl()
    {
        var missing = _urlType switch
        {
            SettingsUrlType.None => "its OpenUrlButtonEffect has no \"_urlType\"",
            SettingsUrlType.MoreFaq => "document \"Help\" has no \"HelpAndFaqUrl\"",
            _ => $"document \"Settings\" has no \"{_urlType}Url\""
        };
        Log.Warning($"\"{Name}\" has no web page to open: {missing}");
    }

    protected virtual string ProcessJavascript(string source) => source;

    protected static void TriggerFlowAction(string action, Dictionary<string, object?>? parameters) =>
        DialogBuilder.TriggerFlowAction(action, parameters);
}
