namespace Engine;

/// <summary>Something that a task can wait for: a loading under way, another task, a condition. Asked once a frame.</summary>
public interface IWait
{
    /// <summary>False lets the task go on. A wait may be used again: one that is over holds nobody up.</summary>
    bool KeepsWaiting { get; }
}

/// <summary>
/// What a task may give back with "yield return": null (go on in the next frame), one of these, any other <see cref="IWait"/>, or a
/// sequence of further steps.
/// </summary>
public static class Wait
{
    public static readonly IWait EndOfFrame = new Until(static () => false);

    /// <summary>On the time of whose task it is.</summary>
    public static IWait Seconds(float seconds) => new Pause(seconds, isReal: false);
    public static IWait UnscaledSeconds(float seconds) => new Pause(seconds, isReal: true);
    public static IWait While(Func<bool> isSo) => new Until(isSo);
    public static IWait For(Func<bool> isSo) => new Until(() => !isSo());

    private sealed class Until(Func<bool> waits) : IWait
    {
        public bool KeepsWaiting => waits();
    }

    private sealed class Pause(float seconds, bool isReal) : IWait
    {
        private Deadline? end;

        public bool KeepsWaiting
        {
            get
            {
                bool onReal = isReal || Clock.UsesUnscaledTime;
                end = end?.ToClock(onReal) ?? Deadline.In(seconds, onReal);
                return !end.Value.HasPassed;
            }
        }
    }
}
