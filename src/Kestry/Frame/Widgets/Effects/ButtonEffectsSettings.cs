namespace Kestry.UI;

/// <summary>What the operators have changed about the effects of one id.</summary>
public sealed class ButtonEffectsSettings
{
    private readonly string _flowAction = "";
    private readonly bool? _useAgeGate;

    public ButtonEffectsSettings(IDictionary<string, object?>? settings)
    {
        if (settings is null) return;
        if (settings.TryGetValue("FlowAction", out var action) && action is not (null or IDictionary or IList)) _flowAction = Convert.ToString(action, System.Globalization.CultureInfo.InvariantCulture) ?? "";
        if (settings.TryGetValue("UseAgeGate", out var gate) && gate is bool use) _useAgeGate = use;
    }

    /// <summary>Empty for no change.</summary>
    public string FlowAction => _flowAction;

    public void UseAgeGate(ref bool currentValue) => currentValue = _useAgeGate ?? currentValue;
}
