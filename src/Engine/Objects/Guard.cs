namespace Engine;

/// <summary>Logs exceptions, so that an error in one method does not keep others from running.</summary>
public static class Guard
{
    /// <summary>Returns false if the method threw an exception.</summary>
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

    internal static void Run(bool isNeeded, Component component, Action<Component> callback)
    {
        if (!isNeeded) return;
        // Lets Clock.Delta return scaled or unscaled time, depending on the component.
        using var clock = new Clock.Scope(component);
        Run(callback, component, component);
    }

    /// <summary>Calls all handlers of an event in their order, even if some of them fail.</summary>
    /// <remarks>Has to be fast without handlers: thousands of bones raise an event in each frame.</remarks>
    public static void Raise(Action? handlers)
    {
        if (handlers is not null) RunAll(handlers);
    }

    private static void RunAll(Action handlers)
    {
        foreach (var handler in Delegate.EnumerateInvocationList(handlers)) Run(handler, handler.Target);
    }

    public static void Raise<T>(Action<T>? handlers, T value)
    {
        foreach (var handler in Delegate.EnumerateInvocationList(handlers)) Run(handler, value, handler.Target);
    }

    public static void Raise<T1, T2>(Action<T1, T2>? handlers, T1 first, T2 second)
    {
        foreach (var handler in Delegate.EnumerateInvocationList(handlers))
            Run(static args => args.handler(args.first, args.second), (handler, first, second), handler.Target);
    }

    public static void Raise<T1, T2, T3>(Action<T1, T2, T3>? handlers, T1 first, T2 second, T3 third)
    {
        foreach (var handler in Delegate.EnumerateInvocationList(handlers))
        {
            var call = (handler, first, second, third);
            Run(static args => args.handler(args.first, args.second, args.third), call, handler.Target);
        }
    }

    /// <summary>
    /// Raises an event whose delegate type is not an <see cref="Action"/>. Each handler is passed to
    /// <paramref name="call"/>, which has to invoke it with the arguments of the event.
    /// </summary>
    public static void CallEach<TListener>(TListener? handlers, Action<TListener> call) where TListener : Delegate
    {
        foreach (var handler in Delegate.EnumerateInvocationList(handlers)) Run(call, handler, handler.Target);
    }

    /// <summary>Calls a method of each object in a list.</summary>
    /// <remarks>Objects that are added to the list during these calls are not called.</remarks>
    public static void CallEach<TListener>(IEnumerable<TListener?> listeners, Action<TListener> call)
        where TListener : class
    {
        foreach (var listener in listeners.ToArray())
            if (!EngineObject.IsMissing(listener)) Run(call, listener, listener);
    }
}
