namespace Kestry.States;

public interface IState
{
    event Action<IState>? Entered;
    event Action<IState>? Exited;
    string Name { get; }
    void Enter();
    void Exit();
    /// <summary>Returns the name of the next state, or this state's own name to stay in it.</summary>
    string? Update();
}

/// <summary>
/// A state with a name. A subclass that takes time to exit has to call <c>base.Exit</c> at the end, which raises
/// <see cref="Exited"/>.
/// </summary>
public class State : IState
{
    public State(string name)
    {
        ArgumentNullException.ThrowIfNull(name);
        Name = name;
    }

    public event Action<IState>? Entered;
    public event Action<IState>? Exited;

    public string Name { get; }

    public virtual void Enter() => Guard.Raise(Entered, this);
    public virtual void Exit() => Guard.Raise(Exited, this);
    public virtual string? Update() => Name;
}
