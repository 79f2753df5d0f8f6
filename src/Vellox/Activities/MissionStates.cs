using Kestry.States;
using Kestry.Timing;
using Kestry.Vellox.Events;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Activities;

// The states of a mission. A state only decides when to change to the next one. Everything else is done by the mission,
// whose methods the states call.

/// <summary>The mission is available, but the player has not started it yet.</summary>
public sealed class IdleState : State
{
    private readonly IActivityMission _owner;
    private readonly EventWrapper _activityStartEvent;
    private bool _isActivityStarted;

    public IdleState(string name, IActivityMission owner, EventWrapper activityStartEvent) : base(name)
    {
        ArgumentNullException.ThrowIfNull(owner);
        ArgumentNullException.ThrowIfNull(activityStartEvent);
        (_owner, _activityStartEvent) = (owner, activityStartEvent);
    }

    public override void Enter()
    {
        base.Enter();
        _isActivityStarted = false;
        _activityStartEvent.Invoked += OnStarted;
        _owner.EnterIdle();
    }

    public override void Exit()
    {
        _activityStartEvent.Invoked -= OnStarted;
        base.Exit();
    }

    public override string? Update()
    {
        base.Update();
        return _isActivityStarted ? nameof(ActiveState) : Name;
    }

    private void OnStarted() => _isActivityStarted = true;
}

/// <summary>The mission is running.</summary>
/// <remarks>This state ends when the mission is completed, or when the player character walks away from it.</remarks>
public sealed class ActiveState : State
{
    private readonly IActivityMission _owner;
    private readonly Func<int> _isAbandoningCondition;
    private readonly EventWrapper _completedEvent;
    private bool _isCompleted;

    /// <param name="isAbandoningCondition">
    /// Returns a negative number while the player character is close enough, and a positive number if it is too far
    /// away. Returns 0 if the character is walking away but may still return.
    /// </param>
    public ActiveState(
        string name, IActivityMission owner, Func<int> isAbandoningCondition, EventWrapper completedEvent)
        : base(name)
    {
        ArgumentNullException.ThrowIfNull(owner);
        ArgumentNullException.ThrowIfNull(isAbandoningCondition);
        ArgumentNullException.ThrowIfNull(completedEvent);
        (_owner, _isAbandoningCondition, _completedEvent) = (owner, isAbandoningCondition, completedEvent);
    }

    public override void Enter()
    {
        base.Enter();
        _isCompleted = false;
        _completedEvent.Invoked += OnCompleted;
        // Otherwise the player would be stuck in a broken mission.
        if (!Guard.Run(_owner.StartActivity, _owner)) _owner.AbortActivity();
    }

    public override void Exit()
    {
        _completedEvent.Invoked -= OnCompleted;
        base.Exit();
    }

    public override string? Update()
    {
        base.Update();
        return _isCompleted ? nameof(PayoffState) : _isAbandoningCondition() >= 0 ? nameof(AbandoningState) : Name;
    }

    private void OnCompleted() => _isCompleted = true;
}

/// <summary>The player character is walking away from the mission and has some time to return.</summary>
public sealed class AbandoningState : State, IDisposable
{
    private readonly IActivityMission _owner;
    private readonly Func<int> _isAbandoningCondition;
    private readonly StageTimer _abandoningTimer;
    private bool _didTimerElapse;

    public AbandoningState(string name, IActivityMission owner, Func<int> isAbandoningCondition, float abandonDuration)
        : base(name)
    {
        ArgumentNullException.ThrowIfNull(owner);
        ArgumentNullException.ThrowIfNull(isAbandoningCondition);
        (_owner, _isAbandoningCondition) = (owner, isAbandoningCondition);
        _abandoningTimer = new(this, abandonDuration);
        _abandoningTimer.Completed += OnTimeIsUp;
    }

    /// <summary>Seconds. 0 if the timer is not running.</summary>
    public float AbandonTimeRemaining => _abandoningTimer is { IsStarted: true } running ? running.TimeRemaining : 0;

    public void Dispose() => _abandoningTimer.Dispose();

    public override void Enter()
    {
        base.Enter();
        _didTimerElapse = false;
        _abandoningTimer.Start();
        _owner.SetBeingAbandoned(true);
    }

    public override void Exit()
    {
        _owner.SetBeingAbandoned(false);
        _abandoningTimer.Stop();
        base.Exit();
    }

    public override string? Update()
    {
        base.Update();
        int distance = _isAbandoningCondition();
        if (distance < 0) return nameof(ActiveState);
        if (distance == 0 && !_didTimerElapse) return Name;
        _owner.SetExitPoint(nameof(EventTelemetry.EventPropertyValue.walked_away));
        return nameof(AbandonedState);
    }

    private void OnTimeIsUp(ITimer timer) => _didTimerElapse = true;
}

/// <summary>Aborts the mission, which then becomes available again.</summary>
public sealed class AbandonedState : State
{
    private readonly IActivityMission _owner;

    public AbandonedState(string name, IActivityMission owner) : base(name)
    {
        ArgumentNullException.ThrowIfNull(owner);
        _owner = owner;
    }

    public override void Enter()
    {
        base.Enter();
        _owner.AbortActivity();
    }

    public override string? Update()
    {
        base.Update();
        return nameof(IdleState);
    }
}

/// <summary>The player receives the reward.</summary>
public sealed class PayoffState : State
{
    private readonly IActivityMission _owner;
    private readonly ActivityPayoff _payoff;
    private bool _isPayoffComplete;

    public PayoffState(string name, IActivityMission owner, ActivityPayoff payoff) : base(name)
    {
        ArgumentNullException.ThrowIfNull(owner);
        ArgumentNullException.ThrowIfNull(payoff);
        (_owner, _payoff) = (owner, payoff);
    }

    public override void Enter()
    {
        base.Enter();
        _isPayoffComplete = false;
        _payoff.Completed += OnPayoffCompleted;
        // If the payoff did not raise Completed, the mission would never leave its PayoffState.
        if (!Guard.Run(_owner.PlayPayoff, _owner)) _payoff.InvokeCompleted();
    }

    public override void Exit()
    {
        _payoff.Completed -= OnPayoffCompleted;
        base.Exit();
    }

    public override string? Update()
    {
        base.Update();
        return _isPayoffComplete ? nameof(WaitingState) : Name;
    }

    private void OnPayoffCompleted(IActivityMission mission) => _isPayoffComplete = true;
}

/// <summary>The mission is on cooldown. Without a timer, the cooldown lasts until the stage is unloaded.</summary>
public sealed class WaitingState : State
{
    private readonly IActivityMission _owner;
    private readonly ITimer? _waitTimer;
    private bool _isWaitDone;

    public WaitingState(string name, IActivityMission owner, ITimer? waitTimer) : base(name)
    {
        ArgumentNullException.ThrowIfNull(owner);
        (_owner, _waitTimer) = (owner, waitTimer);
    }

    public override void Enter()
    {
        base.Enter();
        _isWaitDone = false;
        _waitTimer?.Completed += OnWaitDone;
        _owner.EnterWaiting();
    }

    public override void Exit()
    {
        _waitTimer?.Completed -= OnWaitDone;
        base.Exit();
    }

    public override string? Update()
    {
        base.Update();
        return _isWaitDone ? nameof(IdleState) : Name;
    }

    private void OnWaitDone(ITimer timer) => _isWaitDone = true;
}
