using Kestry.Flow;

namespace Kestry.UI;

/// <summary>Asks the player to confirm before the app quits.</summary>
public sealed class AppQuitConfirmationDialog : IConfirmationDialog
{
    private const float QuitDelay = 0.5f;

    public void Show()
    {
        var dialog = new DialogBuilder
        {
            IsLocalized = true, MessageText = "QUIT_CONFIRMATION_MESSAGE", ConfirmButtonText = "CONFIRM_BUTTON_MSG", CancelButtonText = "CANCEL_BUTTON_MSG"
        };
        dialog.Confirmed += SuspendProcessAfterDelay;
        dialog.ShowDialog();
    }

    /// <summary>Closes the dialog, and waits before quitting so that the player sees it close.</summary>
    public void SuspendProcessAfterDelay()
    {
        TriggerCloseAction();
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.StartTask(Suspend());

        static IEnumerator Suspend()
        {
            yield return Wait.Seconds(QuitDelay);
            SuspendProcess();
        }
    }

    public static void TriggerCloseAction() => DialogPromptView.CloseView();

    /// <summary>Quits the app, because a desktop program isn't suspended in the background like a mobile app.</summary>
    public static void SuspendProcess() => App.Quit();
}

/// <summary>Shows the publisher's logo in builds that include it.</summary>
/// <remarks>Not used by this app.</remarks>
public class KestryGamesImage : Component
{
    [Authored] private KUIImage? _image = null;
    [Authored] private Texture? _texture = null;

    protected override void OnWake()
    {
        if (BuildInfo.IsKestryGames) SetTexture(_image, _texture);
    }

    public static void SetTexture(KUIImage? image, Texture? texture)
    {
        if (image != null) image.SetTexture(texture);
    }
}

public static class BuildInfo
{
    public static bool IsKestryGames => false;
}
