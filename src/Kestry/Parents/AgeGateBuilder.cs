using Kestry.Flow;
using Kestry.UI;

namespace Kestry.AgeGates;

/// <summary>Which question is asked.</summary>
public enum AgeGateChallengeType
{
    /// <summary>The one that the document "AgeGate" names; as long as that names none, <see cref="Sequence"/>.</summary>
    Default,
    Age, BirthYear, Multiplication, Sequence, Shape, CustomMixedAudienceGate, ShapeImage, AccessCode, ExitGate, ExitShapeImage
}

public enum AgeGateChallengeResult { Success, Failed, Cancelled }

/// <summary>Asks a grown-up before the game does something that a child should not do alone.</summary>
/// <example><code>
/// var gate = new AgeGateBuilder { ChallengeType = AgeGateChallengeType.BirthYear };
/// gate.Succeeded += OpenTheShop;
/// gate.ShowAgeGate();
/// </code></example>
public sealed class AgeGateBuilder
{
    public event Action? Opened;
    /// <summary>After the event of the result itself. Only those are told who listen when the gate is shown.</summary>
    public event Action<AgeGateChallengeResult>? Closed;
    public event Action? Succeeded;
    public event Action? Failed;
    /// <summary>It went before there was an answer.</summary>
    public event Action? Cancelled;

    public AgeGateChallengeType ChallengeType { get; set; }
    public KUIStyleResource? Style { get; set; }
    /// <summary>A question for the year of birth lets every age in, and remembers it.</summary>
    public bool SaveBirthYear { get; set; }
    public bool ShowChallengeMessage { get; set; } = true;
    public bool ShowTitle { get; set; } = true;
    public bool ShowCloseButton { get; set; } = true;
    /// <summary>Says whether the answer was right.</summary>
    public bool ShowResultMessage { get; set; } = true;
    /// <summary>Says that the game is about to be left.</summary>
    public bool ShowLeavingAgeGate { get; set; } = true;
    /// <summary>A tap beside the gate closes it.</summary>
    public bool FullScreenCloseButtonEnabled { get; set; } = true;
    /// <summary>The wrong answer with this number ends it; 0 leaves that to the question.</summary>
    public int MaxAttempts { get; set; } = 2;
    /// <summary>The action of the flow graph that leads to the gate.</summary>
    public string? FlowAction { get; set; } = "GO_TO_AGE_GATE";
    /// <summary>The key of the text that says where the way leads.</summary>
    public string NoteMessage { get; set; } = "AGEGATE_LEAVING_APP";
    /// <summary>What the question needs to know, by the keys of <see cref="AgeGateChallengeParameters"/>.</summary>
    public Dictionary<string, object?> ChallengeParameters { get; } = [];
    /// <summary>What else the screen is told; it wins over what the builder says.</summary>
    public Dictionary<string, object?> FlowParameters { get; } = [];

    /// <summary>False when no gate will come, as the flow is busy or knows no way there: then nobody is told anything.</summary>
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
                Tell(result);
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

    /// <summary>True when the action has begun, or waits for its turn.</summary>
    public static bool TriggerFlowAction(string? action, Dictionary<string, object?>? parameters) =>
        !string.IsNullOrEmpty(action) && !FlowManager.IsInstanceNull && (FlowManager.Instance.TriggerAction(action, parameters) || FlowManager.Instance.IsActionWaiting(action));

    public static void SafeInvoke(Action? callback) => Guard.Raise(callback);

    private void Tell(AgeGateChallengeResult result) => SafeInvoke(result switch
    {
        AgeGateChallengeResult.Success => Succeeded,
        AgeGateChallengeResult.Failed => Failed,
        AgeGateChallengeResult.Cancelled => Cancelled,
        _ => null
    });
}
