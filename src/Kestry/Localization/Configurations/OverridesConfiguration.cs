using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Localization.Configurations;

/// <summary>Texts for each language that replace those of the string tables.</summary>
public sealed class OverridesConfiguration : FilterableConfiguration
{
    /// <summary>This entry is not a language, but the checksum of the document.</summary>
    private const string HashKey = ":hash";

    private static readonly Dictionary<string, string> s_none = [];

    private Dictionary<string, Dictionary<string, string>> _overrides = [];

    public override string Key => "LocalizationOverrides";

    public IReadOnlyDictionary<string, string> Get(Locale locale) => _overrides.GetValueOrDefault(locale.ID, s_none);

    protected override void LoadFromJsonFile(JsonFile document)
    {
        var tables = from DictionaryEntry entry in document.Values
            where entry.Value is Hashtable && (string)entry.Key != HashKey
            select entry;
        _overrides = tables.ToDictionary(
            entry => (string)entry.Key, entry => LocalizationConfiguration.ToDictionary((Hashtable)entry.Value!));
    }
}
