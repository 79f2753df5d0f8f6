using Kestry.Flow;
using Kestry.States;
using Kestry.Timing;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Events;

namespace Kestry.Vellox.Tests;

public sealed class MissionStatesTests : IDisposable
{
    private readonly Play _play = new();
    private readonly RecordingMission _mission = new();
    private readonly TestPayoff _payoff;
    private readonly EventWrapper _started = new(), _completed = new();
    private readonly StateMachine _stateMachine = new() { Name = "Errand" };
    private int _distance = -1;

    public MissionStatesTests()
    {
        _payoff = new(_mission);
        _mission.Cooldown = new AutoTimer(_mission, 2);
        _stateMachine.Add(new WaitingState(nameof(WaitingState), _mission, _mission.Cooldown));
        _stateMachine.Add(new IdleState(nameof(IdleState), _mission, _started));
        _stateMachine.Add(new ActiveState(nameof(ActiveState), _mission, () => _distance, _completed));
        _stateMachine.Add(new AbandoningState(nameof(AbandoningState), _mission, () => _distance, 3));
        _stateMachine.Add(new AbandonedState(nameof(AbandonedState), _mission));
        _stateMachine.Add(new PayoffState(nameof(PayoffState), _mission, _payoff));
        _stateMachine.SetState(nameof(IdleState));
        _stateMachine.SetAutoUpdateEnabled(true);
    }

    public void Dispose() => _play.Dispose();

    private sealed class TestPayoff(IActivityMission owner) : ActivityPayoff(owner, 20, 1, 2)
    {
        protected override void ActivityCompleteTelemetry() { }
    }

    private sealed class RecordingMission : IActivityMission
    {
        public List<string> Events { get; } = [];
        public AutoTimer? Cooldown { get; set; }
        public bool IsActive { get; set; }

        public void AbortActivity() => Events.Add("aborted");
        public Action? OnStart { get; set; }

        public void StartActivity()
        {
            Events.Add("started");
            OnStart?.Invoke();
        }

        public void EnterIdle() => Events.Add("idle");
        public bool HasFailingPayoff { get; set; }

        public void PlayPayoff()
        {
            Events.Add("payoff");
            if (HasFailingPayoff) throw new InvalidOperationException("there is no reward");
        }

        public void SetExitPoint(string exitPoint) => Events.Add(exitPoint);
        public void SetBeingAbandoned(bool abandoning) => Events.Add(abandoning ? "leaving" : "not leaving");
        public void SayWhatToDo() { }

        public void EnterWaiting()
        {
            Events.Add("waiting");
            Cooldown!.Start();
        }

        public void CleanupActivity() { }
        public void DisableActivity() { }
        public void EnableActivity() { }
        public void SetActivityVisibility(bool shown) { }
        public void PauseActivity() { }
        public void ResumeActivity() { }
    }

    [Theory]
    [InlineData("begin, done, pay, 2 s", "idle, started, payoff, waiting, idle")]
    [InlineData("done, 2 s, begin", "idle, started")]
    [InlineData("begin, far+done", "idle, started, payoff")]
    [InlineData("begin, far, near, far, 2 s, near", "idle, started, leaving, not leaving, started, leaving, not leaving, started")]
    [InlineData("begin, far, 2 s, near, far, 2 s", "idle, started, leaving, not leaving, started, leaving")]
    [InlineData("begin, far, 4 s", "idle, started, leaving, walked_away, not leaving, aborted, idle")]
    [InlineData("begin, far, gone", "idle, started, leaving, walked_away, not leaving, aborted, idle")]
    [InlineData("begin, done, 5 s", "idle, started, payoff")]
    public void Mission_state_depends_on_events_distance_and_elapsed_time(string steps, string expectedEvents)
    {
        foreach (var step in steps.Split(", "))
        {
            foreach (var change in step.Split('+')) Apply(change);
            _play.Step(3);
        }
        Assert.Equal(expectedEvents, string.Join(", ", _mission.Events));
    }

    [Fact]
    public void Mission_that_is_completed_while_it_starts_grants_its_reward()
    {
        _mission.OnStart = _completed.Invoke;
        Apply("begin");
        _play.Step(3);
        Assert.Equal(["idle", "started", "payoff"], _mission.Events);
    }

    [Fact]
    public void Mission_is_aborted_if_its_start_fails()
    {
        _play.ExpectErrors();
        _mission.OnStart = static () => throw new InvalidOperationException("there is no trail");
        Apply("begin");
        _play.Step(3);
        Assert.Equal(["idle", "started", "aborted"], _mission.Events);
    }

    [Fact]
    public void Mission_becomes_available_again_if_granting_its_reward_fails()
    {
        _play.ExpectErrors();
        _mission.HasFailingPayoff = true;
        Apply("begin");
        _play.Step(3);
        Apply("done");
        _play.StepFor(2.5f);
        Assert.Equal(["idle", "started", "payoff", "waiting", "idle"], _mission.Events);
    }

    private void Apply(string change)
    {
        if (change == "begin") _started.Invoke();
        else if (change == "done") _completed.Invoke();
        else if (change == "pay") _payoff.MissionEndPayoff();
        else if (change == "near") _distance = -1;
        else if (change == "far") _distance = 0;
        else if (change == "gone") _distance = 1;
        else _play.StepFor(float.Parse(change.Split(' ')[0]));
    }

    [Fact]
    public void Time_to_return_to_an_abandoned_mission_is_paused_by_other_views()
    {
        var abandoningState = (AbandoningState)_stateMachine.Get(nameof(AbandoningState))!;
        _started.Invoke();
        _play.Step(2);
        _distance = 0;
        _play.StepFor(1);
        Assert.InRange(abandoningState.AbandonTimeRemaining, 1.9f, 2.2f);
        FlowManager.Instance.Launch("XML/Flow", "SETTINGS");          // the settings cover the stage, as the map would
        _play.StepFor(5);
        Objects.Destroy(FlowManager.Instance.Object);
        _play.Step();
        Assert.InRange(abandoningState.AbandonTimeRemaining, 1.9f, 2.2f);
        Assert.Same(abandoningState, _stateMachine.State);
    }
}
