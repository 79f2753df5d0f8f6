using Kestry.Flow;

namespace Kestry.UI;

/// <summary>
/// Triggers an action of <see cref="FlowManager"/> when the button is released, for example to open another view.
/// </summary>
public class FlowButtonEffect : KUIButtonEffect
{
    [Authored] private string _action = "";
    [Authored] public SerializeableKeyValuePair[] Parameters = [];
    private string _remoteAction = "";

    /// <summary>Key of the action.</summary>
    /// <remarks>The remote configuration can replace it. Setting this property discards such a replacement.</remarks>
    public string Action
    {
        get => _remoteAction.Length > 0 ? _remoteAction : _action;
        set => (_action, _remoteAction) = (value, "");
    }

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        if (Action.Length == 0)
            Log.WarnOnce($"{Name}: the FlowButtonEffect has no \"_action\", so the button opens nothing");
        // The remote configuration may name an action that does not exist. The button then triggers its own action.
        bool isKnown = !FlowManager.IsInstanceNull && FlowManager.Instance.HasAction(Action);
        TriggerFlowAction(isKnown ? Action : _action, Parameters);
    }

    protected override void OnConfigurationUpdated(KestryUIConfiguration configuration)
    {
        base.OnConfigurationUpdated(configuration);
        if (!configuration.ButtonEffectsSettings.TryGetValue(ConfigID, out var settings)) return;
        if (settings.FlowAction.Length > 0) _remoteAction = settings.FlowAction;
    }

    public static void TriggerFlowAction(string? action, SerializeableKeyValuePair[]? parameters) =>
        DialogBuilder.TriggerFlowAction(action, ToDictionary(parameters));

    /// <summary>Returns null if there are no parameters.</summary>
    /// <remarks>If a key occurs more than once, its last value is used.</remarks>
    public static Dictionary<string, object?>? ToDictionary(SerializeableKeyValuePair[]? parameters)
    {
        if (parameters is not { Length: > 0 }) return null;
        var dictionary = new Dictionary<string, object?>();
        foreach (var pair in parameters) dictionary[pair.Key] = pair.Value;
        return dictionary;
    }
}
