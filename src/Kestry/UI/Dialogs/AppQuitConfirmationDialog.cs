using Kestry.Flow;

namespace Kestry.UI;

/// <summary>Asks before the program is left.</summary>
public sealed class AppQuitConfirmationDialog : IConfirmationDialog
{
    private const float Delay = 0.5f;

    public void Show()
    {
        var dialog = new DialogBuilder
        {
            IsLocalized = true, MessageText = "QUIT_CONFIRMATION_MESSAGE", ConfirmButtonText = "CONFIRM_BUTTON_MSG", CancelButtonText = "CANCEL_BUTTON_MSG"
        };
        dialog.Confirmed += SuspendProcessAfterDelay;
        dialog.ShowDialog();
    }

    /// <summary>The dialog is seen to close first.</summary>
    public void SuspendProcessAfterDelay()
    {
        TriggerCloseAction();
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.StartTask(Suspend());

        static IEnumerator Suspend()
        {
            yield return Wait.Seconds(Delay);
            SuspendProcess();
        }
    }

    public static void TriggerCloseAction() => DialogPromptView.CloseView();

    /// <summary>On a desk nothing waits in the background: the program ends.</summary>
    public static void SuspendProcess() => App.Quit();
}

/// <summary>Shows the maker's mark in builds that carry it.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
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
