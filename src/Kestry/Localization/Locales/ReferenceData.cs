using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.Localization;

/// <summary>
/// All languages, regions and scripts with their English names and codes, as the standards list them.
/// </summary>
public sealed class ReferenceData
{
    private const string Folder = "Configs/Localization/";

    private List<Language> _languages = [];
    private List<Region> _regions = [];
    private List<Script> _scripts = [];

    public bool IsLoaded => _languages.Count > 0 && _regions.Count > 0 && _scripts.Count > 0;

    /// <summary>
    /// Reads the lists of languages, regions and scripts. If the file of a list is missing, the list stays empty:
    /// locales then have codes, but no names.
    /// </summary>
    public void Load()
    {
        _languages = Read("ISO-639", "ISO-639", LanguageOf);
        _regions = Read("ISO-3166", "ISO-3166", RegionOf);
        _scripts = Read("ISO-15924", "ISO-15924", ScriptOf);
        foreach (var region in Read("UN-M49", "UN-M.49", RegionOf))
            if (!_regions.Exists(entry => entry == region)) _regions.Add(region);
    }

    /// <summary>
    /// Returns the last entry of the list that matches the language, with its name and all of its codes. If there is
    /// none, returns the given language.
    /// </summary>
    public Language GetLanguage(Language language) =>
        _languages.FindLastIndex(entry => language == entry) is >= 0 and var index ? _languages[index] : language;
    public Region GetRegion(Region region) =>
        _regions.FindLastIndex(entry => region == entry) is >= 0 and var index ? _regions[index] : region;
    public Script GetScript(Script script) =>
        _scripts.FindLastIndex(entry => script == entry) is >= 0 and var index ? _scripts[index] : script;

    private static Language LanguageOf(Hashtable record) =>
        new(record.GetValue<string>("Name"), Code<LanguageCodes.ISO6391.Alpha2>(record, "Alpha2"),
        Code<LanguageCodes.ISO6392.Alpha3B>(record, "Alpha3B"), Code<LanguageCodes.ISO6392.Alpha3T>(record, "Alpha3T"));

    private static Region RegionOf(Hashtable record) =>
        new(record.GetValue<string>("Name"), Code<RegionCodes.ISO31662.Alpha2>(record, "Alpha2"),
        Code<RegionCodes.ISO31662.Alpha3>(record, "Alpha3"), Code<RegionCodes.Unm49.Numeric>(record, "Numeric"));

    private static Script ScriptOf(Hashtable record) =>
        new(record.GetValue<string>("Name"), Code<ScriptCodes.ISO15924.Alpha4>(record, "Alpha4"));

    private static T Code<T>(Hashtable record, string field) where T : struct, Enum =>
        Codes<T>.Find(record[field] as string);

    private static List<T> Read<T>(string file, string key, Func<Hashtable, T> read)
    {
        var text = Resources.Load<TextAsset>(Folder + file)?.Text;
        if (text is null) Log.WarnOnce($"\"{Folder}{file}\" not found; languages and regions have no names");
        return text?.HashtableFromJson()[key] is ArrayList records ? [.. records.OfType<Hashtable>().Select(read)] : [];
    }
}
