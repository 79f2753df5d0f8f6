using Kestry.Flow;
using Kestry.States;
using Kestry.Timing;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Events;

namespace Kestry.Vellox.Tests;

public sealed class MissionStatesTests : IDisposable
{
    private readonly Play _play = new();
    private readonly Errand _errand = new();
    private readonly Purse _purse;
    private readonly EventWrapper _begun = new(), _done = new();
    private readonly StateMachine _life = new() { Name = "Errand" };
    private int _distance = -1;

    public MissionStatesTests()
    {
        _purse = new(_errand);
        _errand.Rest = new AutoTimer(_errand, 2);
        _life.Add(new WaitingState(nameof(WaitingState), _errand, _errand.Rest));
        _life.Add(new IdleState(nameof(IdleState), _errand, _begun));
        _life.Add(new ActiveState(nameof(ActiveState), _errand, () => _distance, _done));
        _life.Add(new AbandoningState(nameof(AbandoningState), _errand, () => _distance, 3));
        _life.Add(new AbandonedState(nameof(AbandonedState), _errand));
        _life.Add(new PayoffState(nameof(PayoffState), _errand, _purse));
        _life.SetState(nameof(IdleState));
        _life.SetAutoUpdateEnabled(true);
    }

    public void Dispose() => _play.Dispose();

    private sealed class Purse(IActivityMission owner) : ActivityPayoff(owner, 20, 1, 2)
    {
        protected override void ActivityCompleteTelemetry() { }
    }

    private sealed class Errand : IActivityMission
    {
        public List<string> Told { get; } = [];
        public AutoTimer? Rest { get; set; }
        public bool IsActive { get; set; }

        public void AbortActivity() => Told.Add("aborted");
        public Action? Started { get; set; }

        public void StartActivity()
        {
            Told.Add("started");
            Started?.Invoke();
        }

        public void EnterIdle() => Told.Add("idle");
        public bool IsPoor { get; set; }

        public void PlayPayoff()
        {
            Told.Add("pays");
            if (IsPoor) throw new InvalidOperationException("there is nothing to pay with");
        }

        public void SetExitPoint(string exitPoint) => Told.Add(exitPoint);
        public void SetBeingAbandoned(bool abandoning) => Told.Add(abandoning ? "is left" : "is left no more");
        public void SayWhatToDo() { }

        public void EnterWaiting()
        {
            Told.Add("rests");
            Rest!.Start();
        }

        public void CleanupActivity() { }
        public void DisableActivity() { }
        public void EnableActivity() { }
        public void SetActivityVisibility(bool shown) { }
        public void PauseActivity() { }
        public void ResumeActivity() { }
    }

    [Theory]
    [InlineData("begin, done, pay, 2 s", "idle, started, pays, rests, idle")]
    [InlineData("done, 2 s, begin", "idle, started")]
    [InlineData("begin, far+done", "idle, started, pays")]
    [InlineData("begin, far, near, far, 2 s, near", "idle, started, is left, is left no more, started, is left, is left no more, started")]
    [InlineData("begin, far, 2 s, near, far, 2 s", "idle, started, is left, is left no more, started, is left")]
    [InlineData("begin, far, 4 s", "idle, started, is left, walked_away, is left no more, aborted, idle")]
    [InlineData("begin, far, gone", "idle, started, is left, walked_away, is left no more, aborted, idle")]
    [InlineData("begin, done, 5 s", "idle, started, pays")]
    public void A_mission_goes_through_its_life(string happens, string told)
    {
        foreach (var moment in happens.Split(", "))
        {
            foreach (var event_ in moment.Split('+')) Happen(event_);
            _play.Step(3);
        }
        Assert.Equal(told, string.Join(", ", _errand.Told));
    }

    [Fact]
    public void One_that_is_done_as_it_starts_pays()
    {
        _errand.Started = _done.Invoke;
        Happen("begin");
        _play.Step(3);
        Assert.Equal(["idle", "started", "pays"], _errand.Told);
    }

    [Fact]
    public void One_that_cannot_start_is_called_off()
    {
        _play.ExpectErrors();
        _errand.Started = static () => throw new InvalidOperationException("there is no trail");
        Happen("begin");
        _play.Step(3);
        Assert.Equal(["idle", "started", "aborted"], _errand.Told);
    }

    [Fact]
    public void One_that_cannot_pay_rests_all_the_same_and_asks_again()
    {
        _play.ExpectErrors();
        _errand.IsPoor = true;
        Happen("begin");
        _play.Step(3);
        Happen("done");
        _play.StepFor(2.5f);
        Assert.Equal(["idle", "started", "pays", "rests", "idle"], _errand.Told);
    }

    private void Happen(string what)
    {
        if (what == "begin") _begun.Invoke();
        else if (what == "done") _done.Invoke();
        else if (what == "pay") _purse.MissionEndPayoff();
        else if (what == "near") _distance = -1;
        else if (what == "far") _distance = 0;
        else if (what == "gone") _distance = 1;
        else _play.StepFor(float.Parse(what.Split(' ')[0]));
    }

    [Fact]
    public void The_time_to_come_back_stands_still_while_the_map_is_open()
    {
        var leaving = (AbandoningState)_life.Get(nameof(AbandoningState))!;
        _begun.Invoke();
        _play.Step(2);
        _distance = 0;
        _play.StepFor(1);
        Assert.InRange(leaving.AbandonTimeRemaining, 1.9f, 2.2f);
        FlowManager.Instance.Launch("XML/Flow", "SETTINGS");          // as good as the map
        _play.StepFor(5);
        Objects.Destroy(FlowManager.Instance.Object);
        _play.Step();
        Assert.InRange(leaving.AbandonTimeRemaining, 1.9f, 2.2f);
        Assert.Same(leaving, _life.State);
    }
}
