namespace Engine;

/// <summary>
/// Resets static state before each test. A type with static state subscribes its own reset method in its static
/// constructor:
/// <c>static Purse() => Statics.Resetting += Reset;</c>.
/// </summary>
public static class Statics
{
    public static event Action? Resetting;

    /// <summary>
    /// Restores the state that the program has at its start. Remaining objects are dropped without calls of
    /// <c>OnDisabled</c> and <c>OnDestroyed</c>.
    /// </summary>
    public static void Reset()
    {
        // First, because new scenes store the time at which they were created.
        Clock.Reset();
        Updates.Reset();
        TaskRunner.Reset();
        Objects.Reset();
        Scene.Reset();
        FrameLoop.Reset();
        Log.Reset();
        foreach (Action reset in Resetting?.GetInvocationList() ?? []) reset();
    }
}
