using Kestry.Pausing;
using Kestry.Timing;
using Kestry.Types.Coroutines;
using Kestry.Utilities;

namespace Kestry.Tests;

public sealed class TimeTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    // ---- Timers, coroutines and the pause of the game ----

    [Theory]
    [InlineData("running", true), InlineData("not started", false), InlineData("stopped", false), InlineData("stopped during the pause", false), InlineData("paused", false), InlineData("paused during the pause", false), InlineData("completed", false), InlineData("started during the pause", true)]
    public void Resuming_the_game_only_resumes_timers_that_the_pause_has_stopped(string state, bool resumes)
    {
        var owner = Objects.New("Gauge");
        using var timer = new AutoTimer(owner, 1) { IsHandlingPauseManager = true };
        int completed = 0;
        timer.Completed += _ => completed++;
        if (state is not ("not started" or "started during the pause")) timer.Start();
        _play.StepFor(state == "completed" ? 1.1f : 0.5f);
        completed = 0;
        if (state == "stopped") timer.Stop();
        if (state == "paused") timer.Pause();

        PauseManager.Instance.Pause();
        _play.Step();
        if (state == "started during the pause") timer.Start();
        if (state == "stopped during the pause") timer.Stop();
        if (state == "paused during the pause") timer.Pause();
        _play.StepFor(2);
        Assert.Equal(0, completed);
        PauseManager.Instance.Resume();
        _play.StepFor(2);
        Assert.Equal(resumes ? 1 : 0, completed);
    }

    [Fact]
    public void Manually_updated_timer_reports_by_how_much_it_overshot()
    {
        var events = new List<string>();
        var timer = new Kestry.Utilities.Timer(0.5f)
        {
            IsHandlingPauseManager = true,
            OnUpdate = () => events.Add("on"),
            OnDone = () => events.Add("done")
        };
        timer.OnTimerDone = done => events.Add($"{done.DoneTimeOver:F2} {done.Ratio}");
        timer.Resume();                                      // also starts a timer that was not started before
        foreach (bool isPaused in (bool[])[false, true, false])
        {
            if (isPaused) PauseManager.Instance.Pause();
            else PauseManager.Instance.Resume();
            _play.Step(delta: 0.3f);
            timer.Update();
        }
        timer.Update();
        Assert.Equal(["on", "done", "0.10 1"], events);
    }

    [Fact]
    public void Timer_stops_when_its_owner_is_destroyed()
    {
        var owner = Objects.New("Gauge");
        var timer = new AutoTimer(owner, 1);
        timer.Completed += _ => Assert.Fail("the owner has been destroyed");
        timer.Start();
        Objects.Destroy(owner);
        _play.StepFor(2);
    }

    [Fact]
    public void Exception_in_a_Paused_handler_does_not_disturb_the_pause()
    {
        _play.ExpectErrors();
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
    public void Paused_handler_can_pause_again_or_resume_the_game(bool staysPaused)
    {
        var events = new List<string>();
        PauseManager.Paused += () =>
        {
            if (staysPaused) PauseManager.Instance.Pause();       // like a menu that opens and pauses the game, too
            else PauseManager.Instance.Resume();
        };
        PauseManager.Paused += () => events.Add("paused");
        PauseManager.Resumed += () => events.Add("resumed");
        PauseManager.Instance.Pause();
        Assert.Equal(staysPaused ? ["paused"] : ["paused", "resumed"], events);
        Assert.Equal(staysPaused, PauseManager.Instance.IsPaused);
    }

    [Theory, InlineData(0), InlineData(0.01f), InlineData(0, true)]
    public void Stoppable_coroutine_can_wait_during_the_pause_and_can_be_stopped(
        float interval, bool waitsForAnother = false)
    {
        var owner = Objects.New("Singer").Add<AudioListener>();
        int pausable = 0, unpausable = 0;
        var coroutine = owner.StartStoppableCoroutine(Count(() => pausable++), isPausable: true);
        owner.StartStoppableCoroutine(Count(() => unpausable++), isPausable: false);
        _play.Step(5);
        PauseManager.Instance.Pause();
        int count = pausable;
        _play.Step(5);
        Assert.Equal(count, pausable);
        Assert.True(unpausable > count);
        PauseManager.Instance.Resume();
        _play.Step(5);
        Assert.True(pausable > count);
        coroutine.Stop();
        count = pausable;
        _play.Step(5);
        Assert.Equal(count, pausable);

        IEnumerator Count(Action step)
        {
            if (waitsForAnother) yield return CountInEachFrame();
            while (true)
            {
                step();
                yield return interval > 0 ? Wait.Seconds(interval) : null;
            }

            IEnumerator CountInEachFrame()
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
    public void Coroutine_continues_when_the_stoppable_coroutine_it_waits_for_ends_or_is_stopped(bool isStopped)
    {
        var owner = Objects.New("Singer").Add<AudioListener>();
        var events = new List<string>();
        var coroutine = owner.StartStoppableCoroutine(Sing(), isPausable: true);
        owner.StartTask(Listen());
        _play.StepFor(0.9f);
        Assert.Equal(["la"], events);
        if (isStopped) coroutine.Stop();
        _play.StepFor(0.2f);
        Assert.Equal(isStopped ? ["la", "tidy", "bravo"] : ["la", "li", "tidy", "bravo"], events);

        IEnumerator Sing()
        {
            try
            {
                events.Add("la");
                yield return Wait.Seconds(1);
                events.Add("li");
            }
            finally
            {
                events.Add("tidy");
            }
        }

        IEnumerator Listen()
        {
            yield return coroutine;
            events.Add("bravo");
        }
    }

    // ---- Delayed calls ----

    [Fact]
    public void Delayed_calls_run_on_time_even_if_others_throw_exceptions()
    {
        _play.ExpectErrors();
        var events = new List<string>();
        UpdateRunner.UpdateCallback += () => throw new InvalidOperationException("in every frame");
        DelayCall.BySeconds(0.5f, () => throw new InvalidOperationException("once"));
        DelayCall.BySeconds(1, () => events.Add("later"));
        DelayCall.BySeconds(0.5f, () => events.Add("soon"));
        DelayCall.ByOneFrame(() => throw new InvalidOperationException("next"));
        DelayCall.ByOneFrame(null!);
        DelayCall.ByOneFrame(() => events.Add("next"));
        int never = DelayCall.BySeconds(0.7f, () => events.Add("never"));
        DelayCall.BySeconds(0.7f, () => events.Add("never"), "tag");
        Assert.True(DelayCall.CancelWithID(never));
        Assert.False(DelayCall.CancelWithID(never));
        Assert.True(DelayCall.CancelWithTag("tag"));
        Assert.False(DelayCall.CancelWithTag(""));

        _play.StepFor(2);
        Assert.Equal(["next", "soon", "later"], events);
    }

    [Fact]
    public void Delayed_call_can_cancel_itself_and_schedule_the_next_one()
    {
        int calls = 0, id = 0;
        id = DelayCall.BySeconds(0.1f, Again);
        _play.StepFor(1.05f);
        Assert.Equal(3, calls);

        void Again()
        {
            DelayCall.CancelWithID(id);
            if (++calls < 3) id = DelayCall.BySeconds(0.3f, Again);
        }
    }

    [Fact]
    public void Delayed_call_that_always_schedules_others_does_not_block_the_frame()
    {
        int calls = 0;
        DelayCall.BySeconds(0, Again);
        _play.Step(10);
        Assert.InRange(calls, 5, 10);

        void Again()
        {
            Assert.True(++calls < 100);                      // otherwise the test would never end
            DelayCall.BySeconds(0, static () => { });
            DelayCall.BySeconds(0, Again);
        }
    }
}
