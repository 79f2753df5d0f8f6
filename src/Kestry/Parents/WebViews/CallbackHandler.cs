namespace Kestry.WebViews;

/// <summary>One callback for each key.</summary>
public sealed class CallbackHandler<T> where T : notnull
{
    private readonly Dictionary<T, Action> _callbacks = [];

    /// <summary>The key must be free.</summary>
    public void Register(T key, Action callback) => _callbacks.Add(key, callback);
    public void Unregister(T key) => _callbacks.Remove(key);
    public void Invoke(T key) => Guard.Raise(_callbacks.GetValueOrDefault(key));
    public void Clear() => _callbacks.Clear();

    /// <summary>All are forgotten before it is called: it may register others.</summary>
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

    /// <summary>What the manager itself does about a report.</summary>
    public static CallbackHandler<NativeWebViewCallbackKey> Native { get; } = new();
    /// <summary>What those want to hear who opened the page.</summary>
    public static CallbackHandler<NativeWebViewOptionType> User { get; } = new();
}
