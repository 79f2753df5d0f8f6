using System.Collections.Concurrent;
using System.Threading;
using System.Threading.Tasks;

namespace Engine;

/// <summary>
/// A frame is a function: <see cref="Step"/> runs all there is to run, the same way with and without a window.
/// </summary>
public static class FrameLoop
{
    private static readonly ConcurrentQueue<Action> posted = new();
    /// <summary>Results in the order in which they came. Frames that wait for work take them in the order in which it was begun: the same each time.</summary>
    private static readonly PriorityQueue<Action, int> finished = new();
    private static readonly List<Work> underWay = [];
    private static readonly PriorityQueue<Action, (int, int)> waiting = new();
    private static readonly Queue<Action> atEnd = new();
    private static Thread mainThread = Thread.CurrentThread;
    private static LoopTree tree = Usual();
    private static float stepSeconds;
    private static int order, arrivals, world;

    /// <summary>Frames begun so far. During the first frame it is 0, so "every tenth frame" begins with the first.</summary>
    public static int FrameCount { get; private set; } = -1;

    /// <summary>Frames a second that the program should keep to; -1 leaves it to the display.</summary>
    public static int TargetFrameRate { get; set; } = -1;

    /// <summary>
    /// Each frame first waits for the files and decoding under way, so that handed-out work always ends on the next frame. Without it
    /// a test that plays ten seconds in a few milliseconds would run into every time-out.
    /// </summary>
    public static bool WaitsForWork { get; set; }

    /// <summary>
    /// How long a frame may take in what other threads have loaded; the rest waits for the next one. Little keeps the picture smooth, much
    /// loads quickly behind a loading screen.
    /// </summary>
    public static float LoadingMilliseconds { get; set; } = 10;

    /// <summary>What shows the picture, called between layout and the end of the frame. Nobody does in a test.</summary>
    public static Action? Draw { get; set; }

    public static bool IsMainThread => Thread.CurrentThread == mainThread;

    public static LoopTree GetCurrent() => tree;

    /// <summary>Counts from the next frame on, when called within one.</summary>
    public static void Set(LoopTree changed) => tree = changed;

