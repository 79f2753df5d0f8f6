using System.Collections.Concurrent;
using System.Threading;
using System.Threading.Tasks;

namespace Engine;

/// <summary>
/// Runs the game frame by frame. <see cref="Step"/> runs everything that belongs to a frame, with and without a window.
/// </summary>
public static class FrameLoop
{
    private static readonly ConcurrentQueue<Action> s_posted = new();
    /// <summary>Callbacks of finished background work, in the order in which they will be called.</summary>
    private static readonly PriorityQueue<Action, int> s_finished = new();
    private static readonly List<Work> s_running = [];
    private static readonly PriorityQueue<Action, (int, int)> s_waiting = new();
    private static readonly Queue<Action> s_atEnd = new();
    private static Thread s_mainThread = Thread.CurrentThread;
    private static LoopTree s_tree = CreateDefault();
    private static float s_stepSeconds;
    private static int s_startedCount, s_finishedCount, s_generation;

    /// <summary>Number of the current frame.</summary>
    /// <remarks>The first frame has number 0, so "every tenth frame" includes it.</remarks>
    public static int FrameCount { get; private set; } = -1;

    /// <summary>The maximum frame rate in frames per second; -1 uses that of the display.</summary>
    public static int TargetFrameRate { get; set; } = -1;

    /// <summary>
    /// Makes each frame wait until all file access and decoding in the background has finished. For tests.
    /// </summary>
    /// <remarks>
    /// A test can simulate ten seconds within a few milliseconds. Without waiting, timeouts would expire before a file
    /// is loaded.
    /// </remarks>
    public static bool WaitsForWork { get; set; }

    /// <summary>
    /// Maximum time per frame for handling what other threads have loaded. The rest waits for the next frame.
    /// </summary>
    /// <remarks>
    /// With a low limit, the frame rate stays smooth. With a high limit, loading screens are shorter.
    /// </remarks>
    public static float LoadingMilliseconds { get; set; } = 10;

    /// <summary>Renders the frame, after layout and before the end of the frame.</summary>
    /// <remarks>Null without a window, as in most tests.</remarks>
    public static Action? Draw { get; set; }

    public static bool IsMainThread => Thread.CurrentThread == s_mainThread;

    public static LoopTree GetCurrent() => s_tree;

    /// <summary>Replaces the methods that run in each frame.</summary>
    /// <remarks>If this is called during a frame, the change takes effect in the next frame.</remarks>
    public static void Set(LoopTree changed) => s_tree = changed;

    public static void Step(float seconds)
    {
        FrameCount++;
        s_stepSeconds = seconds;
        foreach (var phase in s_tree.Phases)
            foreach (var entry in phase.Entries)
            {
                try
                {
                    entry.Call();
                }
                catch (Exception e)
                {
                    Log.Exception(e, entry.Key);
                }
            }
    }

    private static LoopTree CreateDefault() => new(
    [
        new(typeof(Phase.Begin),
        [
            new(typeof(Clock), static () => Clock.Advance(s_stepSeconds)),
            new(typeof(Input), Input.Step),
            new(typeof(FrameLoop), DeliverWork)
        ]),
        new(typeof(Phase.Physics), [new(typeof(Physics), Physics.RunSteps)]),
        new(typeof(Phase.Update),
        [
            new(typeof(Component), Updates.RunStarts),
            new(typeof(Updates), Updates.RunUpdates),
            new(typeof(EventSystem), EventSystem.Step),
            new(typeof(TaskRunner), TaskRunner.RunDue),
            new(typeof(Tweens), Tweens.Step)
        ]),
        new(typeof(Phase.Animation),
        [
            new(typeof(Animator), Animator.EvaluateAll),
            new(typeof(ClipPlayer), ClipPlayer.EvaluateAll),
            new(typeof(Director), Director.EvaluateAll)
        ]),
        new(typeof(Phase.LateUpdate), [new(typeof(Updates), Updates.RunLateUpdates), new(typeof(Tweens), Tweens.StepLate)]),
        new(typeof(Phase.PostLateUpdate), [new(typeof(VirtualCamera), VirtualCamera.StepAll), new(typeof(KeepInSight), KeepInSight.StepAll), new(typeof(CullingGroup), CullingGroup.Step), new(typeof(AudioOutput), AudioOutput.Step)]),
        new(typeof(Phase.Rendering),
        [
            new(typeof(Canvas), Canvas.Step),
            new(typeof(Gui), Gui.Step),
            new(typeof(FrameLoop), static () => Guard.Raise(Draw))
        ]),
        new(typeof(Phase.End),
        [
            new(typeof(TaskRunner), TaskRunner.RunEndOfFrame),
            new(typeof(Objects), Objects.DestroyDue),
            new(typeof(Scene), RunAtEnd),
            new(typeof(Scribe), Scribe.Step)
        ])
    ]);

    // ---- Other threads ----

    /// <summary>Runs a callback on the main thread at the start of a frame. Can be called on any thread.</summary>
    public static void Post(Action callback) => s_posted.Enqueue(callback);

