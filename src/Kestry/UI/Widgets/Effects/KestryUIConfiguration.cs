using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.UI;

/// <summary>
/// Remote configuration of buttons. It can replace the action that a button triggers in <see cref="Flow.FlowManager"/>,
/// and turn the age gate of the button on or off.
/// </summary>
public class KestryUIConfiguration : FilterableConfiguration
{
    public const string ConfigFilename = "KestryUI", ButtonEffects = "ButtonEffects";

    /// <summary>
    /// Each key is the <see cref="KUIButtonEffect.ConfigID"/> of the effects to which the settings apply.
    /// </summary>
    public Dictionary<string, ButtonEffectsSettings> ButtonEffectsSettings { get; } = [];

    public override string Key => ConfigFilename;

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (!document.Values.ContainsKey(ButtonEffects)) return;
        ButtonEffectsSettings.Clear();
        foreach (DictionaryEntry entry in document.Values[ButtonEffects] as Hashtable ?? [])
            if (entry.Key is string { Length: > 0 } id)
                ButtonEffectsSettings.Add(id, new ButtonEffectsSettings(entry.Value as Hashtable));
    }
}
