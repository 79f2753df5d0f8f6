using Kestry.Flow;
using Kestry.UI;
using Kestry.Vellox.LoadingScreens;

namespace Kestry.Vellox.Stages;

/// <summary>Opens the quit dialog of the game. A voiceover and images ask the player whether to quit.</summary>
public sealed class QuitConfirmation : IConfirmationDialog
{
    private const string Action = "GO_TO_QUIT_PROMPT";

    public void Show() => FlowManager.Instance.TriggerAction(Action);
}

/// <summary>Leaves a stage for the landing page, or quits the game if the landing page is already open.</summary>
public sealed class LeaveButtonEffect : KUIButtonEffect
{
    private const string LandingPage = "LANDING_PAGE", LandingPageAction = "GO_TO_LANDING_PAGE";

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        if (FlowManager.Instance.IsViewOnTheStack(LandingPage)) new AppQuitConfirmationDialog().SuspendProcessAfterDelay();
        else Journey.Begin(LandingPageAction, static () => LoadingScreenAction.Trigger(LandingPageAction), isByExit: false);
    }
}
