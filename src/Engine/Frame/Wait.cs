namespace Engine;

/// <summary>Something that a coroutine can wait for: an operation, another coroutine, a condition.</summary>
/// <remarks>Checked once per frame.</remarks>
public interface IWait
{
    /// <summary>
    /// False as soon as the coroutine can continue. For an object from <see cref="Wait.Seconds"/>, this stays false
    /// after the time has passed, so each of these objects can be used only once.
    /// </summary>
    bool KeepsWaiting { get; }
}

/// <summary>
/// What a coroutine can return with <c>yield return</c>: null (continue in the next frame), a member of this class, any
/// other <see cref="IWait"/>, or an iterator with further steps.
/// </summary>
public static class Wait
{
    /// <summary>Continues after the frame was drawn.</summary>
    /// <remarks><see cref="TaskHandle"/> recognizes this object and never checks its condition.</remarks>
    public static readonly IWait EndOfFrame = new Until(static () => false);

    /// <summary>Waits in scaled time, or in unscaled time if the component that owns the coroutine uses it.</summary>
    public static IWait Seconds(float seconds) => new Pause(seconds, isUnscaled: false);
    public static IWait UnscaledSeconds(float seconds) => new Pause(seconds, isUnscaled: true);
    public static IWait While(Func<bool> condition) => new Until(condition);
    /// <summary>Waits until the condition is true.</summary>
    public static IWait For(Func<bool> condition) => new Until(() => !condition());

    private sealed class Until(Func<bool> keepsWaiting) : IWait
    {
        public bool KeepsWaiting => keepsWaiting();
    }

    private sealed class Pause(float seconds, bool isUnscaled) : IWait
    {
        private Deadline? _end;

        public bool KeepsWaiting
        {
            get
            {
                bool usesUnscaledTime = isUnscaled || Clock.UsesUnscaledTime;
                _end = _end?.ToClock(usesUnscaledTime) ?? Deadline.In(seconds, usesUnscaledTime);
                return !_end.Value.HasPassed;
            }
        }
    }
}
