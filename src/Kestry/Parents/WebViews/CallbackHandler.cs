namespace Kestry.WebViews;

/// <summary>Stores one callback per key.</summary>
public sealed class CallbackHandler<T> where T : notnull
{
    private readonly Dictionary<T, Action> _callbacks = [];

    /// <summary>Throws if the key already has a callback.</summary>
    public void Register(T key, Action callback) => _callbacks.Add(key, callback);
    public void Unregister(T key) => _callbacks.Remove(key);
    public void Invoke(T key) => Guard.Raise(_callbacks.GetValueOrDefault(key));
    public void Clear() => _callbacks.Clear();

    /// <summary>Calls the callback for this key. All callbacks are removed before the call, so that the called code can register new ones.</summary>
    public void InvokeLast(T key)
    {
        var last = _callbacks.GetValueOrDefault(key);
        Clear();
        Guard.Raise(last);
    }
}

public static class CallbackHandler
{
    static CallbackHandler() => Statics.Resetting += static () =>
    {
        Native.Clear();
        User.Clear();
    };

    /// <summary>Callbacks with which <see cref="NativeWebViewManager"/> handles the events of a web view.</summary>
    public static CallbackHandler<NativeWebViewCallbackKey> Native { get; } = new();
    /// <summary>Callbacks of the code that opened the page.</summary>
    public static CallbackHandler<NativeWebViewOptionType> User { get; } = new();
}
