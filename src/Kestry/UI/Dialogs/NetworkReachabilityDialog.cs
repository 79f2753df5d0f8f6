using Kestry.Networking;

namespace Kestry.UI;

/// <summary>
/// Checks the internet connection before an action that needs it, and shows a dialog if there is none.
/// </summary>
public static class NetworkReachabilityDialog
{
    public static class FlowActions
    {
        public const string Close = DialogBuilder.FlowActionKeys.Close;
    }

    public static class LocalizationKeys
    {
        public const string DialogConfirmButton = "CONFIRM_BUTTON_MSG";
        public const string NetworkUnreachableDialogMessage = "NO_INTERNET2_POPUP_MSG_2", NetworkUnreachableDialogTitle = "NO_INTERNET2_POPUP_MSG";
    }

    public static bool IsNetworkReachable() => KestryInternetReachability.IsInternetReachable;

    /// <summary>If the internet can't be reached, shows a dialog and returns false.</summary>
    /// <remarks>Otherwise calls <paramref name="onNetworkReachable"/>.</remarks>
    /// <param name="onNetworkUnreachable">
    /// Called when the player has closed the dialog about the missing connection.
    /// </param>
    public static bool EvaluateConnectivity(Action? onNetworkReachable, Action? onNetworkUnreachable)
    {
        if (!IsNetworkReachable())
        {
            ShowNetworkUnreachable(onNetworkUnreachable);
            return false;
        }
        Guard.Raise(onNetworkReachable);
        return true;
    }

    public static void ShowNetworkUnreachable(Action? onClosed)
    {
        var dialog = new DialogBuilder
        {
            IsLocalized = true, TitleText = LocalizationKeys.NetworkUnreachableDialogTitle, MessageText = LocalizationKeys.NetworkUnreachableDialogMessage,
            ConfirmButtonText = LocalizationKeys.DialogConfirmButton
        };
        dialog.Closed += onClosed;
        dialog.ShowDialog();
    }
}
