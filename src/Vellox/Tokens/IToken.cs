namespace Kestry.Vellox.Tokens;

/// <summary>A small thing that the child's character picks up.</summary>
public interface IToken
{
    event Action<IToken>? CollectionEnded;
    event Action<IToken>? CollectionStarted;
    event Action<IToken>? SpawningStarted;
    event Action<IToken>? SpawningEnded;

    /// <summary>None once it has been destroyed.</summary>
    SceneObject? SceneObject { get; }
    /// <param name="skipCollectionBehaviour">At once, with no way to wherever it goes.</param>
    void Collect(bool skipCollectionBehaviour);
}

/// <summary>How a token comes.</summary>
public abstract class TokenSpawnBehaviour : Component
{
    public event Action<TokenSpawnBehaviour>? Completed;

    public abstract void Spawn(Vector3 initialPosition, Vector3 finalPosition, float delay);
    protected virtual void OnCompleted() => Guard.Tell(Completed, this);
}

/// <summary>How a token goes.</summary>
public abstract class TokenCollectBehaviour : Component
{
    public event Action<TokenCollectBehaviour>? Completed;

    public abstract void Activate();
    protected virtual void OnCompleted() => Guard.Tell(Completed, this);
}
