using Kestry.Flow;
using Kestry.Settings;

namespace Pairs;

/// <summary>Opens the view for parents when the age gate has been passed.</summary>
public sealed class ParentsDoor : AgeGateButtonEffect
{
    protected override void OnAgeGateSuccess() => FlowManager.Instance.TriggerAction("GO_TO_PARENTS");
}
