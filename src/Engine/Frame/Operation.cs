namespace Engine;

/// <summary>An operation that may take several frames. Coroutines can wait for it.</summary>
public class Operation : IWait
{
    private Action? _completed;

    public bool IsDone { get; private set; }
    public virtual float Progress => IsDone ? 1 : 0;
    bool IWait.KeepsWaiting => !IsDone;

    /// <summary>A handler that is added after completion is called immediately.</summary>
    public event Action? Completed
    {
        add
        {
            if (IsDone) Guard.Raise(value);
            else _completed += value;
        }
        remove => _completed -= value;
    }

    internal void Finish()
    {
        if (IsDone) return;
        IsDone = true;
        Guard.Raise(_completed);
        _completed = null;
    }
}
