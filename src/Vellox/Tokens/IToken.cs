namespace Kestry.Vellox.Tokens;

/// <summary>An item that the player character collects, such as shimmer.</summary>
public interface IToken
{
    event Action<IToken>? CollectionEnded;
    event Action<IToken>? CollectionStarted;
    event Action<IToken>? SpawningStarted;
    event Action<IToken>? SpawningEnded;

    /// <summary>Null once it has been destroyed.</summary>
    SceneObject? SceneObject { get; }
    /// <param name="skipCollectionBehaviour">
    /// If true, the token is collected immediately, without its <see cref="TokenCollectBehaviour"/>.
    /// </param>
    void Collect(bool skipCollectionBehaviour);
}

/// <summary>The animation with which a token appears. Subclasses call <see cref="OnCompleted"/> at its end.</summary>
public abstract class TokenSpawnBehaviour : Component
{
    public event Action<TokenSpawnBehaviour>? Completed;

    public abstract void Spawn(Vector3 initialPosition, Vector3 finalPosition, float delay);
    protected virtual void OnCompleted() => Guard.Raise(Completed, this);
}

/// <summary>The animation of a token that is being collected.</summary>
/// <remarks>Subclasses call <see cref="OnCompleted"/> at its end.</remarks>
public abstract class TokenCollectBehaviour : Component
{
    public event Action<TokenCollectBehaviour>? Completed;

    public abstract void Activate();
    protected virtual void OnCompleted() => Guard.Raise(Completed, this);
}
