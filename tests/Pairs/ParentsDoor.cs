using Kestry.Flow;
using Kestry.Settings;

namespace Pairs;

/// <summary>Who answers the question for grown-ups gets to their page.</summary>
public sealed class ParentsDoor : AgeGateButtonEffect
{
    protected override void OnAgeGateSuccess() => FlowManager.Instance.TriggerAction("GO_TO_PARENTS");
}
