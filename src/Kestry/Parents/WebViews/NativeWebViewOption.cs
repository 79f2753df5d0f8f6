namespace Kestry.WebViews;

public enum NativeWebViewOptionType
{
    CloseCallback, TimeoutCallback, PageLoadedCallback, Javascript, IsScrollable, IsZoomable
}

/// <summary>
/// The events that a web view reports to <see cref="NativeWebViewManager.HandleWebViewCallback"/> by name.
/// </summary>
public enum NativeWebViewCallbackKey { Close, Timeout, PageLoad }

/// <summary>An option for opening a web page: a setting, a script, or a callback for an event.</summary>
/// <remarks>Only callbacks have an effect, because pages open in the default browser.</remarks>
public sealed class NativeWebViewOption
{
    private NativeWebViewOption(NativeWebViewOptionType type, object? value) =>
        (OptionType, OptionValue) = (type, value);

    public NativeWebViewOptionType OptionType { get; }
    public object? OptionValue { get; }

    public static NativeWebViewOption OnClose(Action? callback) => new(NativeWebViewOptionType.CloseCallback, callback);
    public static NativeWebViewOption OnTimeout(Action? callback) =>
        new(NativeWebViewOptionType.TimeoutCallback, callback);
    public static NativeWebViewOption OnPageLoad(Action? callback) =>
        new(NativeWebViewOptionType.PageLoadedCallback, callback);
    public static NativeWebViewOption Javascript(string? source) => new(NativeWebViewOptionType.Javascript, source);
    public static NativeWebViewOption SetScrollable(bool flag) => new(NativeWebViewOptionType.IsScrollable, flag);
    public static NativeWebViewOption SetZoomable(bool flag) => new(NativeWebViewOptionType.IsZoomable, flag);

    public T? OptionAs<T>() => (T?)OptionValue;
    public static implicit operator NativeWebViewOptionType(NativeWebViewOption option) => option.OptionType;
}
