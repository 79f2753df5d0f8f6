using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Tokens;

/// <summary>Tokens that come together and are laid out once all are there.</summary>
public interface ITokenFormation
{
    int Count { get; }
    Vector3 Position { get; set; }
    void Spawn(Transform? parent);
}

public abstract class TokenFormationBehaviour : Component, ITokenFormation, IDisposable
{
    [Authored] private AudioClip? _tokenFormationSpawnSFX = null;
    private readonly List<IToken> _tokens = [];

    public virtual int Count { get; set; }
    public virtual Vector3 Position { get; set; }

    /// <summary>Asks for so many tokens, with <see cref="OnTokenReceived"/> to be called for each.</summary>
    public abstract void Spawn(Transform? parent);

    public void OnTokenReceived(IToken token)
    {
        ArgumentNullException.ThrowIfNull(token);
        _tokens.Add(token);
        if (_tokens.Count == Count) OnAllTokensReceived(_tokens);
    }

    /// <summary>Whoever lays them out clears the list.</summary>
    protected virtual void OnAllTokensReceived(IList<IToken> tokens) => CoreServices.Get<IAudioService>()?.PlaySFX(_tokenFormationSpawnSFX, isStageSFX: false);

    protected override void OnDestroyed() => Dispose();

    public virtual void Dispose()
    {
        _tokens.Clear();
        GC.SuppressFinalize(this);
    }
}

/// <summary>One without an object of its own.</summary>
public abstract class TokenFormation : ITokenFormation, IDisposable
{
    private readonly List<IToken> _tokens = [];

    public virtual int Count { get; set; }
    public virtual Vector3 Position { get; set; }

    public abstract void Spawn(Transform? parent);

    public void OnTokenReceived(IToken token)
    {
        ArgumentNullException.ThrowIfNull(token);
        _tokens.Add(token);
        if (_tokens.Count == Count) OnAllTokensReceived(_tokens);
    }

    protected abstract void OnAllTokensReceived(IList<IToken> tokens);

    public void OnDestroy() => Dispose();

    public virtual void Dispose()
    {
        _tokens.Clear();
        GC.SuppressFinalize(this);
    }
}
