using Kestry.Core;
using Kestry.Platforms;
using Kestry.UI;
using Kestry.WebViews;

namespace Kestry.Settings;

/// <summary>Opens one of the pages that the settings know.</summary>
public class OpenUrlButtonEffect : AgeGateButtonEffect
{
    [Authored] private SettingsUrlType _urlType = SettingsUrlType.None;
    /// <summary>The page belongs to the program: the game waits until it is closed.</summary>
    [Authored] private bool _useNativeWebView = true;
    /// <summary>Runs in the page once it is loaded.</summary>
    [Authored] private TextAsset? _pageScript = null;

    public void OpenUrl() => OpenUrl(GetUrl(), _useNativeWebView);

    protected virtual string GetUrl() => Settings?.GetUrl(_urlType) ?? "";
    protected override bool ArePreconditionsSatisfied() => NetworkReachabilityDialog.EvaluateConnectivity(null, null);
    protected override void OnAgeGateSuccess() => OpenUrl();

    protected virtual void OpenUrl(string url, bool useNativeView)
    {
        if (url.Length == 0) TellMissing();
        else if (!useNativeView) CoreServices.Get<IPlatformService>()?.UriHandler.Open(url);
        else if (_pageScript is { Text.Length: > 0 } script) NativeWebViewManager.Instance.OpenNativeWebView(url, NativeWebViewOption.Javascript(ProcessJavascript(script.Text)));
        else NativeWebViewManager.Instance.OpenNativeWebView(url);
    }

    private void TellMissing()
    {
        var missing = _urlType switch
        {
            SettingsUrlType.None => "its OpenUrlButtonEffect has no \"_urlType\"",
            SettingsUrlType.MoreFaq => "document \"Help\" has no \"HelpAndFaqUrl\"",
            _ => $"document \"Settings\" has no \"{_urlType}Url\""
        };
        Log.Warning($"\"{Name}\" leads nowhere: {missing}");
    }

    protected virtual string ProcessJavascript(string source) => source;

    protected static void TriggerFlowAction(string action, Dictionary<string, object?>? parameters) => DialogBuilder.TriggerFlowAction(action, parameters);
}
