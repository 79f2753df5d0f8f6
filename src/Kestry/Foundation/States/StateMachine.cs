namespace Kestry.States;

/// <summary>
/// Is in one state at a time and changes by name. The next state is entered when the current one reports that it has exited, at once or
/// later. Names are looked up in any case, but compared as they are written.
/// </summary>
public sealed class StateMachine
{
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

    /// <summary>The phase of the frame in which it updates itself. A change counts from the next time that is switched on.</summary>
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

    /// <summary>
    /// Who asks again for the state that is already on its way gets it at once, however long the present one would take to go. What is asked for
    /// while a state is being entered comes when that is over and all have heard of it.
    /// </summary>
    public void SetState(string name)
    {
        if (name is null)
        {
            _state?.Exit();                                 // it is over, and nothing follows
            throw new ArgumentNullException(nameof(name));
        }
        if (_state is null || _nextState == name && !_isEntering)
        {
            _nextState = null;
            ChangeState(name);
            return;
        }
        _nextState = name;
        if (!_isEntering) Leave(_state);
    }

    public void Update()
    {
        if (_state is not { } current) return;
        try
        {
            var next = current.Update();
            if (_state is null) throw new NullReferenceException("State is null returning from Update().");
            // What a state answers that is no longer the current one, or is on its way out, has been overtaken.
            if (ReferenceEquals(_state, current) && next != current.Name && _nextState is null) SetState(next!);
        }
        catch (Exception e)
        {
            Log.Error($"StateMachine '{_name}' encountered an error updating states. {e.Message}");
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
            if (_nextState is not null) OnStateExited(state);           // who fails on the way out has gone all the same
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
        // Who has heard of it may have chosen another one, which has a wish of its own.
        if (_state is not null || _nextState is not { } next) return;
        _nextState = null;                                  // a state may ask for the next one from within
        ChangeState(next);
    }
}
