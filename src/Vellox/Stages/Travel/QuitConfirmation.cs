using Kestry.Flow;
using Kestry.UI;
using Kestry.Vellox.LoadingScreens;

namespace Kestry.Vellox.Stages;

/// <summary>By voice and pictures.</summary>
public sealed class QuitConfirmation : IConfirmationDialog
{
    private const string Action = "GO_TO_QUIT_PROMPT";

    public void Show() => FlowManager.Instance.TriggerAction(Action);
}

/// <summary>The button that leads out: from a place to the first picture, as its little house says, and from there through a door out of the game.</summary>
public sealed class LeaveButtonEffect : KUIButtonEffect
{
    private const string FirstPicture = "LANDING_PAGE", WayThere = "GO_TO_LANDING_PAGE";

    [Authored] private Image? _icon = null;
    [Authored] private Sprite? _door = null;

    private static bool IsAtFirstPicture => FlowManager.Instance.IsViewOnTheStack(FirstPicture);

    protected override void OnStart()
    {
        base.OnStart();
        if (IsAtFirstPicture && _icon != null) _icon.Sprite = _door;
    }

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        if (IsAtFirstPicture) new AppQuitConfirmationDialog().SuspendProcessAfterDelay();
        else Journey.Begin(WayThere, static () => LoadingScreenAction.Trigger(WayThere), isByExit: false);
    }
}
