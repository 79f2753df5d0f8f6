using Kestry.UI;

namespace Kestry.Settings;

/// <summary>Runs the actions that belong to a row of the settings menu, one after the other.</summary>
public class SettingsFunctionHandler
{
    public SettingsFunctionHandler(params Action[] actions)
    {
        foreach (var action in actions) Actions += action;
    }

    public event Action? Actions;

    public void InvokeActions() => Guard.Raise(Actions);

    public static void TriggerFlowAction(string? action, Dictionary<string, object?>? parameters = null) =>
        DialogBuilder.TriggerFlowAction(action, parameters);
}

/// <summary>Asks for confirmation before it runs its actions.</summary>
public sealed class ResetHandler(params Action[] actions) : SettingsFunctionHandler(actions)
{
    public void ShowConfirmationPrompt()
    {
        var dialog = new DialogBuilder
        {
            IsLocalized = true, MessageText = "RESET_ALL_CONFIRM_MSG", ConfirmButtonText = "CONFIRM_BUTTON_MSG", CancelButtonText = "CANCEL_BUTTON_MSG"
        };
        dialog.Confirmed += () =>
        {
            DialogPromptView.CloseView();
            InvokeActions();
        };
        dialog.ShowDialog();
    }
}
