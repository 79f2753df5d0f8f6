using Kestry.States;
using Kestry.Vellox.Events;

namespace Kestry.Vellox.Ftux;

/// <summary>A step of a tutorial. It starts with a callback, and ends when its trigger is invoked.</summary>
public class FtuxState : State
{
    private readonly string _stateToSwitchTo;
    private readonly Action? _stateStartCallback;
    private readonly EventWrapper _stateEndTrigger;
    private bool _stateEndTriggered;

    public FtuxState(string name, string stateToSwitchTo, Action? stateStartCallback, EventWrapper stateEndTrigger)
        : base(name)
    {
        if (string.IsNullOrEmpty(stateToSwitchTo)) throw new ArgumentNullException(nameof(stateToSwitchTo));
        ArgumentNullException.ThrowIfNull(stateEndTrigger);
        _stateToSwitchTo = stateToSwitchTo;
        _stateStartCallback = stateStartCallback;
        _stateEndTrigger = stateEndTrigger;
    }

    public override void Enter()
    {
        base.Enter();
        _stateEndTriggered = false;
        // Has to run before the callback, which may already invoke the trigger.
        _stateEndTrigger.Invoked += OnEndTriggered;
        // If the callback fails, the tutorial continues with the next step.
        if (_stateStartCallback is { } begin && !Guard.Run(begin)) OnEndTriggered();
    }

    public override void Exit()
    {
        _stateEndTrigger.Invoked -= OnEndTriggered;
        base.Exit();
    }

    public override string? Update() => _stateEndTriggered ? _stateToSwitchTo : base.Update();

    private void OnEndTriggered() => _stateEndTriggered = true;
}
