using Kestry.Proxies;
using Kestry.Proxies.GameObjects;

namespace Kestry.Vellox.Minigames.Bubbles;

/// <summary>Proxy of a bubble machine. Assigns the machine its ID when it is loaded.</summary>
public sealed class BubbleMakerProxy : GameObjectProxy<ObjectProxyData>
{
    /// <summary>Has to be unique, since each machine has its own cooldown.</summary>
    [Authored] private int _bubbleMakerID = 0;

    protected override void OnInstanceCreated(object instance)
    {
        base.OnInstanceCreated(instance);
        if ((instance as SceneObject)?.InChildren<BubbleMakerMachine>(inactive: true) is { } machine)
            machine.BubbleMakerID = _bubbleMakerID;
    }
}
