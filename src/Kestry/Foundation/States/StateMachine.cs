namespace Kestry.States;

/// <summary>
/// A state machine with one current state. <see cref="SetState"/> selects the next state by its name.
/// </summary>
/// <remarks>
/// The next state is entered when the current one raises <see cref="IState.Exited"/>, which may be immediately or
/// later.
/// </remarks>
public sealed class StateMachine
{
    // Ignores case, unlike the comparisons of names below.
    private readonly Dictionary<string, IState> _statesByName = new(StringComparer.OrdinalIgnoreCase);
    private bool _isAutoUpdateEnabled, _isEntering;
    private string _name = "";
    private string? _nextState;
    private IState? _state;

    public event Action<IState>? StateEntered;
    public event Action<IState>? StateExited;

    public string Name
    {
        get => _name;
        set
        {
            ArgumentNullException.ThrowIfNull(value, "name");
            _name = value;
        }
    }

    public IState? State => _state;
    public IEnumerable<IState> States => _statesByName.Values;

    /// <summary>The frame phase of automatic updates.</summary>
    /// <remarks>A change takes effect when automatic updates are enabled the next time.</remarks>
    public Type UpdateType { get; set; } = typeof(Phase.Update);

    public void Add(IState state)
    {
        ArgumentNullException.ThrowIfNull(state);
        if (_statesByName.ContainsKey(state.Name))
            throw new ArgumentException($"Could not add state ${state.Name}. A state with the same name already exists in the {_name} StateMachine.");
        state.Entered += OnStateEntered;
        state.Exited += OnStateExited;
        _statesByName[state.Name] = state;
    }

    public IState? Get(string name)
    {
        ArgumentNullException.ThrowIfNull(name);
        return _statesByName.GetValueOrDefault(name);
    }

    /// <summary>Exits the current state, then enters the state with the given name.</summary>
    /// <remarks>
    /// While the current state is still exiting, a second call with the same name enters the new state immediately.
    /// </remarks>
    public void SetState(string name)
    {
        if (name is null)
        {
            _state?.Exit();                                 // from now on, the machine has no state
            throw new ArgumentNullException(nameof(name));
        }
        if (_state is null || _nextState == name && !_isEntering)
        {
            _nextState = null;
            ChangeState(name);
            return;
        }
        _nextState = name;
        // If the current state is still being entered, it can't exit yet. In that case, ChangeState() makes it exit
        // when Enter() has returned.
        if (!_isEntering) Leave(_state);
    }

    public void Update()
    {
        if (_state is not { } current) return;
        try
        {
            var next = current.Update();
            if (_state is null) throw new NullReferenceException("State is null returning from Update().");
            // Ignore the name that Update has returned if the current state has been changed in the meantime, or is
            // already exiting.
            if (ReferenceEquals(_state, current) && next != current.Name && _nextState is null) SetState(next!);
        }
        catch (Exception e)
        {
            Log.Error($"StateMachine '{_name}' encountered an error updating states. {e.Message}", e);
        }
    }

    public void SetAutoUpdateEnabled(bool enabled)
    {
        if (enabled == _isAutoUpdateEnabled) return;
        _isAutoUpdateEnabled = enabled;
        if (enabled) StatePlayerLoop.Add(this);
        else StatePlayerLoop.Remove(this);
    }

    private void ChangeState(string name)
    {
        _state = Get(name);
        if (_state is null) return;
        _isEntering = true;
        try
        {
            _state.Enter();
        }
        finally
        {
            _isEntering = false;
            if (_state is not null && _nextState is not null) Leave(_state);
        }
    }

    private void Leave(IState state)
    {
        try
        {
            state.Exit();
        }
        catch
        {
            // A state that throws an exception while exiting counts as exited.
            if (_nextState is not null) OnStateExited(state);
            throw;
        }
    }

    private void OnStateEntered(IState state)
    {
        ArgumentNullException.ThrowIfNull(state);
        Guard.Raise(StateEntered, state);
    }

    private void OnStateExited(IState state)
    {
        ArgumentNullException.ThrowIfNull(state);
        if (!ReferenceEquals(state, _state)) return;
        _state = null;
        Guard.Raise(StateExited, state);
        // If a handler of StateExited has called SetState(), the state that it has set replaces the pending one.
        if (_state is not null || _nextState is not { } next) return;
        // Cleared first, because the next state may request another change while it is being entered.
        _nextState = null;
        ChangeState(next);
    }
}
