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

    public object? Current { get; private set; }

    public bool MoveNext()
    {
        if (_stop) return false;
        if (_isPausable && PauseManager.Instance.IsPaused)
        {
            if (Current != Wait.EndOfFrame) Current = null;  // what it has waited for is over, and would hold it no longer
            return true;
        }
        if (!_enumerator.MoveNext()) return false;
        Current = _enumerator.Current;
        return true;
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
