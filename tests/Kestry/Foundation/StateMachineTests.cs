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

    private readonly List<string> _events = [];
    private readonly StateMachine _machine = new() { Name = "Tansy" };
    private readonly TestState _idle = new("Idle"), _waves = new("Waves", exitsLater: true), _sits = new("Sits");

    public StateMachineTests()
    {
        foreach (var state in (TestState[])[_idle, _waves, _sits]) _machine.Add(state);
        _machine.StateEntered += state => _events.Add("+" + state.Name);
        _machine.StateExited += state => _events.Add("-" + state.Name);
    }

    [Fact]
    public void Last_requested_state_is_entered_when_a_slow_exit_has_finished()
    {
        _machine.SetState("idle");
        _idle.Next = "Waves";
        _machine.Update();
        _waves.Next = "Idle";
        for (int i = 0; i < 3; i++) _machine.Update();       // the state requests its successor again while exiting
        Assert.Same(_waves, _machine.State);
        _machine.SetState("Sits");
        _waves.FinishExit();
        _waves.FinishExit();                                      // has no effect, because the state has already exited
        Assert.Equal(["+Idle", "-Idle", "+Waves", "-Waves", "+Sits"], _events);

        _machine.SetState("Waves");
        _machine.SetState("Idle");
        _machine.SetState("Idle");                           // repeating the request enters the state immediately
        _waves.FinishExit();
        _idle.Next = "Sits";
        _machine.Update();
        Assert.Equal(["-Sits", "+Waves", "+Idle", "-Idle", "+Sits"], _events[5..]);
    }

    [Fact]
    public void State_can_request_a_change_while_it_is_updated_or_entered()
    {
        _machine.SetState("Idle");
        _idle.OnUpdate = () => _machine.SetState("Sits");    // after that, Update still returns "Idle"
        _machine.Update();
        Assert.Same(_sits, _machine.State);

        _idle.OnEnter = () => _machine.SetState("Sits");
        _machine.SetState("Waves");
        _machine.SetState("Idle");
        _waves.FinishExit();
        Assert.Same(_sits, _machine.State);
    }

    [Fact]
    public void State_requested_by_an_Entered_handler_waits_for_the_other_handlers()
    {
        _idle.Entered += _ => _machine.SetState("Waves");
        _idle.Entered += _ => _machine.SetState("Sits");
        _idle.OnEnter = () => _events.Add("idles");
        _idle.OnExit = () => _events.Add("idles no more");
        _machine.SetState("Idle");
        Assert.Equal(["+Idle", "idles", "idles no more", "-Idle", "+Sits"], _events);
    }

    [Fact]
    public void State_set_by_an_Exited_handler_can_request_another_change()
    {
        _machine.SetState("Sits");
        _machine.StateExited += state =>
        {
            if (state == _sits) _machine.SetState("Waves");
        };
        _waves.OnEnter = () => _machine.SetState("Idle");
        _machine.SetState("Idle");
        _waves.FinishExit();
        Assert.Same(_idle, _machine.State);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Exception_on_exit_or_entry_does_not_block_the_state_machine(bool isOnEntry)
    {
        using var play = new Play().ExpectErrors();
        _machine.SetAutoUpdateEnabled(true);
        _machine.SetState("Idle");
        Action fail = () => throw new InvalidOperationException("stumbles");
        if (isOnEntry) _waves.OnEnter = fail;
        else _idle.OnExit = fail;
        _idle.Next = "Waves";
        play.Step(2);
        Assert.Same(_waves, _machine.State);
        Assert.Equal(["+Idle", "-Idle", "+Waves"], _events);
        Assert.Contains("stumbles", Assert.Single(play.LogErrors));
        _machine.SetState("Sits");
        _waves.FinishExit();
        Assert.Same(_sits, _machine.State);
    }

    [Fact]
    public void Exception_or_missing_state_name_in_an_update_is_logged()
    {
        using var play = new Play().ExpectErrors();
        _machine.SetAutoUpdateEnabled(true);
        _machine.SetState("Idle");
        _idle.OnUpdate = () => throw new InvalidOperationException("hiccup");
        play.Step(2);
        Assert.Equal(2, play.LogErrors.Count(static error => error.StartsWith("StateMachine 'Tansy' encountered an error updating states. hiccup\n") && error.Contains("StateMachineTests.cs:line")));
        _idle.OnUpdate = null;
        _idle.Next = null;
        play.Step();
        Assert.Null(_machine.State);
        Assert.Contains("(Parameter 'name')", play.LogErrors[^1]);
        _machine.SetState("Sits");
        play.Step();
        Assert.Same(_sits, _machine.State);
    }

    [Fact]
    public void Two_states_cannot_have_the_same_name() => Assert.Equal("Could not add state $IDLE. A state with the same name already exists in the Tansy StateMachine.",
        Assert.Throws<ArgumentException>(() => _machine.Add(new TestState("IDLE"))).Message);
}
