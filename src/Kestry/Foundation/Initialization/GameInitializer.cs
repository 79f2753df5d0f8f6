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

/// <summary>An action that content can run, for example after the app has started.</summary>
public abstract class ScriptableAction : SettingsAsset, IInvocable
{
    public abstract void Invoke();
}
