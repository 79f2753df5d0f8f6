using Kestry.AgeGates;
using Kestry.Flow;
using Kestry.UI;

namespace Kestry.Vellox.UI;

/// <summary>
/// Triggers an action of <c>FlowManager</c>, such as opening another view, after an adult has passed the age gate.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class SettingsButtonEffect : KUIButtonEffect
{
    [Authored] private AgeGateChallengeType _ageGateChallengeType = AgeGateChallengeType.Default;
    [Authored] private string _action = "";
    [Authored] public SerializeableKeyValuePair[] Parameters = [];

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        var gate = new AgeGateBuilder { ChallengeType = _ageGateChallengeType, ShowLeavingAgeGate = true };
        gate.Closed += OnAgeGateClosed;
        gate.ShowAgeGate();
    }

    private void OnAgeGateClosed(AgeGateChallengeResult result)
    {
        if (result == AgeGateChallengeResult.Success) TriggerFlowAction(_action, Parameters);
    }

    public static void TriggerFlowAction(string? action, SerializeableKeyValuePair[]? parameters) =>
        FlowButtonEffect.TriggerFlowAction(action, parameters);

    public static void OnBackButtonPressed()
    {
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.TriggerAction("CLOSE");
    }
}
