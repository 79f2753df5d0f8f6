namespace Engine;

public enum LoadStatus { InProgress, Succeeded, Failed }

/// <summary>
/// A request to load content by its key. After completion, the handle keeps the result loaded until the handle is
/// released.
/// </summary>
/// <remarks>
/// A handle completes on the main thread in a later frame, so that the caller has time to add event handlers. Only
/// <see cref="Handle{T}.WaitForCompletion"/> completes it earlier. An event handler that is added after completion is
/// called in the next frame.
/// </remarks>
public abstract class Handle : IWait
{
    private Action? _released;

    /// <summary>False after the handle was released. Remains true if loading has failed.</summary>
    public bool IsValid { get; private set; } = true;
    public LoadStatus Status { get; private protected set; }
    public bool IsDone => Status != LoadStatus.InProgress;
    public Exception? Error { get; private protected set; }
    bool IWait.KeepsWaiting => IsValid && !IsDone;

    /// <summary>
    /// Releases the loaded content: unloads a scene, destroys the copy of a template, and closes a bundle that nothing
    /// else uses. A second call does nothing.
    /// </summary>
    public void Release()
    {
        if (!IsValid) return;
        IsValid = false;
        Guard.Raise(_released);
        _released = null;
        Forget();
    }

    /// <summary>Adds a callback for the release.</summary>
    /// <remarks>If the handle was already released, the callback runs immediately.</remarks>
    internal void OnReleased(Action callback)
    {
        if (IsValid) _released += callback;
        else callback();
    }

    private protected abstract void Forget();
}

public sealed class Handle<T> : Handle where T : class
{
    private readonly Func<T?>? _loadNow;
    private Action<Handle<T>>? _completed;
    private bool _isCallScheduled, _isBlocking;

    /// <param name="loadNow">
    /// Loads the result immediately when <see cref="WaitForCompletion"/> is called. If null, that call waits for
    /// another thread.
    /// </param>
    internal Handle(Func<T?>? loadNow = null) => _loadNow = loadNow;

    /// <summary>Null until the handle has completed, after a failure, and after <see cref="Handle.Release"/>.</summary>
    public T? Result { get; private set; }

    public event Action<Handle<T>>? Completed
    {
        add
        {
            _completed += value;
            if (IsDone) CallInNextFrame();
        }
        remove => _completed -= value;
    }

    /// <summary>Calls a method with the result as soon as it is loaded. A failure is logged.</summary>
    public Handle<T> WhenLoaded(Action<T> callback)
    {
        Completed += done =>
        {
            if (done.Error is { } error) Log.Exception(error);
            else if (done.Result is { } result) callback(result);
        };
        return this;
    }

    /// <summary>Blocks until the result is loaded.</summary>
    /// <remarks>The handlers of <see cref="Completed"/> are not called by this method, but in the next frame.</remarks>
    public T? WaitForCompletion()
    {
        if (IsDone || !IsValid) return Result;
        _isBlocking = true;
        if (_loadNow is null) FrameLoop.DeliverUntil(() => IsDone);
        else
            try
            {
                Finish(_loadNow());
            }
            catch (Exception e)
            {
                Fail(e);
            }
        return Result;
    }

    /// <summary>Sets the result and calls the handlers.</summary>
    /// <remarks>
    /// Call this method only at the start of a frame. Otherwise a handler might run before the method that started the
    /// request has returned.
    /// </remarks>
    internal void Finish(T? result)
    {
        if (IsDone || !IsValid) return;
        Result = result;
        Status = LoadStatus.Succeeded;
        NotifyHandlers();
    }

    internal void Fail(Exception error)
    {
        if (IsDone || !IsValid) return;
        Error = error;
        Status = LoadStatus.Failed;
        NotifyHandlers();
    }

    private protected override void Forget()
    {
        Result = null;
        _completed = null;
    }

    private void NotifyHandlers()
    {
        if (_isBlocking) CallInNextFrame();
        else CallHandlers();
    }

    private void CallInNextFrame()
    {
        if (_isCallScheduled) return;
        _isCallScheduled = true;
        FrameLoop.Post(CallHandlers);
    }

    private void CallHandlers()
    {
        _isCallScheduled = false;
        var handlers = _completed;
        _completed = null;
        Guard.Raise(handlers, this);
    }
}

public static class InstanceHandles
{
    /// <summary>
    /// Calls a method when the new copy of a template is ready, and passes a component of this copy. If the copy has no
    /// such component, this is logged like any failure.
    /// </summary>
    public static Handle<SceneObject> WhenLoaded<T>(this Handle<SceneObject> handle, Action<T> callback)
        where T : class =>
        handle.WhenLoaded(made => callback(made.Need<T>()));
}
