namespace Engine.Tests;

public sealed class TaskTests
{
    private sealed class Actor : Component
    {
        public readonly List<string> Events = [];

        public IEnumerator Act()
        {
            Events.Add("begin");
            yield return null;
            Events.Add("next frame");
            yield return Wait.Seconds(0.5f);
            Events.Add("later");
            yield return Nested();
            Events.Add("end");
        }

        private IEnumerator Nested()
        {
            yield return null;
            Events.Add("nested");
        }
    }

    [Fact]
    public void Coroutine_resumes_when_each_yielded_wait_has_ended()
    {
        using var play = new Play();
        play.Step();
        var actor = Objects.New("Actor").Add<Actor>();
        var task = actor.StartTask(actor.Act());
        Assert.Equal(["begin"], actor.Events);
        play.Step();
        Assert.Equal(["begin", "next frame"], actor.Events);
        play.StepFor(0.4f);
        Assert.Equal(2, actor.Events.Count);
        play.StepFor(0.2f);
        Assert.Equal(["begin", "next frame", "later", "nested", "end"], actor.Events);
        Assert.True(task.IsDone);
    }

    [Fact]
    public void Coroutine_continues_when_the_coroutine_that_it_waits_for_is_stopped()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        var first = actor.StartTask(actor.Act());
        bool hasContinued = false;
        actor.StartTask(Then());
        first.Stop();
        play.Step(2);
        Assert.True(hasContinued);

