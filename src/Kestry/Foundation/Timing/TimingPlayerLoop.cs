namespace Kestry.Timing;

/// <summary>Updates all timers of type <see cref="AutoTimer"/> once per frame, before all other updates.</summary>
public static class TimingPlayerLoop
{
    private static Action? s_updated;
    private static bool s_isInstalled;

    static TimingPlayerLoop() => Statics.Resetting += static () =>
    {
        s_updated = null;
        s_isInstalled = false;
    };

    /// <summary>Subscribing a handler again does not add it twice, but moves it to the end.</summary>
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
        if (s_isInstalled) return;
        s_isInstalled = true;
        var loop = FrameLoop.GetCurrent();
        var update = loop[typeof(Phase.Update)];
        FrameLoop.Set(loop.With(update.With([new LoopEntry(typeof(TimingPlayerLoop), Run), .. update.Entries])));
    }

    private static void Run() => Guard.Raise(s_updated);
}
