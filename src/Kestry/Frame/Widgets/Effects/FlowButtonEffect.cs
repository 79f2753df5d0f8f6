using Kestry.Flow;

namespace Kestry.UI;

/// <summary>Leads to another screen when the button is released.</summary>
public class FlowButtonEffect : KUIButtonEffect
{
    [Authored] private string _action = "";
    [Authored] public SerializeableKeyValuePair[] Parameters = [];

    public string Action { get => _action; set => _action = value; }

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        TriggerFlowAction(_action, Parameters);
    }

    protected override void OnConfigurationUpdated(KestryUIConfiguration configuration)
    {
        base.OnConfigurationUpdated(configuration);
        if (configuration.ButtonEffectsSettings.TryGetValue(ConfigID, out var settings) && settings.FlowAction.Length > 0) _action = settings.FlowAction;
    }

    public static void TriggerFlowAction(string? action, SerializeableKeyValuePair[]? parameters)
    {
        if (!string.IsNullOrEmpty(action) && !FlowManager.IsInstanceNull) FlowManager.Instance.TriggerAction(action, ToDictionary(parameters));
    }

    /// <summary>Null when there are none.</summary>
    public static Dictionary<string, object?>? ToDictionary(SerializeableKeyValuePair[]? parameters) =>
        parameters is { Length: > 0 } ? parameters.ToDictionary(pair => pair.Key, object? (pair) => pair.Value) : null;
}
