using Kestry.Extensions;

namespace Kestry.UI;

/// <summary>Remote settings for the button effects with a certain <see cref="KUIButtonEffect.ConfigID"/>.</summary>
public sealed class ButtonEffectsSettings(Hashtable? settings)
{
    private readonly bool? _useAgeGate = settings?["UseAgeGate"] as bool?;

    /// <summary>Replaces the flow action of the button. Empty if the button keeps its own.</summary>
    public string FlowAction { get; } = settings?.GetValue("FlowAction", "") ?? "";

    public void UseAgeGate(ref bool currentValue) => currentValue = _useAgeGate ?? currentValue;
}
