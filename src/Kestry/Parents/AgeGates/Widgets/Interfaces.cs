namespace Kestry.AgeGates;

/// <summary>What can be switched on the screen of a gate.</summary>
public interface IAgeGateViewUi
{
    Action? CloseButtonAction { get; set; }
    bool ShowChallengeMessage { get; set; }
    bool ShowCloseButton { get; set; }
    bool ShowLeavingAppDisclaimer { get; set; }
    bool FullScreenCloseButtonEnabled { get; set; }
    bool ShowTitle { get; set; }
}

/// <summary>The keys of a gate.</summary>
public interface IAgeGateKeypad
{
    /// <summary>What the key stands for, and how it shows that in the player's language; empty where there is no difference.</summary>
    Action<string, string>? ButtonReleased { get; set; }
    Action? OkButtonReleased { get; set; }
    Action? ResetInputButtonReleased { get; set; }
    bool IsInteractable { get; set; }
    bool EnableResetInputButton { get; set; }
    bool EnableOkButton { get; set; }
}

/// <summary>The texts of a gate. An empty one is not seen.</summary>
public interface IAgeGateLabels
{
    string ChallengePrompt { get; set; }
    string Title { get; set; }
    string TopTitle { get; set; }
    string MiddleTitle { get; set; }
    string BottomTitle { get; set; }
    string UserInput { get; set; }
}
