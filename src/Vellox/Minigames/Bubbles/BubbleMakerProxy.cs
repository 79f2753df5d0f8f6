using Kestry.Proxies;
using Kestry.Proxies.GameObjects;

namespace Kestry.Vellox.Minigames.Bubbles;

/// <summary>Stands for a bubble machine, and tells it which one it is: each rests for itself.</summary>
public sealed class BubbleMakerProxy : GameObjectProxy<ObjectProxyData>
{
    /// <summary>No other machine has it.</summary>
    [Authored] private int _bubbleMakerID = 0;

    protected override void OnInstanceCreated(object instance)
    {
        base.OnInstanceCreated(instance);
        if ((instance as SceneObject)?.InChildren<BubbleMakerMachine>(inactive: true) is { } machine) machine.BubbleMakerID = _bubbleMakerID;
    }
}
