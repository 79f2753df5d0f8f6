namespace Kestry.Initialization;

/// <summary>Sets up the services of the game once the framework's modules have started.</summary>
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

/// <summary>Something that content can have done, such as the first steps after start-up.</summary>
public abstract class ScriptableAction : SettingsAsset, IInvocable
{
    public abstract void Invoke();
}
