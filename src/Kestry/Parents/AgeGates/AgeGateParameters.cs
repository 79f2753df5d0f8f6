namespace Kestry.AgeGates;

/// <summary>Keys of the parameters that can be passed to the view of an age gate.</summary>
public static class AgeGateParameters
{
    public const string Style = UI.KUIView.FlowParameterKeys.Style;
    public const string OpenedAction = "OPENED_ACTION", ClosedAction = "CLOSED_ACTION";
    /// <summary>
    /// Key of a value of any type. The age gate does not use this value, but returns it together with the
    /// <see cref="Result"/>.
    /// </summary>
    /// <remarks>
    /// When the player has passed or failed, the gate passes the value on to the next action of the
    /// <see cref="Flow.FlowManager"/>.
    /// </remarks>
    public const string Parameter = "PARAMETER";
    public const string Result = "RESULT";
    public const string SaveBirthYear = "SAVE_BIRTHYEAR", MaxAttempts = "MAX_ATTEMPTS";
    public const string ShowChallengeMessage = "SHOW_CHALLENGE_MESSAGE", ShowTitle = "SHOW_TITLE", ShowCloseButton = "SHOW_CLOSE_MESSAGE";
    public const string ShowResultMessage = "SHOW_RESULT_MESSAGE", ShowNoteMessage = "SHOW_NOTE_MESSAGE", NoteMessage = "NOTE_MESSAGE";
    public const string FullScreenCloseButton = "FULL_SCREEN_CLOSE_BUTTON";
    /// <summary>The part of the game that opens the age gate.</summary>
    /// <remarks>Remote configuration can set a different kind of question for each part.</remarks>
    public const string FiringLocation = "AGE_GATE_FIRING_LOCATION";
    public const string ChallengeParameters = "CHALLENGE_PARAMETERS", ChallengeType = "CHALLENGE_TYPE";
}

/// <summary>Keys for <see cref="AgeGateBuilder.ChallengeParameters"/>.</summary>
/// <remarks>They describe the app that the gate leads to, and how the gate is shown.</remarks>
public static class AgeGateChallengeParameters
{
    /// <summary>Keys of an image of the app that the age gate leads to, and of a mask for this image.</summary>
    public const string Image = "IMAGE_SHAPE_GATE", Mask = "MASK_SHAPE_GATE";
    public const string AppName = "APP_NAME";
    /// <summary>Seconds for which the result of an answer is shown.</summary>
    public const string MessageDelay = "MESSAGE_DISPLAY_DELAY_DURATION";
    /// <summary>Key of the parameter that contains the name of the layer on which the age gate is drawn.</summary>
    public const string Layer = "ChangeToLayer";
}
