namespace Kestry.Initialization;

/// <summary>
/// Base class for the initialization of a module or of the game. Success or failure is reported immediately or later,
/// and reset at each launch.
/// </summary>
public abstract class ScriptableInitializer : SettingsAsset
{
    [Authored] private bool _haltOnFailure = false;
    private bool _isInitialized;

    public event Action<ScriptableInitializer>? Succeeded;
    public event Action<ScriptableInitializer>? Failed;

    /// <summary>
    /// Whether a failure prevents the start of the game. Only works for the last module in the list; for all others, it
    /// only affects the log.
    /// </summary>
    public bool HaltOnFailure => _haltOnFailure;
    public virtual bool IsInitialized => _isInitialized;

    protected override void OnWake() => ResetState();
    protected override void OnDisabled() => ResetState();
    protected override void OnEnabled() => ResetState();

    /// <summary>Calls <see cref="OnSuccess"/> or <see cref="OnFailure"/>, immediately or in a later frame.</summary>
    public abstract void Initialize();

    protected virtual void OnFailure()
    {
        _isInitialized = false;
        Guard.Raise(Failed, this);
    }

    protected virtual void OnSuccess()
    {
        _isInitialized = true;
        Guard.Raise(Succeeded, this);
    }

    private void ResetState()
    {
        _isInitialized = false;
        Succeeded = Failed = null;
    }
}
