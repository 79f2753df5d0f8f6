using Kestry.Flow;
using Kestry.UI;

namespace Kestry.AgeGates;

/// <summary>
/// The kind of challenge that an age gate shows. Remote configuration can set most of these types by name.
/// </summary>
/// <remarks>
/// <c>Sequence</c> asks for digits that are written as words. <c>Age</c> and <c>CustomMixedAudienceGate</c> ask for the
/// player's age, but also let children pass. An exit gate is shown before the player leaves the app, and asks the
/// player to tap a certain image.
/// </remarks>
public enum AgeGateChallengeType
{
    /// <summary>
    /// The type that is set in the remote configuration "AgeGate" or, if none is set there, <see cref="Sequence"/>.
    /// </summary>
    Default,
    Age, BirthYear, Multiplication, Sequence, Shape, CustomMixedAudienceGate, ShapeImage, AccessCode,
    ExitGate, ExitShapeImage
}

public enum AgeGateChallengeResult { Success, Failed, Cancelled }

/// <summary>
/// Opens an age gate, which only adults can pass, before the game does something that children should not do alone.
/// </summary>
/// <example><code>
/// var gate = new AgeGateBuilder { ChallengeType = AgeGateChallengeType.BirthYear };
/// gate.Succeeded += OpenStorePage;
/// gate.ShowAgeGate();
/// </code></example>
public sealed class AgeGateBuilder
{
    public event Action? Opened;
    /// <summary>Raised after <see cref="Succeeded"/>, <see cref="Failed"/> or <see cref="Cancelled"/>.</summary>
    /// <remarks>Add handlers before the gate is shown.</remarks>
    public event Action<AgeGateChallengeResult>? Closed;
    public event Action? Succeeded;
    public event Action? Failed;
    /// <summary>Raised if the age gate was closed before the player had passed or failed it.</summary>
    public event Action? Cancelled;

    public AgeGateChallengeType ChallengeType { get; set; }
    public KUIStyleResource? Style { get; set; }
    /// <summary>If true, a challenge that asks for the birth year accepts every age, and saves the year.</summary>
    public bool SaveBirthYear { get; set; }
    public bool ShowChallengeMessage { get; set; } = true;
    public bool ShowTitle { get; set; } = true;
    public bool ShowCloseButton { get; set; } = true;
    /// <summary>Whether each answer is followed by a message that says if the answer was correct.</summary>
    public bool ShowResultMessage { get; set; } = true;
    /// <summary>Whether to show <see cref="NoteMessage"/>.</summary>
    public bool ShowLeavingAgeGate { get; set; } = true;
    /// <summary>Whether a tap outside the gate closes it.</summary>
    public bool FullScreenCloseButtonEnabled { get; set; } = true;
    /// <summary>Number of wrong answers after which the gate fails. 0 to use the limit of the challenge.</summary>
    public int MaxAttempts { get; set; } = 2;
    /// <summary>Name of the <see cref="FlowManager"/> action that opens the gate.</summary>
    public string? FlowAction { get; set; } = "GO_TO_AGE_GATE";
    /// <summary>Localization key of a note for the player.</summary>
    /// <remarks>By default, the note says that the player is about to leave the game.</remarks>
    public string NoteMessage { get; set; } = "AGEGATE_LEAVING_APP";
    /// <summary>Parameters for the challenge. Their keys are in <see cref="AgeGateChallengeParameters"/>.</summary>
    public Dictionary<string, object?> ChallengeParameters { get; } = [];
    /// <summary>Additional parameters for the view.</summary>
    /// <remarks>They override the builder's own parameters with the same keys.</remarks>
    public Dictionary<string, object?> FlowParameters { get; } = [];

    /// <summary>
    /// Opens the gate. Returns false and raises no event if <see cref="FlowManager"/> can't run or queue
    /// <see cref="FlowAction"/>.
    /// </summary>
    public bool ShowAgeGate() => ShowAgeGate(CreateFlowParameters());
    public bool ShowAgeGate(Dictionary<string, object?> parameters) => TriggerFlowAction(FlowAction, parameters);

    public Dictionary<string, object?> CreateFlowParameters()
    {
        var closed = Closed;
        var parameters = new Dictionary<string, object?>
        {
            [AgeGateParameters.Style] = Style,
            [AgeGateParameters.ClosedAction] = (AgeGateChallengeResult result) =>
            {
                RaiseResultEvent(result);
                Guard.Raise(closed, result);
            },
            [AgeGateParameters.OpenedAction] = () => SafeInvoke(Opened),
            [AgeGateParameters.MaxAttempts] = MaxAttempts,
            [AgeGateParameters.SaveBirthYear] = SaveBirthYear,
            [AgeGateParameters.ShowChallengeMessage] = ShowChallengeMessage,
            [AgeGateParameters.ShowTitle] = ShowTitle,
            [AgeGateParameters.ShowCloseButton] = ShowCloseButton,
            [AgeGateParameters.ShowResultMessage] = ShowResultMessage,
            [AgeGateParameters.ShowNoteMessage] = ShowLeavingAgeGate,
            [AgeGateParameters.FullScreenCloseButton] = FullScreenCloseButtonEnabled,
            [AgeGateParameters.ChallengeParameters] = ChallengeParameters,
            [AgeGateParameters.NoteMessage] = NoteMessage
        };
        if (ChallengeType != AgeGateChallengeType.Default) parameters[AgeGateParameters.ChallengeType] = ChallengeType;
        foreach (var (key, value) in FlowParameters) parameters[key] = value;
        return parameters;
    }

    /// <summary>Returns true if the action has started or is queued.</summary>
    public static bool TriggerFlowAction(string? action, Dictionary<string, object?>? parameters)
    {
        if (string.IsNullOrEmpty(action) || FlowManager.IsInstanceNull) return false;
        return FlowManager.Instance.TriggerAction(action, parameters) || FlowManager.Instance.IsActionWaiting(action);
    }

    public static void SafeInvoke(Action? callback) => Guard.Raise(callback);

    private void RaiseResultEvent(AgeGateChallengeResult result) => SafeInvoke(result switch
    {
        AgeGateChallengeResult.Success => Succeeded,
        AgeGateChallengeResult.Failed => Failed,
        AgeGateChallengeResult.Cancelled => Cancelled,
        _ => null
    });
}
