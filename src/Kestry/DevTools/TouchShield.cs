using Kestry.TouchInput;

namespace Kestry.Debugging.Dashboard;

/// <summary>While it is on, no finger reaches the game, whichever cameras there are.</summary>
public sealed class TouchShield : Component
{
    protected override void OnEnabled() => TouchManager.Instance?.Block(this);

    protected override void OnDisabled()
    {
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.Unblock(this);
    }
}
