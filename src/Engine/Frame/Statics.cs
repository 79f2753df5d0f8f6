namespace Engine;

/// <summary>
/// What lives as long as the process must begin anew before each test. Whoever keeps something static adds its own reset where it is made:
/// "static Purse() => Statics.Resetting += Reset;".
/// </summary>
public static class Statics
{
    public static event Action? Resetting;

    /// <summary>The world as it was before the program began. What still stands is dropped without its last steps.</summary>
    public static void Reset()
    {
        Updates.Reset();
        TaskRunner.Reset();
        Objects.Reset();
        Scene.Reset();
        Clock.Reset();
        FrameLoop.Reset();
        Log.Reset();
        foreach (Action reset in Resetting?.GetInvocationList() ?? []) reset();
    }
}
