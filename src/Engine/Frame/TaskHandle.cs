namespace Engine;

/// <summary>A sequence of steps under way. Waiting for it in another task ends with its last step and also when it is stopped.</summary>
public sealed class TaskHandle : IWait
{
    /// <summary>Steps in a frame. A task that comes to nothing that holds it up would never let the frame end.</summary>
    private const int MostAtOnce = 1000;

    private readonly Stack<IEnumerator> steps = new();
    private readonly Component? owner;
    private IEnumerator? running;
    private IWait? waitsFor;
    private int notBefore = -1;                             // the frame in which it may go on

    public bool IsDone { get; private set; }
    public bool KeepsWaiting => !IsDone;
    internal bool WaitsForEndOfFrame => ReferenceEquals(waitsFor, Wait.EndOfFrame);

    internal TaskHandle(IEnumerator first, Component? owner)
    {
        steps.Push(first);
        this.owner = owner;
    }

    public void Stop()
    {
        if (IsDone) return;
        IsDone = true;
        owner?.Forget(this);
        while (steps.TryPop(out var step))
            if (step is IDisposable left && !ReferenceEquals(step, running)) Guard.Run(left.Dispose, owner);
    }

    private string Whose => owner is null ? "A task" : $"{owner.GetType().Name} \"{owner.Name}\": a task";

    /// <summary>Goes on as far as it can now.</summary>
    internal void Advance()
    {
        if (IsDone || FrameLoop.FrameCount < notBefore) return;
        using var turn = new Clock.Scope(owner?.Object.UsesUnscaledTime ?? true);
        try
        {
            if (!WaitsForEndOfFrame && waitsFor is { KeepsWaiting: true }) return;
            waitsFor = null;
            for (int taken = 0; ; taken++)
            {
                if (taken == MostAtOnce)
                {
                    Log.WarnOnce($"{Whose} took {MostAtOnce} steps in a frame, since nothing holds it up. A {nameof(Wait)}.{nameof(Wait.Seconds)} does so once: a loop needs a new one each time");
                    break;
                }
                if (!steps.TryPeek(out var current))
                {
                    Stop();
                    return;
                }
                running = current;
                bool goesOn = current.MoveNext();
                running = null;
                if (IsDone)                                 // it stopped itself in this step, and could not be tidied up while it ran
                {
                    (current as IDisposable)?.Dispose();
                    return;
                }
                if (!goesOn) steps.Pop();
                else if (current.Current is IEnumerable many and not (IWait or string)) steps.Push(many.GetEnumerator());       // as a method may call its steps, too
                else if (current.Current is IEnumerator nested) steps.Push(nested);
                else if (current.Current is not IWait wait)
                {
                    if (current.Current is { } other) Log.WarnOnce($"{Whose} cannot wait for a {other.GetType().Name}, and goes on in the next frame: see {nameof(Wait)} for what it can");
                    break;
                }
                else if (ReferenceEquals(wait, Wait.EndOfFrame) || wait.KeepsWaiting)
                {
                    waitsFor = wait;
                    return;
                }
            }
            notBefore = FrameLoop.FrameCount + 1;
        }
        catch (Exception e)
        {
            Log.Exception(e, owner);
            Stop();
        }
    }
}

/// <summary>A call that comes again and again.</summary>
internal sealed class Repeating(Action call, Deadline next, float interval, Component owner)
{
    public bool IsOver { get; set; }

    public void CallIfDue()
    {
        while (!IsOver && !owner.IsGone && (next = next.ToClock(owner.Object.UsesUnscaledTime)).HasPassed)
        {
            using var turn = new Clock.Scope(next.IsUnscaled);
            next = next with { Time = next.Time + Math.Max(interval, 1e-3f) };
            Guard.Run(call, owner);
        }
    }
}

/// <summary>Carries the tasks of all components through the frames.</summary>
public static class TaskRunner
{
    private static readonly List<TaskHandle> running = [];
    private static readonly List<Repeating> repeating = [];

    /// <summary>A task that belongs to nobody and ends only with its last step, also while the world stands still.</summary>
    public static TaskHandle Start(IEnumerator steps)
    {
        var task = new TaskHandle(steps, null);
        Begin(task);
        return task;
    }

    internal static void Begin(TaskHandle task)
    {
        task.Advance();
        if (!task.IsDone) running.Add(task);
    }

    internal static Repeating Repeat(Action call, float first, float interval, Component owner)
    {
        var made = new Repeating(call, Deadline.In(first, owner.Object.UsesUnscaledTime), interval, owner);
        repeating.Add(made);
        return made;
    }

    internal static void RunDue()
    {
        int count = running.Count;                          // those begun meanwhile have had their step
        for (int i = 0; i < count; i++)
            if (!running[i].WaitsForEndOfFrame) running[i].Advance();
        count = repeating.Count;                            // one that begins itself anew would never let the frame end
        for (int i = 0; i < count; i++) repeating[i].CallIfDue();
        running.RemoveAll(static task => task.IsDone);
        repeating.RemoveAll(static call => call.IsOver);
    }

    internal static void RunEndOfFrame()
    {
        int count = running.Count;
        for (int i = 0; i < count; i++)
            if (running[i].WaitsForEndOfFrame) running[i].Advance();
    }

    internal static void Reset()
    {
        running.Clear();
        repeating.Clear();
    }
}
