namespace Kestry.WebViews;

public enum NativeWebViewOptionType { CloseCallback, TimeoutCallback, PageLoadedCallback, Javascript, IsScrollable, IsZoomable }

/// <summary>The events of a web view.</summary>
public enum NativeWebViewCallbackKey { Close, Timeout, PageLoad }

/// <summary>An option for a page that is opened in a web view.</summary>
public sealed class NativeWebViewOption
{
    public NativeWebViewOptionType OptionType { get; }
    public object? OptionValue { get; }

    private NativeWebViewOption(NativeWebViewOptionType type, object? value) => (OptionType, OptionValue) = (type, value);

    public static NativeWebViewOption OnClose(Action? callback) => new(NativeWebViewOptionType.CloseCallback, callback);
    public static NativeWebViewOption OnTimeout(Action? callback) => new(NativeWebViewOptionType.TimeoutCallback, callback);
    public static NativeWebViewOption OnPageLoad(Action? callback) => new(NativeWebViewOptionType.PageLoadedCallback, callback);
    public static NativeWebViewOption Javascript(string? source) => new(NativeWebViewOptionType.Javascript, source);
    public static NativeWebViewOption SetScrollable(bool flag) => new(NativeWebViewOptionType.IsScrollable, flag);
    public static NativeWebViewOption SetZoomable(bool flag) => new(NativeWebViewOptionType.IsZoomable, flag);

    public T? OptionAs<T>() => (T?)OptionValue;
    public static implicit operator NativeWebViewOptionType(NativeWebViewOption option) => option.OptionType;
}
