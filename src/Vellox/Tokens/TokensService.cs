namespace Kestry.Vellox.Tokens;

/// <summary>Makes tokens for those who want some to lie about.</summary>
public interface ITokensService
{
    /// <summary>The callback gets the token in a later frame; never, when there is none to be had.</summary>
    /// <param name="missed">Is told of that, when somebody waits for several.</param>
    void GetTokenAsync(string id, Vector3 position, Quaternion rotation, Transform? parent, Action<IToken>? callback, bool skipPlaceOnNavMesh, Action? missed = null);
    /// <summary>Moves tokens of that kind to where somebody can pick them up.</summary>
    void SetPositionProvider(string id, ITokenPositionProvider? provider);
}

/// <summary>Names are the same in capitals and in small letters.</summary>
public class TokensService : ITokensService, IDisposable
{
    private readonly Dictionary<string, TokenRequestHandler> _requestHandlers = new(StringComparer.OrdinalIgnoreCase);

    public TokensService(IEnumerable<ITokenDescriptor?> descriptors)
    {
        ArgumentNullException.ThrowIfNull(descriptors);
        foreach (var descriptor in descriptors)
            if (descriptor is not null) _requestHandlers.Add(descriptor.ID, new(descriptor.TemplateReference));
    }

    public virtual void GetTokenAsync(string id, Vector3 position, Quaternion rotation, Transform? parent, Action<IToken>? callback, bool skipPlaceOnNavMesh, Action? missed = null)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (_requestHandlers.TryGetValue(id, out var handler)) handler.EnqueueRequest(new(callback, position, rotation, parent, skipPlaceOnNavMesh, missed));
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
