using Kestry.Flow;
using Kestry.Initialization;
using Kestry.UI;

namespace Kestry.Launch;

/// <summary>Makes the back button ask for confirmation before the app quits.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class LaunchAndroidAction : ScriptableAction
{
    public override void Invoke()
    {
        if (!FlowManager.IsInstanceNull)
            FlowManager.Instance.AppQuitConfirmationDialog = new AppQuitConfirmationDialog();
    }
}
