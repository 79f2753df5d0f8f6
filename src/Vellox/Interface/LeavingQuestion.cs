using Kestry.Flow;
using Kestry.UI;

namespace Kestry.Vellox.UI;

/// <summary>By voice and pictures.</summary>
public sealed class LeavingQuestion : IConfirmationDialog
{
    private const string Action = "GO_TO_QUIT_PROMPT";

    public void Show() => FlowManager.Instance.TriggerAction(Action);
}

/// <summary>The button that ends the game.</summary>
public sealed class LeaveButtonEffect : KUIButtonEffect
{
    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        new AppQuitConfirmationDialog().SuspendProcessAfterDelay();
    }
}
