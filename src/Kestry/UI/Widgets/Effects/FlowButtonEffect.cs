using Kestry.Flow;

namespace Kestry.UI;

/// <summary>Leads to another screen when the button is released.</summary>
public class FlowButtonEffect : KUIButtonEffect
{
    [Authored] private string _action = "";
    [Authored] public SerializeableKeyValuePair[] Parameters = [];
    private string _tunedAction = "";

    /// <summary>Where the operators have it lead, if they do.</summary>
    public string Action { get => _tunedAction.Length > 0 ? _tunedAction : _action; set => (_action, _tunedAction) = (value, ""); }

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        if (Action.Length == 0) Log.WarnOnce($"{Name}: a FlowButtonEffect without an \"_action\" leads nowhere");
        // What comes from afar may be any text, and a button must lead somewhere.
        TriggerFlowAction(!FlowManager.IsInstanceNull && FlowManager.Instance.HasAction(Action) ? Action : _action, Parameters);
    }

    protected override void OnConfigurationUpdated(KestryUIConfiguration configuration)
    {
        base.OnConfigurationUpdated(configuration);
        if (configuration.ButtonEffectsSettings.TryGetValue(ConfigID, out var settings) && settings.FlowAction.Length > 0) _tunedAction = settings.FlowAction;
    }

    public static void TriggerFlowAction(string? action, SerializeableKeyValuePair[]? parameters) => DialogBuilder.TriggerFlowAction(action, ToDictionary(parameters));

    /// <summary>Null when there are none. Of several with one name the last counts.</summary>
    public static Dictionary<string, object?>? ToDictionary(SerializeableKeyValuePair[]? parameters)
    {
        if (parameters is not { Length: > 0 }) return null;
        var table = new Dictionary<string, object?>();
        foreach (var pair in parameters) table[pair.Key] = pair.Value;
        return table;
    }
}
