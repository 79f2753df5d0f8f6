namespace Engine.Tests;

public sealed class TaskTests
{
    private sealed class Actor : Component
    {
        public readonly List<string> Said = [];

        public IEnumerator Act()
        {
            Said.Add("begin");
            yield return null;
            Said.Add("next frame");
            yield return Wait.Seconds(0.5f);
            Said.Add("later");
            yield return Nested();
            Said.Add("end");
        }

        private IEnumerator Nested()
        {
            yield return null;
            Said.Add("nested");
        }
    }

    [Fact]
    public void A_task_goes_on_frame_by_frame()
    {
        using var play = new Play();
        play.Step();
        var actor = Objects.New("Actor").Add<Actor>();
        var task = actor.StartTask(actor.Act());
        Assert.Equal(["begin"], actor.Said);
        play.Step();
        Assert.Equal(["begin", "next frame"], actor.Said);
        play.StepFor(0.4f);
        Assert.Equal(2, actor.Said.Count);
        play.StepFor(0.2f);
        Assert.Equal(["begin", "next frame", "later", "nested", "end"], actor.Said);
        Assert.True(task.IsDone);
    }

    [Fact]
    public void A_waiting_task_goes_on_when_the_other_one_is_stopped()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        var first = actor.StartTask(actor.Act());
        bool wentOn = false;
        actor.StartTask(Then());
        first.Stop();
        play.Step(2);
        Assert.True(wentOn);

        IEnumerator Then()
        {
            yield return first;
            wentOn = true;
        }
    }

    [Fact]
    public void A_task_ends_with_its_object_s_activity_and_not_with_its_component_s()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        var task = actor.StartTask(actor.Act());
        actor.Enabled = false;
        play.Step(2);
        Assert.Equal((false, 2), (task.IsDone, actor.Said.Count));

        actor.Object.SetActive(false);
        Assert.True(task.IsDone);
        actor.Object.SetActive(true);
        play.StepFor(1);
        Assert.Equal(2, actor.Said.Count);

        actor.Object.SetActive(false);
        Assert.True(actor.StartTask(actor.Act()).IsDone);
        Assert.Equal(2, actor.Said.Count);
    }

    [Fact]
    public void A_task_may_stop_itself_and_is_tidied_up()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        var said = new List<string>();
        TaskHandle task = null!;
        task = actor.StartTask(Steps());
        play.Step(3);
        Assert.Equal(["begin", "stopped", "tidy"], said);

        IEnumerator Steps()
        {
            try
            {
                said.Add("begin");
                yield return null;
                actor.StopTask(task);
                said.Add("stopped");
                yield return null;
                said.Add("never");
            }
            finally
            {
                said.Add("tidy");
            }
        }
    }

    [Fact]
    public void Waits_follow_their_own_clocks_and_can_be_used_again()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        var said = new List<string>();
        var pause = Wait.Seconds(0.1f);
        actor.StartTask(Say("game", pause, pause));
        actor.StartTask(Say("real", Wait.UnscaledSeconds(0.1f)));
        actor.StartTask(Say("end", Wait.EndOfFrame));
        actor.Object.Add<Last>().Said = said;
        Clock.TimeScale = 0;
        play.Step();
        Assert.Equal(["late update", "end"], said);
        play.StepFor(0.2f);
        Assert.Contains("real", said);
        Assert.DoesNotContain("game", said);
        Clock.TimeScale = 1;
        play.StepFor(0.15f);
        Assert.Contains("game", said);                      // the second wait was over at once

        IEnumerator Say(string what, params IWait[] waits)
        {
            foreach (var wait in waits) yield return wait;
            said.Add(what);
        }
    }

    [Fact]
    public void A_task_that_never_waits_lets_the_frame_end()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        var over = Wait.Seconds(0);
        actor.StartTask(Again(() => over));
        actor.StartTask(Again(static () => Wait.Seconds(0)));
        actor.StartTask(Again(static () => Array.Empty<int>().GetEnumerator()));
        play.Step(3);

        static IEnumerator Again(Func<object> what)
        {
            while (true) yield return what();
        }
    }

    public static TheoryData<object, string> Slips => new()
    {
        { 0.5f, "Actor \"Actor\": a task cannot wait for a Single" },
        { System.Threading.Tasks.Task.CompletedTask, "Actor \"Actor\": a task cannot wait for a Task" },
        { "a text", "Actor \"Actor\": a task cannot wait for a String" },
        { Wait.Seconds(0), "Actor \"Actor\": a task took 1000 steps in a frame" }
    };

    [Theory, MemberData(nameof(Slips))]
    public void What_holds_nobody_up_is_told_once(object what, string told)
    {
        using var play = new Play();
        Objects.New("Actor").Add<Actor>().StartTask(Again());
        play.Step(5);
        Assert.StartsWith(told, Assert.Single(play.LogLines));

        IEnumerator Again()
        {
            while (true) yield return what;
        }
    }

    [Fact]
    public void Steps_may_call_themselves_enumerable()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        actor.StartTask(Outer());
        play.StepFor(0.3f);
        Assert.Equal(["inner"], actor.Said);
        play.StepFor(0.3f);
        Assert.Equal(["inner", "outer"], actor.Said);

        IEnumerator Outer()
        {
            yield return Inner();
            actor.Said.Add("outer");
        }

        IEnumerable Inner()
        {
            actor.Said.Add("inner");
            yield return Wait.Seconds(0.5f);
        }
    }

    [Fact]
    public void A_task_whose_wait_or_last_step_fails_ends_and_no_other_one_does()
    {
        using var play = new Play().ExpectErrors();
        play.Step();
        var actor = Objects.New("Actor").Add<Actor>();
        bool isIll = false;
        var ill = actor.StartTask(Steps(Wait.While(() => isIll ? throw new InvalidOperationException("a wait") : true)));
        var untidy = actor.StartTask(Steps(Wait.While(static () => true)));
        actor.StartTask(actor.Act());
        isIll = true;
        actor.StartTask(End());
        play.StepFor(1);
        Assert.Equal(("end", true, true), (actor.Said[^1], ill.IsDone, untidy.IsDone));
        Assert.Equal(3, play.LogErrors.Count);                  // and not in each frame

        static IEnumerator Steps(IWait wait)
        {
            try
            {
                yield return wait;
            }
            finally
            {
                Tidy();
            }
        }

        static void Tidy() => throw new InvalidOperationException("a last step");

        IEnumerator End()
        {
            yield return null;
            untidy.Stop();
        }
    }

    private sealed class Last : Component
    {
        public List<string> Said = [];
        protected override void LateUpdate()
        {
            if (FrameLoop.FrameCount == 0) Said.Add("late update");
        }
    }

    [Fact]
    public void Repeated_calls_go_on_while_the_object_sleeps_until_it_ends()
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
    public void A_repeated_call_may_begin_anew_at_another_pace()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        int calls = 0;
        actor.Repeat(Again, 0, 1);
        play.Step(5);
        Assert.Equal(5, calls);

        void Again()
        {
            Assert.True(++calls < 100);                      // or this test would never end
            actor.CancelRepeat();
            actor.Repeat(Again, 0, 1);
        }
    }
}
