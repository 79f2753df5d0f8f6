using Kestry.Flow;
using Kestry.Initialization;
using Kestry.UI;

namespace Kestry.Launch;

/// <summary>From now on the back button asks before it leaves the game.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class LaunchAndroidAction : ScriptableAction
{
    public override void Invoke()
    {
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.AppQuitConfirmationDialog = new AppQuitConfirmationDialog();
    }
}
