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
    private readonly TokenGroup _tokens = new();

    public virtual int Count { get; set; }
    public virtual Vector3 Position { get; set; }

    /// <summary>Asks for so many tokens, with <see cref="OnTokenReceived"/> to be called for each.</summary>
    public abstract void Spawn(Transform? parent);

    public void OnTokenReceived(IToken token)
    {
        if (_tokens.Add(token, Count) is { } all) OnAllTokensReceived(all);
    }

    /// <summary>One will not come: the others do not wait for it.</summary>
    public void OnTokenMissed()
    {
        if (_tokens.Miss(Count) is { } all) OnAllTokensReceived(all);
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
    private readonly TokenGroup _tokens = new();

    public virtual int Count { get; set; }
    public virtual Vector3 Position { get; set; }

    public abstract void Spawn(Transform? parent);

    public void OnTokenReceived(IToken token)
    {
        if (_tokens.Add(token, Count) is { } all) OnAllTokensReceived(all);
    }

    /// <summary>One will not come: the others do not wait for it.</summary>
    public void OnTokenMissed()
    {
        if (_tokens.Miss(Count) is { } all) OnAllTokensReceived(all);
    }

    protected abstract void OnAllTokensReceived(IList<IToken> tokens);

    public void OnDestroy() => Dispose();

    public virtual void Dispose()
    {
        _tokens.Clear();
        GC.SuppressFinalize(this);
    }
}

/// <summary>Those of a formation that have come.</summary>
internal sealed class TokenGroup
{
    private readonly List<IToken> _tokens = [];
    private int _missed;

    /// <summary>All of them, with the last one.</summary>
    public IList<IToken>? Add(IToken token, int expected)
    {
        ArgumentNullException.ThrowIfNull(token);
        _tokens.Add(token);
        return Complete(expected);
    }

    public IList<IToken>? Miss(int expected)
    {
        _missed++;
        return Complete(expected);
    }

    public void Clear()
    {
        _tokens.Clear();
        _missed = 0;
    }

    /// <summary>Those who have come, once nobody else will; for the next ones it is counted anew.</summary>
    private List<IToken>? Complete(int expected)
    {
        if (_tokens.Count + _missed != expected) return null;
        _missed = 0;
        return _tokens.Count > 0 ? _tokens : null;
    }
}
