using Kestry.Extensions;

namespace Kestry.UI;

/// <summary>Remote settings for all button effects with the same <see cref="KUIButtonEffect.ConfigID"/>.</summary>
public sealed class ButtonEffectsSettings(Hashtable? settings)
{
    private readonly bool? _useAgeGate = settings?["UseAgeGate"] as bool?;

    /// <summary>
    /// Key of the <see cref="Flow.FlowManager"/> action that the button triggers instead of its own action. Empty if
    /// the button keeps its own action.
    /// </summary>
    public string FlowAction { get; } = settings?.GetValue("FlowAction", "") ?? "";

    /// <summary>Replaces the value with the remote setting, if there is one.</summary>
    public void UseAgeGate(ref bool currentValue) => currentValue = _useAgeGate ?? currentValue;
}
