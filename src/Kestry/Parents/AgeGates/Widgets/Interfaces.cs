namespace Kestry.AgeGates;

/// <summary>Shows and hides the parts of an age gate's view.</summary>
public interface IAgeGateViewUi
{
    Action? CloseButtonAction { get; set; }
    bool ShowChallengeMessage { get; set; }
    bool ShowCloseButton { get; set; }
    bool ShowLeavingAppDisclaimer { get; set; }
    bool FullScreenCloseButtonEnabled { get; set; }
    bool ShowTitle { get; set; }
}

/// <summary>The buttons with which players answer the challenge of an age gate.</summary>
public interface IAgeGateKeypad
{
    /// <summary>Called with the value of the button, and with its text in the player's language. The text is empty if it is the same as the value.</summary>
    Action<string, string>? ButtonReleased { get; set; }
    Action? OkButtonReleased { get; set; }
    Action? ResetInputButtonReleased { get; set; }
    bool IsInteractable { get; set; }
    bool EnableResetInputButton { get; set; }
    bool EnableOkButton { get; set; }
}

/// <summary>The texts of an age gate. Empty ones are hidden.</summary>
public interface IAgeGateLabels
{
    string ChallengePrompt { get; set; }
    string Title { get; set; }
    string TopTitle { get; set; }
    string MiddleTitle { get; set; }
    string BottomTitle { get; set; }
    string UserInput { get; set; }
}
