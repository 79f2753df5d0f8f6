namespace Kestry.Vellox.Tokens;

/// <summary>Creates tokens. An ID says which kind of token to create. IDs are not case-sensitive.</summary>
public interface ITokensService
{
    /// <summary>Creates a token and passes it to the callback in a later frame.</summary>
    /// <remarks>If that fails, the callback is never called.</remarks>
    /// <param name="skipPlaceOnNavMesh">
    /// If true, the token appears exactly at the position, even if the player character can't reach it.
    /// </param>
    /// <param name="failed">
    /// Called in a later frame if the token can't be created. Callers that wait for several tokens need this to stop
    /// waiting.
    /// </param>
    void GetTokenAsync(
        string id,
        Vector3 position,
        Quaternion rotation,
        Transform? parent,
        Action<IToken>? callback,
        bool skipPlaceOnNavMesh,
        Action? failed = null);
    /// <summary>
    /// Sets the provider that moves new tokens of this kind to positions that the player character can reach. If null,
    /// the tokens stay where they were requested.
    /// </summary>
    void SetPositionProvider(string id, ITokenPositionProvider? provider);
}

public class TokensService : ITokensService, IDisposable
{
    private readonly Dictionary<string, TokenRequestHandler> _requestHandlers = new(StringComparer.OrdinalIgnoreCase);

    public TokensService(IEnumerable<ITokenDescriptor?> descriptors)
    {
        ArgumentNullException.ThrowIfNull(descriptors);
        foreach (var descriptor in descriptors)
            if (descriptor is not null) _requestHandlers.Add(descriptor.ID, new(descriptor.TemplateReference));
    }

    public virtual void GetTokenAsync(
        string id,
        Vector3 position,
        Quaternion rotation,
        Transform? parent,
        Action<IToken>? callback,
        bool skipPlaceOnNavMesh,
        Action? failed = null)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (_requestHandlers.TryGetValue(id, out var handler))
            handler.EnqueueRequest(new(callback, position, rotation, parent, skipPlaceOnNavMesh, failed));
        else
            FrameLoop.Post(() => Guard.Raise(failed));
    }

    public virtual void SetPositionProvider(string id, ITokenPositionProvider? provider)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (_requestHandlers.TryGetValue(id, out var handler)) handler.PositionProvider = provider;
    }

    public virtual void Dispose()
    {
        _requestHandlers.Clear();
        GC.SuppressFinalize(this);
    }
}
