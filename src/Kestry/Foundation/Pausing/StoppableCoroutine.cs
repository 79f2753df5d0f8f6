using Kestry.Pausing;

namespace Kestry.Types.Coroutines;

/// <summary>
/// A coroutine that can be stopped, and that can be set to wait while the game is paused. Another coroutine can yield
/// this object to wait for its end.
/// </summary>
public sealed class StoppableCoroutine : IEnumerator
{
    private readonly TaskHandle _task;

    public StoppableCoroutine(Component component, IEnumerator enumerator, bool isPausable) =>
        _task = component.StartTask(isPausable ? RunUnlessPaused(enumerator) : enumerator);

    public void Stop() => _task.Stop();

    // These members let another coroutine wait for this one. They are not needed to run it.
    public object Current => _task;
    public bool MoveNext() => !_task.IsDone;
    public void Reset() { }

    private static IEnumerator RunUnlessPaused(IEnumerator coroutine)
    {
        using var disposable = coroutine as IDisposable;
        object? current = null;
        while (true)
        {
            if (PauseManager.Instance.IsPaused) yield return new WaitIfPaused(current == Wait.EndOfFrame);
            if (!coroutine.MoveNext()) yield break;
            current = coroutine.Current;
            yield return current is IEnumerator inner ? RunUnlessPaused(inner) : current;
        }
    }
}

/// <summary>Waits until the game is no longer paused.</summary>
public sealed class WaitIfPaused(bool waitForEndOfFrame) : IEnumerator
{
    public object? Current => waitForEndOfFrame ? Wait.EndOfFrame : null;
    public bool MoveNext() => !PauseManager.IsInstanceNull && PauseManager.Instance.IsPaused;
    public void Reset() { }
}

public static class MonoBehaviourExtensions
{
    public static StoppableCoroutine StartStoppableCoroutine(
        this Component component, IEnumerator enumerator, bool isPausable) =>
        new(component, enumerator, isPausable);
}
