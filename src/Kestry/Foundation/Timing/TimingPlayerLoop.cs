namespace Kestry.Timing;

/// <summary>Moves the timers that nobody calls.</summary>
public static class TimingPlayerLoop
{
    private static Action? s_updated;
    private static bool isInstalled;

    static TimingPlayerLoop() => Statics.Resetting += static () =>
    {
        s_updated = null;
        isInstalled = false;
    };

    /// <summary>A handler is held once; subscribing it again moves it to the end.</summary>
    public static event Action Updated
    {
        add
        {
            Install();
            s_updated = s_updated - value + value;
        }
        remove => s_updated -= value;
    }

    private static void Install()
    {
        if (isInstalled) return;
        isInstalled = true;
        var loop = FrameLoop.GetCurrent();
        var update = loop[typeof(Phase.Update)];
        FrameLoop.Set(loop.With(update.With([new LoopEntry(typeof(TimingPlayerLoop), Run), .. update.Entries])));
    }

    private static void Run() => Guard.Raise(s_updated);
}
