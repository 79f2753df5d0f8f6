namespace Kestry.Initialization;

/// <summary>Starts something and says, now or later, how it went. Each run of the program begins with all of them not initialized.</summary>
public abstract class ScriptableInitializer : SettingsAsset
{
    [Authored] private bool _haltOnFailure = false;
    private bool _isInitialized;

    public event Action<ScriptableInitializer>? Succeeded;
    public event Action<ScriptableInitializer>? Failed;

    public bool HaltOnFailure => _haltOnFailure;
    public virtual bool IsInitialized => _isInitialized;

    protected override void OnWake() => Forget();
    protected override void OnDisabled() => Forget();
    protected override void OnEnabled() => Forget();

    /// <summary>Ends in <see cref="OnSuccess"/> or <see cref="OnFailure"/>, at once or in a later frame.</summary>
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

    private void Forget()
    {
        _isInitialized = false;
        Succeeded = Failed = null;
    }
}
