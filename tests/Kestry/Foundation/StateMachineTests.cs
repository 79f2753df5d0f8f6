using Kestry.States;

namespace Kestry.Tests;

public sealed class StateMachineTests
{
    /// <summary>Does what the test tells it, and may take its time to go.</summary>
    private sealed class Mood(string name, bool lingers = false) : State(name)
    {
        public Action? OnUpdate, OnEnter, OnExit;
        public string? Next = name;

        public void Leave() => base.Exit();

        public override void Enter()
        {
            base.Enter();
            OnEnter?.Invoke();
        }

        public override void Exit()
        {
            OnExit?.Invoke();
            if (!lingers) base.Exit();
        }

        public override string? Update()
        {
            OnUpdate?.Invoke();
            return Next;
        }
    }

    private readonly List<string> diary = [];
    private readonly StateMachine machine = new() { Name = "Tansy" };
    private readonly Mood idle = new("Idle"), waves = new("Waves", lingers: true), sits = new("Sits");

    public StateMachineTests()
    {
        foreach (var mood in (Mood[])[idle, waves, sits]) machine.Add(mood);
        machine.StateEntered += state => diary.Add("+" + state.Name);
        machine.StateExited += state => diary.Add("-" + state.Name);
    }

    [Fact]
    public void Who_takes_time_to_go_is_waited_for_and_the_last_wish_counts()
    {
        machine.SetState("idle");
        idle.Next = "Waves";
        machine.Update();
        waves.Next = "Idle";
        for (int i = 0; i < 3; i++) machine.Update();        // says so again and again, and still waves
        Assert.Same(waves, machine.State);
        machine.SetState("Sits");
        waves.Leave();
        waves.Leave();                                       // is gone already
        Assert.Equal(["+Idle", "-Idle", "+Waves", "-Waves", "+Sits"], diary);

        machine.SetState("Waves");
        machine.SetState("Idle");
        machine.SetState("Idle");                            // now
        waves.Leave();
        idle.Next = "Sits";
        machine.Update();
        Assert.Equal(["-Sits", "+Waves", "+Idle", "-Idle", "+Sits"], diary[5..]);
    }

    [Fact]
    public void What_is_wished_for_from_within_a_state_comes_true()
    {
        machine.SetState("Idle");
        idle.OnUpdate = () => machine.SetState("Sits");      // and then it answers "Idle"
        machine.Update();
        Assert.Same(sits, machine.State);

        idle.OnEnter = () => machine.SetState("Sits");
        machine.SetState("Waves");
        machine.SetState("Idle");
        waves.Leave();
        Assert.Same(sits, machine.State);
    }

    [Fact]
    public void What_is_wished_for_on_hearing_of_a_state_comes_when_all_have_heard()
    {
        idle.Entered += _ => machine.SetState("Waves");
        idle.Entered += _ => machine.SetState("Sits");
        idle.OnEnter = () => diary.Add("idles");
        idle.OnExit = () => diary.Add("idles no more");
        machine.SetState("Idle");
        Assert.Equal(["+Idle", "idles", "idles no more", "-Idle", "+Sits"], diary);
    }

    [Fact]
    public void Who_is_chosen_on_hearing_that_another_has_gone_may_wish_for_a_third()
    {
        machine.SetState("Sits");
        machine.StateExited += state =>
        {
            if (state == sits) machine.SetState("Waves");
        };
        waves.OnEnter = () => machine.SetState("Idle");
        machine.SetState("Idle");
        waves.Leave();
        Assert.Same(idle, machine.State);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Who_fails_on_the_way_out_or_in_sticks_nowhere(bool isOnTheWayIn)
    {
        using var play = new Play().ExpectErrors();
        machine.SetAutoUpdateEnabled(true);
        machine.SetState("Idle");
        Action stumble = () => throw new InvalidOperationException("stumbles");
        if (isOnTheWayIn) waves.OnEnter = stumble;
        else idle.OnExit = stumble;
        idle.Next = "Waves";
        play.Step(2);
        Assert.Same(waves, machine.State);
        Assert.Equal(["+Idle", "-Idle", "+Waves"], diary);
        Assert.Contains("stumbles", Assert.Single(play.LogErrors));
        machine.SetState("Sits");
        waves.Leave();
        Assert.Same(sits, machine.State);
    }

    [Fact]
    public void A_state_that_fails_or_names_none_is_logged_and_the_frame_goes_on()
    {
        using var play = new Play().ExpectErrors();
        machine.SetAutoUpdateEnabled(true);
        machine.SetState("Idle");
        idle.OnUpdate = () => throw new InvalidOperationException("hiccup");
        play.Step(2);
        Assert.Equal(2, play.LogErrors.Count(error => error == "StateMachine 'Tansy' encountered an error updating states. hiccup"));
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
    public void Two_states_cannot_share_a_name() => Assert.Equal("Could not add state $IDLE. A state with the same name already exists in the Tansy StateMachine.",
        Assert.Throws<ArgumentException>(() => machine.Add(new Mood("IDLE"))).Message);
}
