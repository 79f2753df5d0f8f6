using Kestry.Debugging;

namespace Kestry.WebViews;

/// <summary>
/// Opens pages in the default browser. The game can't detect when a page is closed there, so it reports the page as
/// closed one frame later.
/// </summary>
internal sealed class NativeWebViewWorker
{
    private const string LogTag = "NativeWebViewWorker(Android)";

    private string[] _whitelist = [], _blacklist = [];
    // The game's multi-touch setting, restored when the page is closed; null if no page is open.
    private bool? _multiTouch;

    public void OpenURL(string url)
    {
        _multiTouch ??= Input.MultiTouch;
        Input.MultiTouch = false;
        if (!IsAllowed(url))
        {
            Log.Warning($"\"{url}\" was not opened: the document \"NativeWebView\" does not allow its domain");
            NativeWebViewManager.ShowMessage("NO_BROWSER_POPUP_MSG");
        }
        else if (App.Reachability == Reachability.None) Report(NativeWebViewCallbackKey.Timeout);
        else if (App.OpenUrl(url)) Report(NativeWebViewCallbackKey.PageLoad);
        // Without a message, the player would press the button again and again.
        else NativeWebViewManager.ShowMessage("NO_BROWSER_POPUP_MSG");
        Send(nameof(NativeWebViewManager.CloseCurrentWebView));
    }

    public void CloseView()
    {
        if (_multiTouch is { } before) Input.MultiTouch = before;
        _multiTouch = null;
        NativeWebViewManager.Instance.HandleWebViewCallback(nameof(NativeWebViewCallbackKey.Close));
    }

    /// <summary>Sets the allowed domains, separated by commas.</summary>
    /// <remarks>They include their subdomains. An empty list allows all domains.</remarks>
    public void SetupDomainWhitelist(string csv) => _whitelist = Split(csv);
    public void SetupDomainBlacklist(string csv) => _blacklist = Split(csv);

    public void SetupPageLoadJavascript(string source) => LogNotImplemented(nameof(SetupPageLoadJavascript));
    public void SetupAllowScrolling(bool flag) => LogNotImplemented(nameof(SetupAllowScrolling));
    public void SetupAllowZooming(bool flag) => LogNotImplemented(nameof(SetupAllowZooming));

    /// <summary>Always returns an empty string, because the browser doesn't report which page it shows.</summary>
    public string GetCurrentURL()
    {
        LogNotImplemented(nameof(GetCurrentURL));
        return "";
    }

    private static void LogNotImplemented(string method) =>
        Tracewell.LogWarningFormat(LogTag, "Method {0} is not implemented on this platform", method);

    private bool IsAllowed(string url)
    {
        // An invalid address is passed on to App.OpenUrl, which logs an error.
        if (!Uri.TryCreate(url, UriKind.Absolute, out var address)) return true;
        return _whitelist.Length > 0 ? Array.Exists(_whitelist, Covers) : !Array.Exists(_blacklist, Covers);

        bool Covers(string domain)
        {
            if (address.Host.Equals(domain, StringComparison.OrdinalIgnoreCase)) return true;
            return address.Host.EndsWith("." + domain, StringComparison.OrdinalIgnoreCase);
        }
    }

    private static string[] Split(string csv) =>
        csv.Split(',', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries);

    private static void Report(NativeWebViewCallbackKey callback) =>
        Send(nameof(NativeWebViewManager.HandleWebViewCallback), callback.ToString());

    private static void Send(string method, string? argument = null) =>
        FrameLoop.Post(() => NativeWebViewManager.Instance.Object.Send(method, argument));
}
