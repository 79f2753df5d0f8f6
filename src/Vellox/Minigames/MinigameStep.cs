namespace Kestry.Vellox.Minigames;

/// <summary>
/// Base class for steps. A step without anything to load is loaded immediately. Other steps override
/// <see cref="IsLoaded"/>, and call <see cref="CheckStepLoadStatus"/> whenever a part has been loaded.
/// </summary>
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
    /// <summary>
    /// Called twice for the last step of a minigame: when the step has ended, and when the minigame is unloaded.
    /// </summary>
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

    /// <summary>Raises <see cref="Loaded"/> once, as soon as everything is loaded.</summary>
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
