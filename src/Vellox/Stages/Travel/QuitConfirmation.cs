using Kestry.Flow;
using Kestry.UI;
using Kestry.Vellox.Audio;
using Kestry.Vellox.LoadingScreens;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Stages;

/// <summary>Opens the quit dialog of the game. A voiceover and images ask the player whether to quit.</summary>
public sealed class QuitConfirmation : IConfirmationDialog
{
    private const string Action = "GO_TO_QUIT_PROMPT";

    public void Show() => FlowManager.Instance.TriggerAction(Action);
}

/// <summary>Asks whether to stop, and says which icon stands for which answer.</summary>
public sealed class QuitNarration : Narration
{
    /// <summary>Played on the landing page, where the leave button shows a door instead of a house.</summary>
    [Authored] private VoiceoverResource? _leaveGame = null;

    protected override IEnumerable<VoiceoverResource?> Welcome => LeaveButtonEffect.IsOnLandingPage ? [_leaveGame] : base.Welcome;
}

/// <summary>
/// Leaves a stage for the landing page, or quits the game if the landing page is already open. The icon of the button shows a house or a door, respectively.
/// </summary>
public sealed class LeaveButtonEffect : KUIButtonEffect
{
    private const string LandingPage = "LANDING_PAGE", LandingPageAction = "GO_TO_LANDING_PAGE";

    [Authored] private Image? _icon = null;
    [Authored] private Sprite? _door = null;

    internal static bool IsOnLandingPage => FlowManager.Instance.IsViewOnTheStack(LandingPage);

    protected override void OnStart()
    {
        base.OnStart();
        if (IsOnLandingPage && _icon != null) _icon.Sprite = _door;
    }

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        if (IsOnLandingPage) new AppQuitConfirmationDialog().SuspendProcessAfterDelay();
        else Journey.Begin(LandingPageAction, static () => LoadingScreenAction.Trigger(LandingPageAction), isByExit: false);
    }
}
