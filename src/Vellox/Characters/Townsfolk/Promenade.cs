namespace Kestry.Vellox.Trotlings;

/// <summary>The positions in a stage to which NPCs walk, and the sights that they look at there.</summary>
public sealed class Promenade : Component
{
    /// <summary>The parent of the positions.</summary>
    [Authored] private Transform? _spots = null;
    /// <summary>The parent of the sights. A standing NPC looks at the nearest one.</summary>
    [Authored] private Transform? _sights = null;

    public IReadOnlyList<Transform> Spots => _spots == null ? [] : _spots.Children;
    public IReadOnlyList<Transform> Sights => _sights == null ? [] : _sights.Children;
}
