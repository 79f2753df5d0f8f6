namespace Kestry.Vellox.Trotlings;

/// <summary>Where those who live at a place like to walk, and what is worth looking at there.</summary>
public sealed class Promenade : Component
{
    /// <summary>Its children are the spots.</summary>
    [Authored] private Transform? _spots = null;
    /// <summary>Its children are the sights; who stands about looks at the nearest.</summary>
    [Authored] private Transform? _sights = null;

    public IReadOnlyList<Transform> Spots => _spots == null ? [] : _spots.Children;
    public IReadOnlyList<Transform> Sights => _sights == null ? [] : _sights.Children;
}
