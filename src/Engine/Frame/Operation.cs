namespace Engine;

/// <summary>Something under way that a task can wait for.</summary>
public class Operation : IWait
{
    private Action? completed;

    public bool IsDone { get; private set; }
    public virtual float Progress => IsDone ? 1 : 0;
    bool IWait.KeepsWaiting => !IsDone;

    /// <summary>A listener that comes late is called at once.</summary>
    public event Action? Completed
    {
        add
        {
            if (IsDone) Guard.Raise(value);
            else completed += value;
        }
        remove => completed -= value;
    }

    internal void Finish()
    {
        if (IsDone) return;
        IsDone = true;
        Guard.Raise(completed);
        completed = null;
    }
}
