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
        if (isNeeded) Run(step, component, component);
    }

    /// <summary>Each listener hears it, in their order, whatever befalls the others.</summary>
    public static void Tell(Action? listeners)
    {
        foreach (var listener in Delegate.EnumerateInvocationList(listeners)) Run(listener, listener.Target);
    }

    public static void Tell<T>(Action<T>? listeners, T value)
    {
        foreach (var listener in Delegate.EnumerateInvocationList(listeners)) Run(listener, value, listener.Target);
    }

    public static void Tell<TSender, T>(Action<TSender, T>? listeners, TSender sender, T value)
    {
        foreach (var listener in Delegate.EnumerateInvocationList(listeners))
            try
            {
                listener(sender, value);
            }
            catch (Exception e)
            {
                Log.Exception(e, listener.Target);
            }
    }
}
