namespace Engine;

/// <summary>An error in one step is logged and never keeps the others from theirs.</summary>
public static class Guard
{
    /// <summary>False when it failed.</summary>
    public static bool Run(Action call, object? context = null)
    {
        try
        {
            call();
            return true;
        }
        catch (Exception e)
        {
            Log.Exception(e, context);
            return false;
        }
    }

    public static bool Run<T>(Action<T> call, T value, object? context = null)
    {
        try
        {
            call(value);
            return true;
        }
        catch (Exception e)
        {
            Log.Exception(e, context);
            return false;
        }
    }

    internal static void Run(bool isNeeded, Component component, Action<Component> step)
    {
        if (!isNeeded) return;
        using var turn = new Clock.Scope(component);
        Run(step, component, component);
    }

    /// <summary>Each listener hears it, in their order, whatever befalls the others.</summary>
    public static void Raise(Action? listeners)
    {
        foreach (var listener in Delegate.EnumerateInvocationList(listeners)) Run(listener, listener.Target);
    }

    public static void Raise<T>(Action<T>? listeners, T value)
    {
        foreach (var listener in Delegate.EnumerateInvocationList(listeners)) Run(listener, value, listener.Target);
    }

    public static void Raise<T1, T2>(Action<T1, T2>? listeners, T1 first, T2 second)
    {
        foreach (var listener in Delegate.EnumerateInvocationList(listeners))
            Run(static told => told.listener(told.first, told.second), (listener, first, second), listener.Target);
    }

    public static void Raise<T1, T2, T3>(Action<T1, T2, T3>? listeners, T1 first, T2 second, T3 third)
    {
        foreach (var listener in Delegate.EnumerateInvocationList(listeners))
            Run(static told => told.listener(told.first, told.second, told.third), (listener, first, second, third), listener.Target);
    }

    /// <summary>For listeners of a type of their own, each of which is called as you say.</summary>
    public static void CallEach<TListener>(TListener? listeners, Action<TListener> call) where TListener : Delegate
    {
        foreach (var listener in Delegate.EnumerateInvocationList(listeners)) Run(call, listener, listener.Target);
    }

    /// <summary>Those of a list that are there now. Who joins meanwhile hears of the next.</summary>
    public static void CallEach<TListener>(IEnumerable<TListener?> listeners, Action<TListener> call) where TListener : class
    {
        foreach (var listener in listeners.ToArray())
            if (!EngineObject.IsMissing(listener)) Run(call, listener, listener);
    }
}
