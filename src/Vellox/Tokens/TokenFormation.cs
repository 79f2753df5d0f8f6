using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Tokens;

/// <summary>A group of tokens that are laid out together as soon as all of them have been created.</summary>
public interface ITokenFormation
{
    int Count { get; }
    Vector3 Position { get; set; }
    void Spawn(Transform? parent);
}

public abstract class TokenFormationBehaviour : Component, ITokenFormation, IDisposable
{
    [Authored] private AudioClip? _tokenFormationSpawnSFX = null;
    private readonly TokenGroup _tokens = new();

    public virtual int Count { get; set; }
    public virtual Vector3 Position { get; set; }

    /// <summary>
    /// Requests <see cref="Count"/> tokens. Each request has to use <see cref="OnTokenReceived"/> as its callback, so
    /// that the tokens are laid out together.
    /// </summary>
    public abstract void Spawn(Transform? parent);

    public void OnTokenReceived(IToken token)
    {
        if (_tokens.Add(token, Count) is { } all) OnAllTokensReceived(all);
    }

    /// <summary>
    /// Call this if a token could not be created, so that the other tokens of the formation do not wait for it.
    /// </summary>
    public void OnTokenFailed()
    {
        if (_tokens.Fail(Count) is { } all) OnAllTokensReceived(all);
    }

    /// <summary>
    /// Called with all tokens of a group. An override has to lay out the tokens and clear the list. Otherwise, the next
    /// group is never complete.
    /// </summary>
    protected virtual void OnAllTokensReceived(IList<IToken> tokens) =>
        CoreServices.Get<IAudioService>()?.PlaySFX(_tokenFormationSpawnSFX, isStageSFX: false);

    protected override void OnDestroyed() => Dispose();

    public virtual void Dispose()
    {
        _tokens.Clear();
        GC.SuppressFinalize(this);
    }
}

/// <summary>Base class for token formations that are not components.</summary>
/// <remarks>A token formation arranges collectible objects, for example in a circle.</remarks>
public abstract class TokenFormation : ITokenFormation, IDisposable
{
    private readonly TokenGroup _tokens = new();

    public virtual int Count { get; set; }
    public virtual Vector3 Position { get; set; }

    public abstract void Spawn(Transform? parent);

    public void OnTokenReceived(IToken token)
    {
        if (_tokens.Add(token, Count) is { } all) OnAllTokensReceived(all);
    }

    /// <summary>
    /// Call this if a token could not be created, so that the other tokens of the formation do not wait for it.
    /// </summary>
    public void OnTokenFailed()
    {
        if (_tokens.Fail(Count) is { } all) OnAllTokensReceived(all);
    }

    protected abstract void OnAllTokensReceived(IList<IToken> tokens);

    public void OnDestroy() => Dispose();

    public virtual void Dispose()
    {
        _tokens.Clear();
        GC.SuppressFinalize(this);
    }
}

/// <summary>Collects the tokens of a formation while they are being created.</summary>
/// <remarks>Complete when each of them has been created or has failed.</remarks>
internal sealed class TokenGroup
{
    private readonly List<IToken> _tokens = [];
    private int _failureCount;

    /// <summary>Adds a token.</summary>
    /// <remarks>Returns all tokens of the group if this token was the last missing one, otherwise null.</remarks>
    public IList<IToken>? Add(IToken token, int expected)
    {
        ArgumentNullException.ThrowIfNull(token);
        _tokens.Add(token);
        return Complete(expected);
    }

    public IList<IToken>? Fail(int expected)
    {
        _failureCount++;
        return Complete(expected);
    }

    public void Clear()
    {
        _tokens.Clear();
        _failureCount = 0;
    }

    /// <summary>
    /// Returns the created tokens of a formation when no more are expected. Returns null before that, or if no token
    /// could be created.
    /// </summary>
    /// <remarks>Also resets the number of failures for the next formation.</remarks>
    private List<IToken>? Complete(int expected)
    {
        if (_tokens.Count + _failureCount != expected) return null;
        _failureCount = 0;
        return _tokens.Count > 0 ? _tokens : null;
    }
}
