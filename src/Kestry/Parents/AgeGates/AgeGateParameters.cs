namespace Kestry.AgeGates;

/// <summary>What the screen of the gate can be told.</summary>
public static class AgeGateParameters
{
    public const string Style = UI.KUIView.FlowParameterKeys.Style;
    public const string OpenedAction = "OPENED_ACTION", ClosedAction = "CLOSED_ACTION";
    /// <summary>Comes back with the result.</summary>
    public const string Parameter = "PARAMETER";
    public const string Result = "RESULT";
    public const string SaveBirthYear = "SAVE_BIRTHYEAR", MaxAttempts = "MAX_ATTEMPTS";
    public const string ShowChallengeMessage = "SHOW_CHALLENGE_MESSAGE", ShowTitle = "SHOW_TITLE", ShowCloseButton = "SHOW_CLOSE_MESSAGE";
    public const string ShowResultMessage = "SHOW_RESULT_MESSAGE", ShowNoteMessage = "SHOW_NOTE_MESSAGE", NoteMessage = "NOTE_MESSAGE";
    public const string FullScreenCloseButton = "FULL_SCREEN_CLOSE_BUTTON";
    /// <summary>The place in the game that asks. The configuration can give it a question of its own.</summary>
    public const string FiringLocation = "AGE_GATE_FIRING_LOCATION";
    public const string ChallengeParameters = "CHALLENGE_PARAMETERS", ChallengeType = "CHALLENGE_TYPE";
}

/// <summary>What a question can be told.</summary>
public static class AgeGateChallengeParameters
{
    /// <summary>A picture of the app that the way leads to, and its mask.</summary>
    public const string Image = "IMAGE_SHAPE_GATE", Mask = "MASK_SHAPE_GATE";
    public const string AppName = "APP_NAME";
    /// <summary>In seconds.</summary>
    public const string MessageDelay = "MESSAGE_DISPLAY_DELAY_DURATION";
    /// <summary>The layer that the gate is drawn on.</summary>
    public const string Layer = "ChangeToLayer";
}
