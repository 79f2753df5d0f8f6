using Kestry.States;
using Kestry.Vellox.Events;

namespace Kestry.Vellox.Ftux;

/// <summary>A step of a lesson: begins with a call, and lasts until somebody raises its trigger.</summary>
public class FtuxState : State
{
    private readonly string _stateToSwitchTo;
    private readonly Action? _stateStartCallback;
    private readonly EventWrapper _stateEndTrigger;
    private bool _stateEndTriggered;

    public FtuxState(string name, string stateToSwitchTo, Action? stateStartCallback, EventWrapper stateEndTrigger) : base(name)
    {
        if (string.IsNullOrEmpty(stateToSwitchTo)) throw new ArgumentNullException(nameof(stateToSwitchTo));
        ArgumentNullException.ThrowIfNull(stateEndTrigger);
        (_stateToSwitchTo, _stateStartCallback, _stateEndTrigger) = (stateToSwitchTo, stateStartCallback, stateEndTrigger);
    }

    public override void Enter()
    {
        base.Enter();
        _stateEndTriggered = false;
        _stateEndTrigger.Invoked += OnEndTriggered;          // before the call, which may end it at once
        if (_stateStartCallback is { } begin && !Guard.Run(begin)) OnEndTriggered();       // the lesson goes on without it
    }

    public override void Exit()
    {
        _stateEndTrigger.Invoked -= OnEndTriggered;
        base.Exit();
    }

    public override string? Update() => _stateEndTriggered ? _stateToSwitchTo : base.Update();

    private void OnEndTriggered() => _stateEndTriggered = true;
}
