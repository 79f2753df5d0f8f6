namespace Kestry.Vellox.Trotlings;

/// <summary>The positions in a stage to which NPCs walk, and the sights that they look at there.</summary>
public sealed class Promenade : Component
{
    /// <summary>The children of this object are the positions to which NPCs walk.</summary>
    [Authored] private Transform? _spots = null;
    /// <summary>The children of this object are the points that NPCs look at.</summary>
    /// <remarks>A standing NPC turns to the nearest point.</remarks>
    [Authored] private Transform? _sights = null;

    public IReadOnlyList<Transform> Spots => _spots == null ? [] : _spots.Children;
    public IReadOnlyList<Transform> Sights => _sights == null ? [] : _sights.Children;
}
