using Kestry.Pausing;

namespace Kestry.Types.Coroutines;

/// <summary>A task that stands still while the game is paused, if it is told to, and that can be stopped from outside. Another one may wait for it.</summary>
public sealed class StoppableCoroutine : IEnumerator
{
    private readonly TaskHandle _task;

    public StoppableCoroutine(Component component, IEnumerator enumerator, bool isPausable) =>
        _task = component.StartTask(isPausable ? HoldDuringPause(enumerator) : enumerator);

    public void Stop() => _task.Stop();

    // It goes on by itself: these are for who waits for it.
    public object Current => _task;
    public bool MoveNext() => !_task.IsDone;
    public void Reset() { }

    private static IEnumerator HoldDuringPause(IEnumerator steps)
    {
        using var left = steps as IDisposable;
        object? wait = null;
        while (true)
        {
            if (PauseManager.Instance.IsPaused) yield return new WaitIfPaused(wait == Wait.EndOfFrame);
            if (!steps.MoveNext()) yield break;
            wait = steps.Current;
            yield return wait is IEnumerator inner ? HoldDuringPause(inner) : wait;
        }
    }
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