        IEnumerator Then()
        {
            yield return first;
            hasContinued = true;
        }
    }

    [Fact]
    public void Coroutine_stops_when_its_object_is_deactivated_not_when_its_component_is_disabled()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        var task = actor.StartTask(actor.Act());
        actor.Enabled = false;
        play.Step(2);
        Assert.Equal((false, 2), (task.IsDone, actor.Events.Count));

        actor.Object.SetActive(false);
        Assert.True(task.IsDone);
        actor.Object.SetActive(true);
        play.StepFor(1);
        Assert.Equal(2, actor.Events.Count);

        actor.Object.SetActive(false);
        Assert.True(actor.StartTask(actor.Act()).IsDone);
        Assert.Equal(2, actor.Events.Count);
    }

    [Fact]
    public void Coroutine_that_stops_itself_runs_its_finally_block()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        var events = new List<string>();
        TaskHandle task = null!;
        task = actor.StartTask(Steps());
        play.Step(3);
        Assert.Equal(["begin", "stopped", "tidy"], events);

        IEnumerator Steps()
        {
            try
            {
                events.Add("begin");
                yield return null;
                actor.StopTask(task);
                events.Add("stopped");
                yield return null;
                events.Add("never");
            }
            finally
            {
                events.Add("tidy");
            }
        }
    }

    [Fact]
    public void Waiting_for_seconds_pauses_with_the_game_unless_they_are_unscaled()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        var events = new List<string>();
        var pause = Wait.Seconds(0.1f);
        actor.StartTask(RecordAfter("game", pause, pause));
        actor.StartTask(RecordAfter("real", Wait.UnscaledSeconds(0.1f)));
        actor.StartTask(RecordAfter("end", Wait.EndOfFrame));
        actor.Object.Add<LateUpdateRecorder>().Events = events;
        Clock.TimeScale = 0;
        play.Step();
        Assert.Equal(["late update", "end"], events);
        play.StepFor(0.2f);
        Assert.Contains("real", events);
        Assert.DoesNotContain("game", events);
        Clock.TimeScale = 1;
        play.StepFor(0.15f);
        // The same wait was yielded again, and ended immediately the second time.
        Assert.Contains("game", events);

        IEnumerator RecordAfter(string name, params IWait[] waits)
        {
            foreach (var wait in waits) yield return wait;
            events.Add(name);
        }
    }

    [Fact]
    public void Coroutine_that_never_waits_does_not_block_the_frame()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        var finished = Wait.Seconds(0);
        actor.StartTask(Again(() => finished));
        actor.StartTask(Again(static () => Wait.Seconds(0)));
        actor.StartTask(Again(static () => Array.Empty<int>().GetEnumerator()));
        play.Step(3);

        static IEnumerator Again(Func<object> createWait)
        {
            while (true) yield return createWait();
        }
    }

    public static TheoryData<object, string> InvalidWaits => new()
    {
        { 0.5f, "Actor \"Actor\": a coroutine cannot wait for a Single" },
        { System.Threading.Tasks.Task.CompletedTask, "Actor \"Actor\": a coroutine cannot wait for a Task" },
        { "a text", "Actor \"Actor\": a coroutine cannot wait for a String" },
        { Wait.Seconds(0), "Actor \"Actor\": a coroutine ran 1000 steps in a frame" }
    };

    [Theory, MemberData(nameof(InvalidWaits))]
    public void Invalid_wait_is_logged_once(object wait, string expected)
    {
        using var play = new Play();
        Objects.New("Actor").Add<Actor>().StartTask(Again());
        play.Step(5);
        Assert.StartsWith(expected, Assert.Single(play.LogLines));

        IEnumerator Again()
        {
            while (true) yield return wait;
        }
    }

    [Fact]
    public void Coroutine_can_yield_a_nested_IEnumerable()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        actor.StartTask(Outer());
        play.StepFor(0.3f);
        Assert.Equal(["inner"], actor.Events);
        play.StepFor(0.3f);
        Assert.Equal(["inner", "outer"], actor.Events);

        IEnumerator Outer()
        {
            yield return Inner();
            actor.Events.Add("outer");
        }

        IEnumerable Inner()
        {
            actor.Events.Add("inner");
            yield return Wait.Seconds(0.5f);
        }
    }

    [Fact]
    public void Failing_coroutine_ends_without_affecting_others()
    {
        using var play = new Play().ExpectErrors();
        play.Step();
        var actor = Objects.New("Actor").Add<Actor>();
        bool isFailing = false;
        var failingWait = Wait.While(() => isFailing ? throw new InvalidOperationException("a wait") : true);
        var failing = actor.StartTask(Steps(failingWait));
        var failingAtEnd = actor.StartTask(Steps(Wait.While(static () => true)));
        actor.StartTask(actor.Act());
        isFailing = true;
        actor.StartTask(End());
        play.StepFor(1);
        Assert.Equal(("end", true, true), (actor.Events[^1], failing.IsDone, failingAtEnd.IsDone));
        Assert.Equal(3, play.LogErrors.Count);                  // three errors in total, not another one in each frame

        static IEnumerator Steps(IWait wait)
        {
            try
            {
                yield return wait;
            }
            finally
            {
                Fail();
            }
        }

        static void Fail() => throw new InvalidOperationException("a finally block");

        IEnumerator End()
        {
            yield return null;
            failingAtEnd.Stop();
        }
    }

    private sealed class LateUpdateRecorder : Component
    {
        public List<string> Events = [];
        protected override void LateUpdate()
        {
            if (FrameLoop.FrameCount == 0) Events.Add("late update");
        }
    }

    [Fact]
    public void Repeat_keeps_calling_on_an_inactive_object_until_it_is_destroyed()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        int calls = 0;
        actor.Repeat(() => calls++, 0.5f, 0.25f);
        actor.Object.SetActive(false);
        play.StepFor(1.1f, 0.1f);
        Assert.Equal(3, calls);
        Objects.Destroy(actor.Object);
        play.StepFor(1);
        Assert.Equal(3, calls);
    }

    [Fact]
    public void Method_called_by_Repeat_can_restart_the_repetition()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        int calls = 0;
        actor.Repeat(Again, 0, 1);
        play.Step(5);
        Assert.Equal(5, calls);

        void Again()
        {
            Assert.True(++calls < 100);                      // otherwise this test would never end
            actor.CancelRepeat();
            actor.Repeat(Again, 0, 1);
        }
    }
}
