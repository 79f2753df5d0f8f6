using Kestry.Animations;

namespace Kestry.Vellox.Trotlings;

/// <summary>Something to sit on.</summary>
public interface ISeat
{
    /// <summary>Whoever sits here has to look for another one.</summary>
    event Action? Destroyed;

    /// <summary>Puts somebody onto a free place. They keep it as long as they are there.</summary>
    /// <param name="trigger">How one sits there.</param>
    bool TryAnchorNpc(Transform npc, out AnimatorParameter? trigger);
}
