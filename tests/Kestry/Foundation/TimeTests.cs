using Kestry.Pausing;
using Kestry.Timing;
using Kestry.Types.Coroutines;
using Kestry.Utilities;

namespace Kestry.Tests;

public sealed class TimeTests : IDisposable
{
    private readonly Play play = new();

    public void Dispose() => play.Dispose();

    // ---- Timers and the pause of the whole game ----

    [Theory]
    [InlineData("runs", true), InlineData("idle", false), InlineData("stopped", false), InlineData("stopped meanwhile", false), InlineData("held by its owner", false), InlineData("held meanwhile", false), InlineData("done", false), InlineData("started meanwhile", true)]
    public void After_the_pause_only_those_timers_go_on_that_it_stopped(string before, bool goesOn)
    {
        var owner = Objects.New("Gauge");
        using var timer = new AutoTimer(owner, 1) { IsHandlingPauseManager = true };
        int completed = 0;
        timer.Completed += _ => completed++;
        if (before is not ("idle" or "started meanwhile")) timer.Start();
        play.StepFor(before == "done" ? 1.1f : 0.5f);
        completed = 0;
        if (before == "stopped") timer.Stop();
        if (before == "held by its owner") timer.Pause();

        PauseManager.Instance.Pause();
        play.Step();
        if (before == "started meanwhile") timer.Start();
        if (before == "stopped meanwhile") timer.Stop();
        if (before == "held meanwhile") timer.Pause();
        play.StepFor(2);
        Assert.Equal(0, completed);
        PauseManager.Instance.Resume();
        play.StepFor(2);
        Assert.Equal(goesOn ? 1 : 0, completed);
    }

    [Fact]
    public void A_timer_that_its_owner_moves_tells_how_far_it_went_too_far()
    {
        var told = new List<string>();
        var timer = new Kestry.Utilities.Timer(0.5f) { IsHandlingPauseManager = true, OnUpdate = () => told.Add("on"), OnDone = () => told.Add("done") };
        timer.OnTimerDone = done => told.Add($"{done.DoneTimeOver:F2} {done.Ratio}");
        timer.Resume();                                      // an idle one starts
        foreach (bool isPaused in (bool[])[false, true, false])
        {
            if (isPaused) PauseManager.Instance.Pause();
            else PauseManager.Instance.Resume();
            play.Step(delta: 0.3f);
            timer.Update();
        }
        timer.Update();
        Assert.Equal(["on", "done", "0.10 1"], told);
    }

    [Fact]
    public void A_timer_ends_with_its_owner()
    {
        var owner = Objects.New("Gauge");
        var timer = new AutoTimer(owner, 1);
        timer.Completed += _ => Assert.Fail("nobody is there any more");
        timer.Start();
        Objects.Destroy(owner);
        play.StepFor(2);
    }

