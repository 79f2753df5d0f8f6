namespace Kestry.Initialization;

/// <summary>Sets up the game's services after the framework's modules have been initialized.</summary>
public abstract class GameInitializer : ScriptableInitializer
{
    public override void Initialize()
    {
        try
        {
            InitializeGame();
            OnSuccess();
        }
        catch
        {
            OnFailure();
            throw;
        }
    }

    protected abstract void InitializeGame();
}

public interface IInvocable
{
    void Invoke();
}

/// <summary>
/// An action that is stored as a settings file. For example, <see cref="AppInitializer"/> runs such actions when the
/// game has been initialized.
/// </summary>
public abstract class ScriptableAction : SettingsAsset, IInvocable
{
    public abstract void Invoke();
}
