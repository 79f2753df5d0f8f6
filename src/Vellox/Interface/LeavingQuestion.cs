using Kestry.Flow;
using Kestry.Initialization;
using Kestry.UI;

namespace Kestry.Vellox.UI;

/// <summary>From now on the back button asks by voice and pictures before it ends the game.</summary>
public sealed class AskBeforeLeavingAction : ScriptableAction
{
    public override void Invoke()
    {
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.AppQuitConfirmationDialog = new LeavingQuestion();
    }
}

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
