using Kestry.Extensions;

namespace Kestry.UI;

/// <summary>Remote settings for all button effects with the same <see cref="KUIButtonEffect.ConfigID"/>.</summary>
public sealed class ButtonEffectsSettings(Hashtable? settings)
{
    private readonly bool? _useAgeGate = settings?["UseAgeGate"] as bool?;

    /// <summary>The flow action that replaces the button's own. Empty if the button keeps its own.</summary>
    public string FlowAction { get; } = settings?.GetValue("FlowAction", "") ?? "";

    public void UseAgeGate(ref bool currentValue) => currentValue = _useAgeGate ?? currentValue;
}
