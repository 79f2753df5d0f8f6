using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Localization.Configurations;

/// <summary>
/// Configuration of the supported languages, their fallbacks, and texts that replace those in the content.
/// </summary>
public sealed class LocalizationConfiguration : FilterableConfiguration
{
    private const string English = "en";

    private OverridesConfiguration _overrides = null!;

    public override string Key => "Localization";

    public Locale? DefaultLocale { get; private set; }
    /// <summary>Null until the configuration has been loaded.</summary>
    /// <remarks>An item is null if its text in the configuration is not a language.</remarks>
    public IReadOnlyList<Locale?>? SupportedLocales { get; private set; }
    /// <summary>Maps the ID of a language to the ID of its fallback. The fallback can have a fallback itself.</summary>
    public Dictionary<string, string> LocaleFallbacks { get; private set; } = [];
    /// <summary>
    /// Maps the ID of a language to the ID of an additional fallback, which is searched after all regular ones.
    /// </summary>
    /// <remarks>
    /// If the player's language has regular fallbacks, the additional fallbacks of these languages are searched, too.
    /// </remarks>
    public Dictionary<string, string> CustomFallbacks { get; private set; } = [];

    /// <summary>Texts that have been changed by remote configuration.</summary>
    public IReadOnlyDictionary<string, string> GetOverrides(Locale locale) => _overrides.Get(locale);

    protected override void OnWake()
    {
        base.OnWake();
        _overrides = Create<OverridesConfiguration>();
        _overrides.Updated += _ => InvokeUpdatedEvent(this);
        _overrides.Load();
    }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        DefaultLocale = Parse(document.Read("DefaultLocale", English)) ?? Locale.Parse(English);
        var supported = (document.Read("SupportedLocales", new ArrayList { English }) ?? [English]).Cast<object?>().Select(Parse);
        // Put the default language first: other content folders may have added languages before it.
        SupportedLocales = [.. supported.OrderBy(locale => locale?.ID != DefaultLocale?.ID)];
        LocaleFallbacks = ToDictionary(document.Read("LocaleFallbacks", new Hashtable()) ?? []);
        CustomFallbacks = ToDictionary(document.Read("CustomFallbacks", new Hashtable()) ?? []);
    }

    internal static Dictionary<string, string> ToDictionary(Hashtable table)
    {
        var texts = from DictionaryEntry entry in table where entry.Value is string select entry;
        return texts.ToDictionary(entry => (string)entry.Key, entry => (string)entry.Value!);
    }

    private static Locale? Parse(object? tag)
    {
        var locale = tag is string text ? Locale.Parse(text) : null;
        if (locale is null) Log.WarnOnce($"Configuration \"Localization\": \"{tag}\" is not a language");
        return locale;
    }
}
