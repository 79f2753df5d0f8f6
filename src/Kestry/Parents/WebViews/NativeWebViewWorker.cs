using Kestry.Debugging;

namespace Kestry.WebViews;

/// <summary>
/// Shows a page in the computer's browser. The game cannot see when somebody closes it there, so it goes on a frame later.
/// </summary>
internal sealed class NativeWebViewWorker
{
    private const string LogTag = "NativeWebViewWorker(Android)";

    private string[] _whitelist = [], _blacklist = [];
    private bool? _multiTouch;                              // as it was before a page was shown

    public void OpenURL(string url)
    {
        _multiTouch ??= Input.MultiTouch;
        Input.MultiTouch = false;
        if (!IsAllowed(url))
        {
            Log.Warning($"\"{url}\" is not among the pages that may be shown");
            NativeWebViewManager.ShowMessage("NO_BROWSER_POPUP_MSG");
        }
        else if (App.Reachability == Reachability.None) Report(NativeWebViewCallbackKey.Timeout);
        else if (App.OpenUrl(url)) Report(NativeWebViewCallbackKey.PageLoad);
        else NativeWebViewManager.ShowMessage("NO_BROWSER_POPUP_MSG");                  // or it would be pressed over and over
        Send(nameof(NativeWebViewManager.CloseCurrentWebView));
    }

    public void CloseView()
    {
        if (_multiTouch is { } before) Input.MultiTouch = before;
        _multiTouch = null;
        NativeWebViewManager.Instance.HandleWebViewCallback(nameof(NativeWebViewCallbackKey.Close));
    }

    /// <summary>Domains; those below them are meant, too. An empty list restricts nothing.</summary>
    public void SetupDomainWhitelist(string csv) => _whitelist = Split(csv);
    public void SetupDomainBlacklist(string csv) => _blacklist = Split(csv);

    public void SetupPageLoadJavascript(string source) => TellMissing(nameof(SetupPageLoadJavascript));
    public void SetupAllowScrolling(bool flag) => TellMissing(nameof(SetupAllowScrolling));
    public void SetupAllowZooming(bool flag) => TellMissing(nameof(SetupAllowZooming));

    /// <summary>Empty: a browser does not tell where somebody has gone.</summary>
    public string GetCurrentURL()
    {
        TellMissing(nameof(GetCurrentURL));
        return "";
    }

    private static void TellMissing(string method) => Tracewell.LogWarningFormat(LogTag, "Method {0} is not implemented on this platform", method);

    private bool IsAllowed(string url)
    {
        if (!Uri.TryCreate(url, UriKind.Absolute, out var address)) return true;      // no address at all, as is said where it is to be opened
        return _whitelist.Length > 0 ? Array.Exists(_whitelist, Covers) : !Array.Exists(_blacklist, Covers);

        bool Covers(string domain) => address.Host.Equals(domain, StringComparison.OrdinalIgnoreCase) || address.Host.EndsWith("." + domain, StringComparison.OrdinalIgnoreCase);
    }

    private static string[] Split(string csv) => csv.Split(',', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries);

    private static void Report(NativeWebViewCallbackKey news) => Send(nameof(NativeWebViewManager.HandleWebViewCallback), news.ToString());

    private static void Send(string method, string? argument = null) => FrameLoop.Post(() => NativeWebViewManager.Instance.Object.Send(method, argument));
}