    [Fact]
    public void A_listener_that_fails_leaves_the_pause_in_order()
    {
        play.ExpectErrors();
        int paused = 0, resumed = 0;
        PauseManager.Paused += () => throw new InvalidOperationException("hiccup");
        PauseManager.Paused += () => paused++;
        PauseManager.Resumed += () => resumed++;
        PauseManager.Instance.Pause();
        PauseManager.Instance.Pause();
        PauseManager.Instance.Resume();
        Assert.Equal((1, 1, false), (paused, resumed, PauseManager.Instance.IsPaused));
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Who_hears_of_the_pause_may_ask_for_it_too_or_for_its_end(bool goesOn)
    {
        var heard = new List<string>();
        PauseManager.Paused += () =>
        {
            if (goesOn) PauseManager.Instance.Pause();       // as a menu that comes with it
            else PauseManager.Instance.Resume();
        };
        PauseManager.Paused += () => heard.Add("paused");
        PauseManager.Resumed += () => heard.Add("resumed");
        PauseManager.Instance.Pause();
        Assert.Equal(goesOn ? ["paused"] : ["paused", "resumed"], heard);
        Assert.Equal(goesOn, PauseManager.Instance.IsPaused);
    }

    [Theory, InlineData(0), InlineData(0.01f), InlineData(0, true)]
    public void Tasks_hold_during_the_pause_if_they_are_told_to_and_can_be_stopped(float rest, bool waitsForAnother = false)
    {
        var owner = Objects.New("Singer").Add<AudioListener>();
        int pausable = 0, steady = 0;
        var song = owner.StartStoppableCoroutine(Count(() => pausable++), isPausable: true);
        owner.StartStoppableCoroutine(Count(() => steady++), isPausable: false);
        play.Step(5);
        PauseManager.Instance.Pause();
        int held = pausable;
        play.Step(5);
        Assert.Equal(held, pausable);
        Assert.True(steady > held);
        PauseManager.Instance.Resume();
        play.Step(5);
        Assert.True(pausable > held);
        song.Stop();
        held = pausable;
        play.Step(5);
        Assert.Equal(held, pausable);

        IEnumerator Count(Action step)
        {
            if (waitsForAnother) yield return Go();
            while (true)
            {
                step();
                yield return rest > 0 ? Wait.Seconds(rest) : null;
            }

            IEnumerator Go()
            {
                while (true)
                {
                    step();
                    yield return null;
                }
            }
        }
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Who_waits_for_a_task_that_can_be_stopped_does_not_hurry_it_and_goes_on_when_it_ends(bool isStopped)
    {
        var owner = Objects.New("Singer").Add<AudioListener>();
        var said = new List<string>();
        var song = owner.StartStoppableCoroutine(Sing(), isPausable: true);
        owner.StartTask(Listen());
        play.StepFor(0.9f);
        Assert.Equal(["la"], said);
        if (isStopped) song.Stop();
        play.StepFor(0.2f);
        Assert.Equal(isStopped ? ["la", "tidy", "bravo"] : ["la", "li", "tidy", "bravo"], said);

        IEnumerator Sing()
        {
            try
            {
                said.Add("la");
                yield return Wait.Seconds(1);
                said.Add("li");
            }
            finally
            {
                said.Add("tidy");
            }
        }

        IEnumerator Listen()
        {
            yield return song;
            said.Add("bravo");
        }
    }

    // ---- Delayed calls ----

    [Fact]
    public void Calls_come_in_their_time_and_one_that_fails_keeps_nobody_from_theirs()
    {
        play.ExpectErrors();
        var said = new List<string>();
        UpdateRunner.UpdateCallback += () => throw new InvalidOperationException("in every frame");
        DelayCall.BySeconds(0.5f, () => throw new InvalidOperationException("once"));
        DelayCall.BySeconds(1, () => said.Add("later"));
        DelayCall.BySeconds(0.5f, () => said.Add("soon"));
        DelayCall.ByOneFrame(() => throw new InvalidOperationException("next"));
        DelayCall.ByOneFrame(() => said.Add("next"));
        int never = DelayCall.BySeconds(0.7f, () => said.Add("never"));
        DelayCall.BySeconds(0.7f, () => said.Add("never"), "tag");
        Assert.True(DelayCall.CancelWithID(never) && !DelayCall.CancelWithID(never) && DelayCall.CancelWithTag("tag") && !DelayCall.CancelWithTag(""));

        play.StepFor(2);
        Assert.Equal(["next", "soon", "later"], said);
    }

    [Fact]
    public void A_call_may_cancel_itself_and_plan_the_next_one()
    {
        int calls = 0, id = 0;
        id = DelayCall.BySeconds(0.1f, Again);
        play.StepFor(1.05f);
        Assert.Equal(3, calls);

        void Again()
        {
            DelayCall.CancelWithID(id);
            if (++calls < 3) id = DelayCall.BySeconds(0.3f, Again);
        }
    }

    [Fact]
    public void Who_always_plans_two_short_calls_does_not_hold_the_frame_up()
    {
        int calls = 0;
        DelayCall.BySeconds(0, Again);
        play.Step(10);
        Assert.InRange(calls, 5, 10);

        void Again()
        {
            Assert.True(++calls < 100);                      // or this test would never end
            DelayCall.BySeconds(0, static () => { });
            DelayCall.BySeconds(0, Again);
        }
    }
}
