using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Localization.Configurations;

/// <summary>Which languages there are, and what stands in for what one lacks.</summary>
public sealed class LocalizationConfiguration : FilterableConfiguration
{
    private const string English = "en";

    private OverridesConfiguration _overrides = null!;

    public override string Key => "Localization";

    public Locale? DefaultLocale { get; private set; }
    /// <summary>Null until a document has been read. What is no language is an empty place.</summary>
    public IReadOnlyList<Locale?>? SupportedLocales { get; private set; }
    /// <summary>From one language to the next.</summary>
    public Dictionary<string, string> LocaleFallbacks { get; private set; } = [];
    /// <summary>One more for a language that is on the way already.</summary>
    public Dictionary<string, string> CustomFallbacks { get; private set; } = [];

    /// <summary>Texts that were changed from afar.</summary>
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
        SupportedLocales = [.. supported.OrderBy(locale => locale?.ID != DefaultLocale?.ID)];             // it stays first, whichever room brings one more
        LocaleFallbacks = Texts(document.Read("LocaleFallbacks", new Hashtable()) ?? []);
        CustomFallbacks = Texts(document.Read("CustomFallbacks", new Hashtable()) ?? []);
    }

    internal static Dictionary<string, string> Texts(Hashtable table) =>
        (from DictionaryEntry entry in table where entry.Value is string select entry).ToDictionary(entry => (string)entry.Key, entry => (string)entry.Value!);

    private static Locale? Parse(object? tag)
    {
        var locale = tag is string text ? Locale.Parse(text) : null;
        if (locale is null) Log.WarnOnce($"document \"Localization\": \"{tag}\" is no language");
        return locale;
    }
}
