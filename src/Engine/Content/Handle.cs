namespace Engine;

public enum LoadStatus { InProgress, Succeeded, Failed }

/// <summary>
/// A loading by key, and afterwards the hold on what was loaded. It completes on the main thread in a later frame, never inside the call
/// that began it, so the caller has time to listen; who listens later still is called with the next frame.
/// </summary>
public abstract class Handle : IWait
{
    private Action? letGo;

    /// <summary>Until it is released.</summary>
    public bool IsValid { get; private set; } = true;
    public LoadStatus Status { get; private protected set; }
    public bool IsDone => Status != LoadStatus.InProgress;
    public Exception? Error { get; private protected set; }
    bool IWait.KeepsWaiting => IsValid && !IsDone;

    /// <summary>Gives up the hold: an instance is destroyed, a bundle may go. A second time does nothing.</summary>
    public void Release()
    {
        if (!IsValid) return;
        IsValid = false;
        Guard.Raise(letGo);
        letGo = null;
        Forget();
    }

    /// <summary>What its release ends. Comes too late when it was released meanwhile, and then happens at once.</summary>
    internal void OnReleased(Action end)
    {
        if (IsValid) letGo += end;
        else end();
    }

    private protected abstract void Forget();
}

public sealed class Handle<T> : Handle where T : class
{
    private readonly Func<T?>? loadNow;
    private Action<Handle<T>>? completed;
    private bool isCalling, isWaitedFor;

    /// <summary>None before it is done, after a failure and after its release.</summary>
    public T? Result { get; private set; }

    /// <param name="loadNow">The way to the result for somebody who blocks on it. Without one, the work under way is waited for.</param>
    internal Handle(Func<T?>? loadNow = null) => this.loadNow = loadNow;

    public event Action<Handle<T>>? Completed
    {
        add
        {
            completed += value;
            if (IsDone) CallSoon();
        }
        remove => completed -= value;
    }

    /// <summary>Uses the result when it comes; a failure is logged.</summary>
    public Handle<T> WhenLoaded(Action<T> use)
    {
        Completed += done =>
        {
            if (done.Error is { } error) Log.Exception(error);
            else if (done.Result is { } result) use(result);
        };
        return this;
    }

    /// <summary>Blocks until it is there. Listeners still are called with the next frame.</summary>
    public T? WaitForCompletion()
    {
        if (IsDone || !IsValid) return Result;
        isWaitedFor = true;
        if (loadNow is null) FrameLoop.DeliverUntil(() => IsDone);
        else
            try
            {
                Finish(loadNow());
            }
            catch (Exception e)
            {
                Fail(e);
            }
        return Result;
    }

    /// <summary>Only from work that is delivered at the start of a frame: listeners are called at once.</summary>
    internal void Finish(T? result)
    {
        if (IsDone || !IsValid) return;
        Result = result;
        Status = LoadStatus.Succeeded;
        Tell();
    }

    internal void Fail(Exception error)
    {
        if (IsDone || !IsValid) return;
        Error = error;
        Status = LoadStatus.Failed;
        Tell();
    }

    private protected override void Forget()
    {
        Result = null;
        completed = null;
    }

    private void Tell()
    {
        if (isWaitedFor) CallSoon();
        else Call();
    }

    private void CallSoon()
    {
        if (isCalling) return;
        isCalling = true;
        FrameLoop.Post(Call);
    }

    private void Call()
    {
        isCalling = false;
        var listeners = completed;
        completed = null;
        Guard.Raise(listeners, this);
    }
}

public static class InstanceHandles
{
    /// <summary>Uses a component of the new copy when it comes. A copy without it is logged, as any failure is.</summary>
    public static Handle<SceneObject> WhenLoaded<T>(this Handle<SceneObject> handle, Action<T> use) where T : class => handle.WhenLoaded(made => use(made.Need<T>()));
}