    public static void Step(float seconds)
    {
        FrameCount++;
        stepSeconds = seconds;
        foreach (var phase in tree.Phases)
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

    private static LoopTree Usual() => new(
    [
        new(typeof(Phase.Begin),
        [
            new(typeof(Clock), static () => Clock.Advance(stepSeconds)),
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
        new(typeof(Phase.PostLateUpdate), [new(typeof(VirtualCamera), VirtualCamera.StepAll), new(typeof(CullingGroup), CullingGroup.Step), new(typeof(AudioOutput), AudioOutput.Step)]),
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

    /// <summary>Runs a call on the main thread at the start of a frame. Any thread may ask.</summary>
    public static void Post(Action onMainThread) => posted.Enqueue(onMainThread);

    /// <summary>
    /// Does work on another thread and hands its result in at the start of a later frame, never within this call. Of what waits for a thread,
    /// the highest priority comes first.
    /// </summary>
    public static void Work<T>(Func<T> elsewhere, Action<T> done, Action<Exception>? failed = null, int priority = 0)
    {
        var work = new Work();
        int begunIn = world, place = Interlocked.Increment(ref order);
        lock (underWay)
        {
            underWay.Add(work);
            waiting.Enqueue(Run, (-Math.Max(priority, -int.MaxValue), place));
        }
        ThreadPool.UnsafeQueueUserWorkItem(static _ =>
        {
            Action next;
            lock (underWay) next = waiting.Dequeue();
            next();
        }, null);

        void Run()
        {
            try
            {
                var result = elsewhere();
                if (begunIn == world)
                    lock (finished) finished.Enqueue(() => done(result), WaitsForWork ? place : arrivals++);
            }
            catch (Exception e)
            {
                if (begunIn == world) Post(() => (failed ?? (error => Log.Exception(error)))(e));
            }
            finally
            {
                lock (underWay) underWay.Remove(work);
                work.Ended.Set();
            }
        }
    }

    /// <summary>
    /// The same for what waits for others rather than works, such as a web server. Frames that wait for work do so for a minute at most: it may
    /// never end.
    /// </summary>
    public static void Await<T>(Task<T> elsewhere, Action<T> done, Action<Exception> failed)
    {
        var work = new Work { EndsSurely = false };
        int begunIn = world;
        lock (underWay) underWay.Add(work);
        elsewhere.ContinueWith(ended =>
        {
            if (begunIn != world) return;
            if (ended.IsCompletedSuccessfully) Post(() => done(ended.Result));
            else Post(() => failed(ended.Exception?.InnerException ?? new OperationCanceledException()));
            lock (underWay) underWay.Remove(work);
            work.Ended.Set();
        }, CancellationToken.None, TaskContinuationOptions.ExecuteSynchronously, TaskScheduler.Default);
    }

    /// <summary>Runs a call once, at the end of this frame, or of the next one when none is under way.</summary>
    internal static void AtEndOfFrame(Action call) => atEnd.Enqueue(call);

    private static void RunAtEnd()
    {
        for (int count = atEnd.Count; count > 0; count--) Guard.Run(atEnd.Dequeue());
    }

    private static void DeliverWork()
    {
        if (WaitsForWork) WaitForAll();
        for (int count = posted.Count; count > 0 && posted.TryDequeue(out var call); count--) Guard.Run(call);
        double end = Clock.RealTime + LoadingMilliseconds / 1000;
        for (int count = finished.Count; count > 0 && TakeFinished(out var call); count--)
        {
            Guard.Run(call);
            if (!WaitsForWork && Clock.RealTime > end) break;
        }
    }

    /// <summary>For somebody who must block on a result: takes in what other threads hand over until it is there.</summary>
    internal static void DeliverUntil(Func<bool> isThere)
    {
        while (!isThere())
        {
            if (WaitsForWork) WaitForAll();
            if (posted.TryDequeue(out var call) || TakeFinished(out call)) Guard.Run(call);
            else if (FirstUnderWay() is { } work) WaitFor(work);
            else if (posted.IsEmpty && finished.Count == 0) throw new InvalidOperationException("nothing is under way that this could wait for");
        }
    }

    private static bool TakeFinished([System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out Action? call)
    {
        lock (finished) return finished.TryDequeue(out call, out _);
    }

    private static void WaitForAll()
    {
        while (FirstUnderWay() is { } work) WaitFor(work);
    }

    private static void WaitFor(Work work)
    {
        if (work.EndsSurely) work.Ended.Wait();
        else if (!work.Ended.Wait(TimeSpan.FromMinutes(1)))
            lock (underWay) underWay.Remove(work);
    }

    /// <summary>What surely ends comes first: who blocks on a file must not wait for a server.</summary>
    private static Work? FirstUnderWay()
    {
        lock (underWay) return underWay.Find(static work => work.EndsSurely) ?? underWay.FirstOrDefault();
    }

    /// <summary>The calling thread becomes the main one; continuations of async methods come back to it.</summary>
    public static void BecomeMainThread()
    {
        mainThread = Thread.CurrentThread;
        SynchronizationContext.SetSynchronizationContext(new MainThreadContext());
    }

    internal static void Reset()
    {
        world++;                                            // what the old one still works at concerns nobody here
        Work[] left;
        lock (underWay)
        {
            left = [.. underWay];
            underWay.Clear();
        }
        foreach (var work in left)
            if (work.EndsSurely) work.Ended.Wait();         // or it would complain about a world that is gone to the one that begins
        posted.Clear();
        lock (finished) finished.Clear();
        atEnd.Clear();
        tree = Usual();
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
            if (IsMainThread) call(state);
            else throw new NotSupportedException("Nobody waits for the main thread: post instead");
        }
    }
}

internal sealed class Work
{
    public readonly ManualResetEventSlim Ended = new();
    /// <summary>It surely ends, so it may be waited for.</summary>
    public bool EndsSurely { get; init; } = true;
}
