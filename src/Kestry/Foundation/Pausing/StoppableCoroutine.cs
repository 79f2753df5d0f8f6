using Kestry.Pausing;

namespace Kestry.Types.Coroutines;

/// <summary>A task that stands still while the game is paused, if it is told to, and that can be stopped from outside.</summary>
public sealed class StoppableCoroutine : IEnumerator
{
    private readonly IEnumerator _enumerator;
    private readonly bool _isPausable;
    private bool _stop;

    public StoppableCoroutine(Component component, IEnumerator enumerator, bool isPausable)
    {
        _enumerator = enumerator;
        _isPausable = isPausable;
        component.StartTask(this);
    }

    public object? Current => _enumerator.Current;

    public bool MoveNext()
    {
        if (_isPausable && PauseManager.Instance.IsPaused) return !_stop;
        return !_stop && _enumerator.MoveNext();
    }

    public void Reset() => _enumerator.Reset();

    /// <summary>Ends it at its next step.</summary>
    public void Stop() => _stop = true;
}

/// <summary>Holds a task up while the game is paused.</summary>
public sealed class WaitIfPaused(bool waitForEndOfFrame) : IEnumerator
{
    public object? Current => waitForEndOfFrame ? Wait.EndOfFrame : null;
    public bool MoveNext() => !PauseManager.IsInstanceNull && PauseManager.Instance.IsPaused;
    public void Reset() { }
}

public static class MonoBehaviourExtensions
{
    public static StoppableCoroutine StartStoppableCoroutine(this Component component, IEnumerator enumerator, bool isPausable) => new(component, enumerator, isPausable);
}
