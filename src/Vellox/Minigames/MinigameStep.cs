namespace Kestry.Vellox.Minigames;

/// <summary>One with nothing to load is loaded at once. Others say in <see cref="IsLoaded"/> what they wait for.</summary>
public abstract class MinigameStep : IMinigameStep, IDisposable
{
    private bool _wasLoaded;

    public event Action<IMinigameStep>? Ended;
    public event Action<IMinigameStep>? Loaded;
    public event Action<IMinigameStep>? Started;
    public event Action<IMinigameStep>? Unloaded;

    public virtual Transform? RootTransform { get; set; }
    public virtual bool IsLoaded => true;

    public virtual void Load() => CheckStepLoadStatus();
    public virtual void StartStep() => OnStarted();
    public virtual void EndStep() => OnEnded();
    /// <summary>The last step hears of it twice.</summary>
    public virtual void Unload()
    {
        _wasLoaded = false;
        OnUnloaded();
    }

    public virtual void Dispose()
    {
        Ended = Loaded = Started = Unloaded = null;
        RootTransform = null;
        GC.SuppressFinalize(this);
    }

    /// <summary>Whenever something has come: the last thing makes it ready.</summary>
    protected void CheckStepLoadStatus()
    {
        if (_wasLoaded || !IsLoaded) return;
        _wasLoaded = true;
        OnLoaded();
    }

    protected virtual void OnEnded() => Guard.Raise(Ended, this);
    protected virtual void OnLoaded() => Guard.Raise(Loaded, this);
    protected virtual void OnStarted() => Guard.Raise(Started, this);
    protected virtual void OnUnloaded() => Guard.Raise(Unloaded, this);
}
