using Kestry.Animations;

namespace Kestry.Vellox.Trotlings;

/// <summary>An object on which one or more NPCs can sit, such as a bench.</summary>
public interface ISeat
{
    /// <summary>Raised when the seat is destroyed. The NPCs on it then have to find another one.</summary>
    event Action? Destroyed;

    /// <summary>
    /// Places an NPC on a free slot of the seat, and reserves the slot for as long as the NPC exists. Returns false if
    /// no slot is free.
    /// </summary>
    /// <param name="trigger">Starts the animation for sitting down on this seat.</param>
    bool TryAnchorNpc(Transform npc, out AnimatorParameter? trigger);
}
