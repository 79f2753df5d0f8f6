namespace Kestry.AgeGates;

/// <summary>Shows and hides the parts of an age gate's view.</summary>
public interface IAgeGateViewUi
{
    Action? CloseButtonAction { get; set; }
    /// <summary>Whether to show the label "For grown-ups".</summary>
    bool ShowChallengeMessage { get; set; }
    bool ShowCloseButton { get; set; }
    /// <summary>Whether to show the note that the player may leave the app.</summary>
    bool ShowLeavingAppDisclaimer { get; set; }
    /// <summary>Whether a tap outside the gate closes it.</summary>
    bool FullScreenCloseButtonEnabled { get; set; }
    bool ShowTitle { get; set; }
}

/// <summary>The buttons with which players answer the challenge of an age gate.</summary>
public interface IAgeGateKeypad
{
    /// <summary>Called with the value of the button, and with its text in the player's language.</summary>
    /// <remarks>The text is empty if it is the same as the value.</remarks>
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
    /// <summary>What the player has to solve or copy, such as "2 x 7 = ?". The title says what to do.</summary>
    string ChallengePrompt { get; set; }
    string Title { get; set; }
    string TopTitle { get; set; }
    string MiddleTitle { get; set; }
    /// <summary>The note that the player may leave the app.</summary>
    string BottomTitle { get; set; }
    string UserInput { get; set; }
}
