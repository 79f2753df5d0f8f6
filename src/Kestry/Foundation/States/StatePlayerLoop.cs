namespace Kestry.States;

/// <summary>Updates state machines automatically in each frame.</summary>
/// <remarks>
/// Each state machine is updated at the start of the frame phase that its <see cref="StateMachine.UpdateType"/>
/// selects.
/// </remarks>
internal static class StatePlayerLoop
{
    private static readonly List<StateUpdateLoop> s_stateUpdateLoops = [];

    static StatePlayerLoop() => Statics.Resetting += s_stateUpdateLoops.Clear;

    public static void Add(StateMachine stateMachine)
    {
        ArgumentNullException.ThrowIfNull(stateMachine);
        if (Find(stateMachine.UpdateType) is not { } loop)
        {
            Log.Warning($"Invalid update type {stateMachine.UpdateType} for StateMachine {stateMachine.Name}. Default to {typeof(Phase.Update)}");
            stateMachine.UpdateType = typeof(Phase.Update);
            loop = Find(stateMachine.UpdateType)!;
        }
        loop.Add(stateMachine);
    }

    public static void Remove(StateMachine stateMachine)
    {
        ArgumentNullException.ThrowIfNull(stateMachine);
        if (s_stateUpdateLoops.Find(loop => loop.Has(stateMachine)) is not { } loop)
        {
            Log.Error($"Cannot find player loop type {stateMachine.UpdateType} for StateMachine {stateMachine.Name}. Cannot disable auto update");
            return;
        }
        loop.Remove(stateMachine);
        // The loop of the default phase is always kept.
        if (loop.UpdateType == typeof(Phase.Update) || loop.HasStateMachines) return;
        loop.RemoveSubsystem();
        s_stateUpdateLoops.Remove(loop);
    }

    private static StateUpdateLoop? Find(Type updateType)
    {
        if (s_stateUpdateLoops.Find(loop => loop.UpdateType == updateType) is { } existing) return existing;
        if (!FrameLoop.GetCurrent().Phases.Any(phase => phase.Key == updateType)) return null;
        var created = new StateUpdateLoop(updateType);
        s_stateUpdateLoops.Add(created);
        return created;
    }
}

/// <summary>
/// Updates all state machines with the same <see cref="StateMachine.UpdateType"/>, in the order in which they were
/// added.
/// </summary>
internal sealed class StateUpdateLoop
{
    private readonly List<StateMachine> _stateMachines = [];
    private readonly Action _updateAll;
    private int _current = -1;                               // index of the state machine that is being updated

    public StateUpdateLoop(Type updateType)
    {
        UpdateType = updateType;
        _updateAll = UpdateAll;
        var loop = FrameLoop.GetCurrent();
        var ownEntry = new LoopEntry(typeof(StateUpdateLoop), _updateAll);
        FrameLoop.Set(loop.With(loop[updateType].With([ownEntry, .. loop[updateType].Entries])));
    }

    public Type UpdateType { get; }
    public bool HasStateMachines => _stateMachines.Count > 0;

    public bool Has(StateMachine machine) => _stateMachines.Contains(machine);

    public void Add(StateMachine machine)
    {
        if (!Has(machine)) _stateMachines.Add(machine);
    }

    /// <summary>Removes a state machine.</summary>
    /// <remarks>This is also possible during an update: all other state machines are still updated.</remarks>
    public void Remove(StateMachine machine)
    {
        int index = _stateMachines.IndexOf(machine);
        if (index < 0) return;
        _stateMachines.RemoveAt(index);
        if (index <= _current) _current--;
    }

    public void RemoveSubsystem()
    {
        var loop = FrameLoop.GetCurrent();
        var otherEntries = loop[UpdateType].Entries.Where(entry => entry.Call != _updateAll);
        FrameLoop.Set(loop.With(loop[UpdateType].With([.. otherEntries])));
    }

    private void UpdateAll()
    {
        for (_current = 0; _current < _stateMachines.Count; _current++)
            if (_stateMachines[_current].UpdateType == UpdateType) _stateMachines[_current].Update();
        _current = -1;
    }
}
