using Kestry.States;

namespace Kestry.Tests;

public sealed class StateMachineTests
{
    /// <summary>
    /// Runs the callbacks of a test. With <paramref name="exitsLater"/>, it does not exit until
    /// <see cref="FinishExit"/> is called.
    /// </summary>
    private sealed class TestState(string name, bool exitsLater = false) : State(name)
    {
        public Action? OnUpdate, OnEnter, OnExit;
        public string? Next = name;

        public void FinishExit() => base.Exit();

        public override void Enter()
        {
            base.Enter();
            OnEnter?.Invoke();
        }

        public override void Exit()
        {
            OnExit?.Invoke();
            if (!exitsLater) base.Exit();
        }

        public override string? Update()
        {
            OnUpdate?.Invoke();
            return Next;
        }
    }

    private readonly List<string> events = [];
    private readonly StateMachine machine = new() { Name = "Tansy" };
    private readonly TestState idle = new("Idle"), waves = new("Waves", exitsLater: true), sits = new("Sits");

    public StateMachineTests()
    {
        foreach (var state in (TestState[])[idle, waves, sits]) machine.Add(state);
        machine.StateEntered += state => events.Add("+" + state.Name);
        machine.StateExited += state => events.Add("-" + state.Name);
    }

    [Fact]
    public void Last_requested_state_is_entered_when_a_slow_exit_has_finished()
    {
        machine.SetState("idle");
        idle.Next = "Waves";
        machine.Update();
        waves.Next = "Idle";
        for (int i = 0; i < 3; i++) machine.Update();        // the state requests its successor again while it is exiting
        Assert.Same(waves, machine.State);
        machine.SetState("Sits");
        waves.FinishExit();
        waves.FinishExit();                                       // has no effect, because the state has already exited
        Assert.Equal(["+Idle", "-Idle", "+Waves", "-Waves", "+Sits"], events);

        machine.SetState("Waves");
        machine.SetState("Idle");
        machine.SetState("Idle");                            // repeating the request enters the state immediately
        waves.FinishExit();
        idle.Next = "Sits";
        machine.Update();
        Assert.Equal(["-Sits", "+Waves", "+Idle", "-Idle", "+Sits"], events[5..]);
    }

    [Fact]
    public void State_can_request_a_change_while_it_is_updated_or_entered()
    {
        machine.SetState("Idle");
        idle.OnUpdate = () => machine.SetState("Sits");      // after that, Update still returns "Idle"
        machine.Update();
        Assert.Same(sits, machine.State);

        idle.OnEnter = () => machine.SetState("Sits");
        machine.SetState("Waves");
        machine.SetState("Idle");
        waves.FinishExit();
        Assert.Same(sits, machine.State);
    }

    [Fact]
    public void State_requested_by_an_Entered_handler_waits_for_the_other_handlers()
    {
        idle.Entered += _ => machine.SetState("Waves");
        idle.Entered += _ => machine.SetState("Sits");
        idle.OnEnter = () => events.Add("idles");
        idle.OnExit = () => events.Add("idles no more");
        machine.SetState("Idle");
        Assert.Equal(["+Idle", "idles", "idles no more", "-Idle", "+Sits"], events);
    }

    [Fact]
    public void State_set_by_an_Exited_handler_can_request_another_change()
    {
        machine.SetState("Sits");
        machine.StateExited += state =>
        {
            if (state == sits) machine.SetState("Waves");
        };
        waves.OnEnter = () => machine.SetState("Idle");
        machine.SetState("Idle");
        waves.FinishExit();
        Assert.Same(idle, machine.State);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Exception_on_exit_or_entry_does_not_block_the_state_machine(bool isOnEntry)
    {
        using var play = new Play().ExpectErrors();
        machine.SetAutoUpdateEnabled(true);
        machine.SetState("Idle");
        Action fail = () => throw new InvalidOperationException("stumbles");
        if (isOnEntry) waves.OnEnter = fail;
        else idle.OnExit = fail;
        idle.Next = "Waves";
        play.Step(2);
        Assert.Same(waves, machine.State);
        Assert.Equal(["+Idle", "-Idle", "+Waves"], events);
        Assert.Contains("stumbles", Assert.Single(play.LogErrors));
        machine.SetState("Sits");
        waves.FinishExit();
        Assert.Same(sits, machine.State);
    }

    [Fact]
    public void Exception_or_missing_state_name_in_an_update_is_logged()
    {
        using var play = new Play().ExpectErrors();
        machine.SetAutoUpdateEnabled(true);
        machine.SetState("Idle");
        idle.OnUpdate = () => throw new InvalidOperationException("hiccup");
        play.Step(2);
        Assert.Equal(2, play.LogErrors.Count(static error => error.StartsWith("StateMachine 'Tansy' encountered an error updating states. hiccup\n") && error.Contains("StateMachineTests.cs:line")));
        idle.OnUpdate = null;
        idle.Next = null;
        play.Step();
        Assert.Null(machine.State);
        Assert.Contains("(Parameter 'name')", play.LogErrors[^1]);
        machine.SetState("Sits");
        play.Step();
        Assert.Same(sits, machine.State);
    }

    [Fact]
    public void Two_states_cannot_have_the_same_name() => Assert.Equal("Could not add state $IDLE. A state with the same name already exists in the Tansy StateMachine.",
        Assert.Throws<ArgumentException>(() => machine.Add(new TestState("IDLE"))).Message);
}
