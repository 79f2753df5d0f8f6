namespace Engine;

/// <summary>An error in one step is logged and never keeps the others from theirs.</summary>
internal static class Guard
{
    public static void Run(bool isNeeded, Component component, Action<Component> step)
    {
        if (!isNeeded) return;
        try
        {
            step(component);
        }
        catch (Exception e)
        {
            Log.Exception(e, component);
        }
    }

    public static void Run(Action call, object? context = null)
    {
        try
        {
            call();
        }
        catch (Exception e)
        {
            Log.Exception(e, context);
        }
    }
}
