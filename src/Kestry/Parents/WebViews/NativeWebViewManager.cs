using Kestry.Configurations;
using Kestry.Patterns.Singleton;
using Kestry.UI;

namespace Kestry.WebViews;

/// <summary>Opens web pages for parents, such as the privacy policy.</summary>
/// <remarks>Until the page is closed, the UI of the game receives no input.</remarks>
[UnscaledTime]
public sealed class NativeWebViewManager : SingletonComponent<NativeWebViewManager>
{
    private readonly NativeWebViewWorker _worker = new();
    private NativeWebViewConfiguration? _configuration;
    private EventSystem[]? _disabledEventSystems;

    public override void Initialize()
    {
        base.Initialize();
        _configuration ??= DynamicConfiguration.Create<NativeWebViewConfiguration>();
        // Removes callbacks that an earlier NativeWebViewManager has registered.
        CallbackHandler.Native.Clear();
        CallbackHandler.Native.Register(NativeWebViewCallbackKey.Close, OnClose);
        CallbackHandler.Native.Register(NativeWebViewCallbackKey.Timeout, OnTimeout);
        CallbackHandler.Native.Register(NativeWebViewCallbackKey.PageLoad, OnPageLoad);
    }

    // ---- Open and close ----

    /// <summary>Opens a page. If another page is still open, it is closed first.</summary>
    public void OpenNativeWebView(string url, params NativeWebViewOption?[]? options)
    {
        // Repeated, because the close callback of a page may open another page.
        while (_disabledEventSystems is not null) CloseNativeWebView();
        // Callbacks may be left from a page that could not be opened.
        CallbackHandler.User.Clear();
        NativeWebViewTelemetry.ReportOpened(url);
        foreach (var option in options ?? [])
            if (option is not null) Apply(option);
        // Set both lists even if they are empty, because this removes the domains that were set for an earlier page.
        SetupDomainWhitelist(_configuration!.Whitelist);
        SetupDomainBlacklist(_configuration.HasWhitelist ? "" : _configuration.Blacklist);
        _worker.OpenURL(url);
        var eventSystems = Objects.FindActive<EventSystem>().Where(static events => events.Enabled);
        // Each event system becomes the current one when it is enabled. They will be re-enabled in the order of this
        // list, so put the current one at the end.
        _disabledEventSystems = [.. eventSystems.OrderBy(static events => events == EventSystem.Current)];
        SetEnabled(_disabledEventSystems, false);
    }

    public static void NativeWebViewShowView(string url) => Instance.OpenNativeWebView(url);

    /// <summary>
    /// Only opens a web page. Sets no page options and no lists of allowed or blocked domains, and leaves the UI of the
    /// game enabled.
    /// </summary>
    public void OpenUrlInNativeWebView(string url) => _worker.OpenURL(url);

    public void CloseCurrentWebView(string? message) => CloseNativeWebView();
    public void CloseNativeWebView() => _worker.CloseView();

    private void Apply(NativeWebViewOption option)
    {
        switch (option.OptionType)
        {
            case NativeWebViewOptionType.Javascript:
                if (option.OptionAs<string>() is { Length: > 0 } source) SetupPageLoadJavascript(source);
                break;
            case NativeWebViewOptionType.IsScrollable: SetupAllowScrolling(option.OptionAs<bool>()); break;
            case NativeWebViewOptionType.IsZoomable: SetupAllowZooming(option.OptionAs<bool>()); break;
            default:
                if (option.OptionAs<Action>() is { } callback) CallbackHandler.User.Register(option, callback);
                break;
        }
    }

    public void SetupDomainWhitelist(string csv) => _worker.SetupDomainWhitelist(csv);
    public void SetupDomainBlacklist(string csv) => _worker.SetupDomainBlacklist(csv);
    public void SetupPageLoadJavascript(string source) => _worker.SetupPageLoadJavascript(source);
    public void SetupAllowScrolling(bool flag) => _worker.SetupAllowScrolling(flag);
    public void SetupAllowZooming(bool flag) => _worker.SetupAllowZooming(flag);
    public string GetCurrentURL() => _worker.GetCurrentURL();

    // ---- Events of the web view ----

    public void HandleWebViewCallback(string? callbackName)
    {
        if (callbackName is not null && Enum.IsDefined(typeof(NativeWebViewCallbackKey), callbackName))
            CallbackHandler.Native.Invoke(Enum.Parse<NativeWebViewCallbackKey>(callbackName));
    }

    private void OnClose()
    {
        if (_disabledEventSystems is not null) SetEnabled(_disabledEventSystems, true);
        _disabledEventSystems = null;
        CallbackHandler.User.InvokeLast(NativeWebViewOptionType.CloseCallback);
    }

    private void OnTimeout()
    {
        ShowMessage("NO_INTERNET_POPUP_MSG");
        CallbackHandler.User.Invoke(NativeWebViewOptionType.TimeoutCallback);
    }

    internal static void ShowMessage(string textKey)
    {
        var dialog = new DialogBuilder
        {
            IsLocalized = true,
            MessageText = textKey,
            ConfirmButtonText = "CONFIRM_BUTTON_MSG",
            IsCloseButtonActive = false
        };
        dialog.ShowDialog();
    }

    private void OnPageLoad() => CallbackHandler.User.Invoke(NativeWebViewOptionType.PageLoadedCallback);

    public static void SetEnabled(IEnumerable<Component?> behaviours, bool isEnabled)
    {
        foreach (var behaviour in behaviours)
            if (behaviour != null) behaviour.Enabled = isEnabled;
    }
}
