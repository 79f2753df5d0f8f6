namespace Kestry.States;

public interface IState
{
    event Action<IState>? Entered;
    event Action<IState>? Exited;
    string Name { get; }
    void Enter();
    void Exit();
    /// <summary>The name of the state to be in after it; the own one to stay.</summary>
    string? Update();
}

/// <summary>A state by its name. One whose exit takes time raises <see cref="Exited"/> when it is over.</summary>
public class State : IState
{
    public event Action<IState>? Entered;
    public event Action<IState>? Exited;

    public string Name { get; }

    public State(string name)
    {
        ArgumentNullException.ThrowIfNull(name);
        Name = name;
    }

    public virtual void Enter() => Guard.Raise(Entered, this);
    public virtual void Exit() => Guard.Raise(Exited, this);
    public virtual string? Update() => Name;
}
