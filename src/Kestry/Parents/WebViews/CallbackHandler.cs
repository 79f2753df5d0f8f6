namespace Kestry.WebViews;

/// <summary>Stores callbacks for the events of a web view. Each key can have only one callback.</summary>
public sealed class CallbackHandler<T> where T : notnull
{
    private readonly Dictionary<T, Action> _callbacks = [];

    /// <summary>Throws if the key already has a callback.</summary>
    public void Register(T key, Action callback) => _callbacks.Add(key, callback);
    public void Unregister(T key) => _callbacks.Remove(key);
    public void Invoke(T key) => Guard.Raise(_callbacks.GetValueOrDefault(key));
    public void Clear() => _callbacks.Clear();

    /// <summary>
    /// Removes the callbacks of all keys, and then calls the callback of this key, so that it can register new ones.
    /// </summary>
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
