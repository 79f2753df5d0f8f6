namespace Kestry.Vellox.Tokens;

/// <summary>The arguments of <see cref="ITokensService.GetTokenAsync"/>, except for the ID.</summary>
public readonly record struct TokenRequest(
    Action<IToken>? Callback,
    Vector3 Position,
    Quaternion Rotation,
    Transform? Parent,
    bool SkipPlaceOnNavMesh,
    Action? Failed);

/// <summary>Creates tokens, which the player can collect, from one template.</summary>
public sealed class TokenRequestHandler : IDisposable
{
    private readonly AssetReference _template;
    private readonly Dictionary<Handle<SceneObject>, TokenRequest> _loadingHandlesToRequestMap = [];

    public TokenRequestHandler(AssetReference? template)
    {
        ArgumentNullException.ThrowIfNull(template);
        _template = template;
    }

    public ITokenPositionProvider? PositionProvider { get; set; }

    public void EnqueueRequest(TokenRequest request)
    {
        var position = request.Position;
        if (!request.SkipPlaceOnNavMesh) PositionProvider?.Process(ref position, null);
        var handle = _template.Instantiate(position, request.Rotation, request.Parent);
        _loadingHandlesToRequestMap[handle] = request with { Position = request.Parent?.ToLocal(position) ?? position };
        handle.Completed += OnInstantiateCompleted;
    }

    private void OnInstantiateCompleted(Handle<SceneObject> handle)
    {
        if (handle.Error is { } error) Log.Exception(error);
        if (!_loadingHandlesToRequestMap.Remove(handle, out var request)) return;
        if (handle.Result?.Get<IToken>() is not { } token)
        {
            Guard.Raise(request.Failed);
            return;
        }
        // The parent may have moved since the request, so place the token relative to the parent.
        handle.Result.Transform.LocalPosition = request.Position;
        Guard.Raise(request.Callback, token);
    }

    /// <summary>Tokens that are still loading will be created, but their callbacks will not be called.</summary>
    public void Dispose() => _loadingHandlesToRequestMap.Clear();
}
