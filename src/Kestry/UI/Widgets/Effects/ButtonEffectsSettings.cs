using Kestry.Extensions;

namespace Kestry.UI;

/// <summary>What the operators have changed about the effects of one id.</summary>
public sealed class ButtonEffectsSettings(Hashtable? settings)
{
    private readonly bool? _useAgeGate = settings?["UseAgeGate"] as bool?;

    /// <summary>Empty for no change.</summary>
    public string FlowAction { get; } = settings?.GetValue("FlowAction", "") ?? "";

    public void UseAgeGate(ref bool currentValue) => currentValue = _useAgeGate ?? currentValue;
}
