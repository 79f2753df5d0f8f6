using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.UI;

/// <summary>Lets the operators lead a button elsewhere, or put the question for a grown-up before it.</summary>
public class KestryUIConfiguration : FilterableConfiguration
{
    public const string ConfigFilename = "KestryUI", ButtonEffects = "ButtonEffects";

    /// <summary>By the ids of the effects.</summary>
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
