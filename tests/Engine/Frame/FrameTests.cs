using System.Threading;
using System.Threading.Tasks;

namespace Engine.Tests;

public sealed class FrameTests
{
    private sealed class Early;
    private sealed class Late;

    private static void Change(Func<LoopEntry[], IEnumerable<LoopEntry>> change)
    {
        var tree = FrameLoop.GetCurrent();
        var phase = tree[typeof(Phase.Update)];
        FrameLoop.Set(tree.With(phase.With([.. change(phase.Entries)])));
    }

    [Fact]
    public void Changes_to_the_frame_loop_take_effect_in_the_next_frame()
    {
        using var play = new Play();
        var events = new List<string>();
        var worker = Objects.New("Worker").Add<Worker>();
        worker.Events = events;
        Change(all => all.Prepend(new(typeof(Early), () => events.Add("first"))).Append(new(typeof(Late), () =>
        {
            events.Add("last");
            Change(entries => entries
                .Where(entry => entry.Key != typeof(Late))
                .Prepend(new(typeof(Early), () => events.Add("newer"))));
        })));

        play.Step(2);
        Assert.Equal(["first", "update", "last", "newer", "first", "update"], events);
    }

    private sealed class Worker : Component
    {
        public List<string> Events = [];
        protected override void Update() => Events.Add("update");
    }

    [Fact]
    public void Failing_callback_does_not_keep_others_from_running()
    {
        using var play = new Play().ExpectErrors();
        var events = new List<string>();
        Change(all => all.Prepend(new(typeof(Early), () => throw new InvalidOperationException("entry"))));
        FrameLoop.Post(() => throw new InvalidOperationException("message"));
        FrameLoop.Post(() => events.Add("message"));
        Objects.New("A").Add<Fails>();
        Objects.New("B").Add<Worker>().Events = events;
        Objects.New("C").Add<Fails>();
        Objects.New("D").Add<Worker>().Events = events;
        play.Step();
        Assert.Equal(["message", "update", "update"], events);
        Assert.Equal(4, play.LogErrors.Count);
    }

    private sealed class Fails : Component
    {
        protected override void Update() => throw new InvalidOperationException("update");
    }

    [Fact]
    public void Async_methods_continue_on_the_main_thread()
    {
        using var play = new Play();
        int? thread = null;
        _ = Run();
        for (int i = 0; i < 200 && thread is null; i++)
        {
            Thread.Yield();
            play.Step();
            SpinWait.SpinUntil(() => false, 1);
        }
        Assert.Equal(Environment.CurrentManagedThreadId, thread);

        async Task Run()
        {
            await Task.Run(static () => 1);
            thread = Environment.CurrentManagedThreadId;
        }
    }

    [Fact]
    public void Results_of_background_work_are_delivered_in_the_next_frame()
    {
        using var play = new Play();
        var done = new List<string>();
        FrameLoop.Work(() => SpinWait.SpinUntil(() => false, 30), _ => done.Add("slow"));
        FrameLoop.Work<int>(() => throw new IOException("broken"), _ => done.Add("never"), e => done.Add(e.Message));
        FrameLoop.Work(() => 0, _ =>
        {
            done.Add("quick");
            FrameLoop.Work(() => 0, _ => done.Add("next"));
        });
        Assert.Empty(done);
        play.Step();
        Assert.Equal(["broken", "quick", "slow"], done.Order());
        play.Step();
        Assert.Equal("next", done[^1]);
    }

    [Fact]
    public void Log_messages_of_other_threads_arrive_on_the_main_thread()
    {
        using var play = new Play();
        FrameLoop.Work(() => { Log.Info("from afar"); return 0; }, _ => { });
        Assert.Empty(play.LogLines);
        play.Step();
        Assert.Equal(["from afar"], play.LogLines);
    }

    [Fact]
    public void Memory_counters_include_sounds_and_videos()
    {
        using var play = new Play();
        using var videos = new TestVideos();
        GC.Collect();
        // Frees the memory of earlier tests, which would change the counters later.
        GC.WaitForPendingFinalizers();
        long sound = Read("Audio"), video = Read("Video");
        var clip = new AudioClip("Long", new short[1_000_000], 1, 48000);
        var player = Objects.New("Screen").Add<VideoPlayer>();
        player.Clip = new VideoClip(videos.Make(frames: 3));
        player.Play();
        play.StepUntil(() => player.Frame >= 0);
        Assert.Equal((2_000_000, 32 * 16 * 4), (Read("Audio") - sound, Read("Video") - video));
        Assert.True(Counters.Read("Video Reserved Memory") > Read("Video") && Counters.Read("Audio Reserved Memory") >= Read("Audio"));
        GC.KeepAlive(clip);

        static long Read(string name) => Counters.Read(name + " Used Memory");
    }

    [Fact]
    public void Steady_frames_allocate_nothing()
    {
        using var play = new Play();
        for (int i = 0; i < 100; i++)
        {
            var turning = Objects.New("Turning");
            turning.Add<Turning>();
            Objects.New("Part", turning.Transform);
        }
        TaskRunner.Start(Wait());
        play.Step(100);
        Assert.Equal(0, Play.AllocatedBytes(() => play.Step(20)));

        static IEnumerator Wait()
        {
            while (true) yield return null;
        }
    }

    private sealed class Turning : Component
    {
        protected override void Update() => Transform.Rotate(Vector3.UnitY, 1);
        protected override void LateUpdate() => _ = Transform.Child(0).Position;
    }

    private sealed class FullDisk : StringWriter
    {
        public override void WriteLine(string? value) => throw new IOException("No space left on device", 28);
    }

    [Fact]
    public void Failure_to_write_to_the_terminal_is_ignored()
    {
        using var play = new Play();
        Log.Line += static (text, _, _) => Console.Error.WriteLine(text);
        var original = Console.Error;
        Console.SetError(new FullDisk());
        try
        {
            Log.Warning("Coins.json cannot be written: No space left on device; the game continues and tries again");
        }
        finally
        {
            Console.SetError(original);
        }
    }

    [Fact]
    public void Message_of_another_thread_is_written_while_the_main_thread_is_blocked()
    {
        using var play = new Play();
        var written = "";
        Action<string, string, LogKind> write = (text, _, _) => written += text;
        Log.Written += write;
        var thread = new Thread(static () => Log.Info("The disk was removed"));
        thread.Start();
        thread.Join();
        Log.Written -= write;
        Assert.Equal("The disk was removed", written);
    }
}
