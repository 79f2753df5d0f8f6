using Kestry.TouchInput;

namespace Kestry.Debugging.Dashboard;

/// <summary>
/// While enabled, prevents touches from reaching the objects in the scene, no matter which camera shows them.
/// </summary>
public sealed class TouchShield : Component
{
    protected override void OnEnabled() => TouchManager.Instance?.Block(this);

    protected override void OnDisabled()
    {
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.Unblock(this);
    }
}
