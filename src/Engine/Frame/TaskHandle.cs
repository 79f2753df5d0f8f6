namespace Engine;

/// <summary>A running coroutine.</summary>
/// <remarks>Other coroutines can wait for it: they continue when it has ended or was stopped.</remarks>
public sealed class TaskHandle : IWait
{
    /// <summary>Without a limit, a coroutine that never waits for anything would keep the frame from ending.</summary>
    private const int MaxStepsPerFrame = 1000;

    private readonly Stack<IEnumerator> _enumerators = new();
    private readonly Component? _owner;
    private IEnumerator? _executing;
    private IWait? _awaited;
    private int _resumeFrame = -1;                          // the first frame in which the coroutine may continue

    internal TaskHandle(IEnumerator first, Component? owner)
    {
        _enumerators.Push(first);
        _owner = owner;
    }

    public bool IsDone { get; private set; }
    public bool KeepsWaiting => !IsDone;
    internal bool WaitsForEndOfFrame => ReferenceEquals(_awaited, Wait.EndOfFrame);

    public void Stop()
    {
        if (IsDone) return;
        IsDone = true;
        _owner?.Forget(this);
        while (_enumerators.TryPop(out var step))
            if (step is IDisposable left && !ReferenceEquals(step, _executing)) Guard.Run(left.Dispose, _owner);
    }

    private string Description =>
        _owner is null ? "A coroutine" : $"{_owner.GetType().Name} \"{_owner.Name}\": a coroutine";

    /// <summary>Runs the coroutine until it has to wait.</summary>
    internal void Advance()
    {
        if (IsDone || FrameLoop.FrameCount < _resumeFrame) return;
        using var clock = new Clock.Scope(_owner?.Object.UsesUnscaledTime ?? true);
        try
        {
            if (!WaitsForEndOfFrame && _awaited is { KeepsWaiting: true }) return;
            _awaited = null;
            for (int stepCount = 0; ; stepCount++)
            {
                if (stepCount == MaxStepsPerFrame)
                {
                    Log.WarnOnce($"{Description} ran {MaxStepsPerFrame} steps in a frame without waiting. A {nameof(Wait)}.{nameof(Wait.Seconds)} can only be used once: a loop has to create a new one each time");
                    break;
                }
                if (!_enumerators.TryPeek(out var current))
                {
                    Stop();
                    return;
                }
                _executing = current;
                bool hasMore = current.MoveNext();
                _executing = null;
                // The coroutine has stopped itself; Stop could not dispose the iterator, because it was still running.
                if (IsDone)
                {
                    (current as IDisposable)?.Dispose();
                    return;
                }
                if (!hasMore)
                    _enumerators.Pop();
                else if (current.Current is IEnumerable sequence and not (IWait or string))
                    _enumerators.Push(sequence.GetEnumerator());    // iterator methods can also return IEnumerable
                else if (current.Current is IEnumerator nested)
                    _enumerators.Push(nested);
                else if (current.Current is not IWait wait)
                {
                    if (current.Current is { } other)
                        Log.WarnOnce($"{Description} cannot wait for a {other.GetType().Name} and continues in the next frame: see {nameof(Wait)} for what it can yield");
                    break;
                }
                else if (ReferenceEquals(wait, Wait.EndOfFrame) || wait.KeepsWaiting)
                {
                    _awaited = wait;
                    return;
                }
            }
            _resumeFrame = FrameLoop.FrameCount + 1;
        }
        catch (Exception e)
        {
            Log.Exception(e, _owner);
            Stop();
        }
    }
}

/// <summary>A callback that is called repeatedly, at an interval in seconds.</summary>
internal sealed class Repeating(Action call, Deadline next, float interval, Component owner)
{
    public bool IsOver { get; set; }

    public void CallIfDue()
    {
        while (!IsOver && !owner.IsGone && (next = next.ToClock(owner.Object.UsesUnscaledTime)).HasPassed)
        {
            using var clock = new Clock.Scope(next.IsUnscaled);
            next = next with { Time = next.Time + Math.Max(interval, 1e-3f) };
            Guard.Run(call, owner);
        }
    }
}

/// <summary>Continues the coroutines and repeated callbacks of all components in each frame.</summary>
public static class TaskRunner
{
    private static readonly List<TaskHandle> s_running = [];
    private static readonly List<Repeating> s_repeating = [];

    /// <summary>Starts a coroutine without an owner, so no object can end it early.</summary>
    /// <remarks>It uses unscaled time, so it also runs while the game is paused.</remarks>
    public static TaskHandle Start(IEnumerator steps)
    {
        var task = new TaskHandle(steps, null);
        Begin(task);
        return task;
    }

    internal static void Begin(TaskHandle task)
    {
        task.Advance();
        if (!task.IsDone) s_running.Add(task);
    }

    internal static Repeating Repeat(Action call, float first, float interval, Component owner)
    {
        var made = new Repeating(call, Deadline.In(first, owner.Object.UsesUnscaledTime), interval, owner);
        s_repeating.Add(made);
        return made;
    }

    internal static void RunDue()
    {
        // Ignores coroutines that start during this loop, since their first step has already run.
        int count = s_running.Count;
        for (int i = 0; i < count; i++)
            if (!s_running[i].WaitsForEndOfFrame) s_running[i].Advance();
        // Ignores callbacks that are added during this loop; otherwise, it might never end.
        count = s_repeating.Count;
        for (int i = 0; i < count; i++) s_repeating[i].CallIfDue();
        s_running.RemoveAll(static task => task.IsDone);
        s_repeating.RemoveAll(static call => call.IsOver);
    }

    internal static void RunEndOfFrame()
    {
        int count = s_running.Count;
        for (int i = 0; i < count; i++)
            if (s_running[i].WaitsForEndOfFrame) s_running[i].Advance();
    }

    internal static void Reset()
    {
        s_running.Clear();
        s_repeating.Clear();
    }
}