    /// <summary>
    /// Runs a function on another thread, and passes its result to a callback on the main thread at the start of a
    /// later frame.
    /// </summary>
    /// <param name="priority">Functions with a higher priority get a thread first.</param>
    public static void Work<T>(Func<T> function, Action<T> done, Action<Exception>? failed = null, int priority = 0)
    {
        var work = new Work();
        int startedIn = s_generation, number = Interlocked.Increment(ref s_startedCount);
        lock (s_running)
        {
            s_running.Add(work);
            s_waiting.Enqueue(Run, (-Math.Max(priority, -int.MaxValue), number));
        }
        ThreadPool.UnsafeQueueUserWorkItem(static _ =>
        {
            Action next;
            lock (s_running) next = s_waiting.Dequeue();
            next();
        }, null);

        void Run()
        {
            try
            {
                var result = function();
                // Callbacks are called in the order in which the work ends. In tests, the order in which it began
                // counts, so that each run is the same.
                if (startedIn == s_generation)
                    lock (s_finished) s_finished.Enqueue(() => done(result), WaitsForWork ? number : s_finishedCount++);
            }
            catch (Exception e)
            {
                if (startedIn == s_generation) Post(() => (failed ?? (error => Log.Exception(error)))(e));
            }
            finally
            {
                lock (s_running) s_running.Remove(work);
                work.Ended.Set();
            }
        }
    }

    /// <summary>Passes the result of a task to a callback on the main thread, at the start of a later frame.</summary>
    /// <remarks>
    /// The task may never end, for example if a web server does not respond, so the game does not wait for it. Only in
    /// tests, while <see cref="WaitsForWork"/> is true, the next frame waits for up to a minute.
    /// </remarks>
    public static void Await<T>(Task<T> task, Action<T> done, Action<Exception> failed)
    {
        var work = new Work { EndsSurely = false };
        int startedIn = s_generation;
        lock (s_running) s_running.Add(work);
        task.ContinueWith(completed =>
        {
            if (startedIn != s_generation) return;
            if (completed.IsCompletedSuccessfully) Post(() => done(completed.Result));
            else Post(() => failed(completed.Exception?.InnerException ?? new OperationCanceledException()));
            lock (s_running) s_running.Remove(work);
            work.Ended.Set();
        }, CancellationToken.None, TaskContinuationOptions.ExecuteSynchronously, TaskScheduler.Default);
    }

    /// <summary>Runs a callback once, at the end of this frame, or of the next one if no frame is running.</summary>
    internal static void AtEndOfFrame(Action call) => s_atEnd.Enqueue(call);

    private static void RunAtEnd()
    {
        for (int count = s_atEnd.Count; count > 0; count--) Guard.Run(s_atEnd.Dequeue());
    }

    private static void DeliverWork()
    {
        if (WaitsForWork) WaitForAll();
        for (int count = s_posted.Count; count > 0 && s_posted.TryDequeue(out var call); count--) Guard.Run(call);
        double end = Clock.RealTime + LoadingMilliseconds / 1000;
        for (int count = s_finished.Count; count > 0 && TakeFinished(out var call); count--)
        {
            Guard.Run(call);
            if (!WaitsForWork && Clock.RealTime > end) break;
        }
    }

    /// <summary>
    /// Blocks until a condition is met. Meanwhile, runs the callbacks that receive results from other threads, because
    /// the condition depends on these results.
    /// </summary>
    internal static void DeliverUntil(Func<bool> isMet)
    {
        while (!isMet())
        {
            if (WaitsForWork) WaitForAll();
            if (s_posted.TryDequeue(out var call) || TakeFinished(out call))
                Guard.Run(call);
            else if (FirstUnderWay() is { } work)
                WaitFor(work);
            else if (s_posted.IsEmpty && s_finished.Count == 0)
                throw new InvalidOperationException("Cannot wait for a result: no background work is running.");
        }
    }

    private static bool TakeFinished([System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out Action? call)
    {
        lock (s_finished) return s_finished.TryDequeue(out call, out _);
    }

    private static void WaitForAll()
    {
        while (FirstUnderWay() is { } work) WaitFor(work);
    }

    private static void WaitFor(Work work)
    {
        if (work.EndsSurely) work.Ended.Wait();
        else if (!work.Ended.Wait(TimeSpan.FromMinutes(1)))
            lock (s_running) s_running.Remove(work);
    }

    /// <summary>Returns background work that is still running, or null if there is none.</summary>
    private static Work? FirstUnderWay()
    {
        // Work that may never end comes last. Code that waits for a file must not be held up by a web server that does
        // not respond.
        lock (s_running) return s_running.Find(static work => work.EndsSurely) ?? s_running.FirstOrDefault();
    }

    /// <summary>Makes the calling thread the main thread. Continuations of async methods return to it.</summary>
    public static void BecomeMainThread()
    {
        s_mainThread = Thread.CurrentThread;
        SynchronizationContext.SetSynchronizationContext(new MainThreadContext());
    }

    internal static void Reset()
    {
        // Results of work that was started before the reset are ignored.
        s_generation++;
        Work[] unfinished;
        lock (s_running)
        {
            unfinished = [.. s_running];
            s_running.Clear();
        }
        foreach (var work in unfinished)
            // Waits for the end of the work, so that its errors are not logged after the reset.
            if (work.EndsSurely) work.Ended.Wait();
        s_posted.Clear();
        lock (s_finished) s_finished.Clear();
        s_atEnd.Clear();
        s_tree = CreateDefault();
        FrameCount = -1;
        TargetFrameRate = -1;
        LoadingMilliseconds = 10;
        Draw = null;
        BecomeMainThread();
    }

    private sealed class MainThreadContext : SynchronizationContext
    {
        public override void Post(SendOrPostCallback call, object? state) => FrameLoop.Post(() => call(state));
        public override void Send(SendOrPostCallback call, object? state)
        {
            if (IsMainThread)
                call(state);
            else
                throw new NotSupportedException("Blocking calls to the main thread are not supported. Use Post instead.");
        }
    }
}

internal sealed class Work
{
    public readonly ManualResetEventSlim Ended = new();
    /// <summary>True if the work is certain to end, so that the main thread can wait for it.</summary>
    public bool EndsSurely { get; init; } = true;
}
