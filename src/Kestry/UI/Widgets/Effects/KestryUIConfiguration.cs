using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.UI;

/// <summary>Remote configuration that can replace the flow action of a button, and turn its age gate on or off.</summary>
public class KestryUIConfiguration : FilterableConfiguration
{
    public const string ConfigFilename = "KestryUI", ButtonEffects = "ButtonEffects";

    /// <summary>The settings for each <see cref="KUIButtonEffect.ConfigID"/>.</summary>
    public Dictionary<string, ButtonEffectsSettings> ButtonEffectsSettings { get; } = [];

    public override string Key => ConfigFilename;

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (!document.Values.ContainsKey(ButtonEffects)) return;
        ButtonEffectsSettings.Clear();
        foreach (DictionaryEntry entry in document.Values[ButtonEffects] as Hashtable ?? [])
            if (entry.Key is string { Length: > 0 } id) ButtonEffectsSettings.Add(id, new ButtonEffectsSettings(entry.Value as Hashtable));
    }
}
