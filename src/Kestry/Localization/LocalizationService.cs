using Kestry.Configurations;
using Kestry.Core;
using Kestry.Debugging;
using Kestry.Extensions;
using Kestry.Localization.Configurations;
using Kestry.Saving.Cloud;

namespace Kestry.Localization;

/// <summary>
/// Uses the language that the player has chosen, or else that of the operating system, or else the default language.
/// </summary>
/// <remarks>Texts that are missing in a language are taken from its fallbacks.</remarks>
public sealed class LocalizationService : ILocalizationService
{
    private const string LogTag = "Localization", StringTableName = "strings";

    private readonly LocalizationConfiguration _configuration;
    private readonly Localized<LocalizedFont> _fonts;
    private readonly IInterop _interop = new AndroidInterop();
    private readonly ITextProcessor[] _textProcessors = [new SegmentationProcessor()];
    private readonly IContentProvider[] _contentProviders = [new XmlContentProvider(), new JsonContentProvider()];
    private readonly UserPreferences _userPreferences = new();
    private Dictionary<string, string>? _content;
    private Locale? _locale;

    public LocalizationService(IEnumerable<LocalizedFont?> fonts)
    {
        _configuration = DynamicConfiguration.Create<LocalizationConfiguration>();
        _configuration.Updated += _ => Refresh(savePreferredLocale: false);
        _configuration.Load();
        WarnAboutUnusedFiles();
        _fonts = new(
            from font in fonts
            where font is not null
            from locale in font.Locales
            where locale is not null
            select (locale, font));
        Bundle.LoadedChanged += () => _content = _locale is null ? null : LoadContent(_locale);
        if (CoreServices.Get<ICloudSaving>() is { } cloud)
            cloud.ReadComplete += () => Refresh(savePreferredLocale: true);
    }

    public event Action<Locale>? LocaleUpdated;

    // ---- The language ----

    public Locale? Locale { get => _locale; set => SetLocale(value!); }
    public Locale? DefaultLocale => _configuration.DefaultLocale;
    public Locale? PreferredLocale { set => _userPreferences.PreferredLocale = value; }
    public IReadOnlyList<Locale?>? SupportedLocales => _configuration.SupportedLocales;
    public Locale? SystemLocale => _interop.CurrentLocale;

    public void SetLocale(Locale locale)
    {
        ArgumentNullException.ThrowIfNull(locale);
        if (FindSupported(locale) is not { } supported)
        {
            Tracewell.LogErrorFormat(LogTag, "Locale unsupported: \"{0}\". Fallback cannot be determined.", locale.ID);
            return;
        }
        if (supported != locale)
            Tracewell.LogWarningFormat(LogTag, "Locale unsupported: \"{0}\". Using fallback: \"{1}\".", locale.ID, supported.ID);
        _locale = new Locale(supported);
        _content = LoadContent(_locale);
        Font.Language = _locale.ID;
        Tracewell.LogFormat(LogTag, "Locale set: \"{0}\".", _locale.ID);
        // Reads _locale for each handler, because an earlier handler may have set another language.
        Guard.CallEach(LocaleUpdated, handler => handler(_locale));
    }

    private void Refresh(bool savePreferredLocale)
    {
        var preferred = _userPreferences.PreferredLocale;
        foreach (var candidate in (ReadOnlySpan<Locale?>)[preferred, SystemLocale, DefaultLocale])
        {
            if (candidate is null || FindSupported(candidate) is not { } supported) continue;
            if (preferred is null && savePreferredLocale) _userPreferences.PreferredLocale = supported;
            SetLocale(supported);
            return;
        }
    }

    private Locale? FindSupported(Locale locale) =>
        IsSupported(locale) ? locale : GetFallbacks(locale).FirstOrDefault(IsSupported);

    private bool IsSupported(Locale locale) =>
        SupportedLocales?.Any(other => string.Equals(other?.ID, locale.ID, StringComparison.OrdinalIgnoreCase)) == true;

    // ---- Fallbacks ----

    public IReadOnlyList<Locale> GetFallbacks(Locale locale)
    {
        ArgumentNullException.ThrowIfNull(locale);
        var fallbacks = new List<Locale> { locale };

        var visited = new HashSet<string> { locale.ID };
        var id = locale.ID;
        while (_configuration.LocaleFallbacks.TryGetValue(id, out var next) && next.Length > 0 && visited.Add(next))
        {
            Add(Locale.Parse(next));
            id = next;
        }

        if (locale.Script != default) Add(new Locale(locale.Language, script: locale.Script));
        if (locale.Region != default) Add(new Locale(locale.Language, locale.Region));
        if (locale.Script != default || locale.Region != default) Add(new Locale(locale.Language));

        // The list grows during this loop, because a new entry may have a fallback of its own.
        for (int i = 0; i < fallbacks.Count; i++)
            if (_configuration.CustomFallbacks.TryGetValue(fallbacks[i].ID, out var other)) Add(Locale.Parse(other));
        return fallbacks;

        void Add(Locale? fallback)
        {
            if (fallback is not null && !fallbacks.Exists(known => known.ID == fallback.ID)) fallbacks.Add(fallback);
        }
    }

    // ---- Texts ----

    public string? GetText(string key, string? defaultValue)
    {
        ArgumentNullException.ThrowIfNull(key);
        if (_content?.GetValueOrDefault(key) is not { } text) return defaultValue;
        foreach (var processor in _textProcessors)
            if (processor.IsSupported(_locale!)) text = processor.Process(text);
        return text;
    }

    public IReadOnlyDictionary<string, string>? LoadSystemTexts()
    {
        var locale = (SystemLocale is { } system ? FindSupported(system) : null) ?? DefaultLocale;
        return locale is not null && locale.ID != _locale?.ID ? LoadContent(locale) : null;
    }

    public string? FormatCurrency(Locale locale, decimal value) => _interop.FormatCurrency(locale, value);

    private Dictionary<string, string> LoadContent(Locale locale)
    {
        var content = new Dictionary<string, string>(StringComparer.Ordinal);
        foreach (var from in GetFallbacks(locale).Reverse())
        {
            var own = new Dictionary<string, string>(StringComparer.Ordinal);
            foreach (var provider in _contentProviders)
            {
                own.AddRange(provider.GetStrings(from), overwriteExisting: true);
                own.AddRange(provider.GetStrings(from, StringTableName), overwriteExisting: true);
            }
            WarnAboutMisspeltKeys(from, own, content);
            content.AddRange(own, overwriteExisting: true);
            content.AddRange(_configuration.GetOverrides(from), overwriteExisting: true);
        }
        return content;
    }

    // ---- Warnings about mistakes in content ----

    private void WarnAboutUnusedFiles()
    {
        var supported = SupportedLocales?.OfType<Locale>() ?? [];
        string[] languages = [.. supported.SelectMany(GetFallbacks).Select(static locale => locale.ID).Distinct()];
        var usedPaths = languages.Select(static id => $"Configs/Localization/{id}/{StringTableName}").ToHashSet();
        foreach (var file in Files.All.Where(IsUnused).DistinctBy(static file => file.Path))
            Log.WarnOnce($"{file} is not used. Texts belong in \"Configs/Localization/LANGUAGE\", and the languages in the configuration \"Localization\" are {string.Join(", ", languages)}");

        bool IsUnused(ContentFile file)
        {
            if (file.Kind != ".json" || file.IsShared || usedPaths.Contains(file.Path)) return false;
            return file.Path.EndsWith("/" + StringTableName, StringComparison.Ordinal);
        }
    }

    /// <summary>
    /// Warns about keys that are probably misspelt: no other language has them, but other languages have a similar key
    /// that is missing here.
    /// </summary>
    private static void WarnAboutMisspeltKeys(
        Locale locale, Dictionary<string, string> own, Dictionary<string, string> others)
    {
        if (others.Count == 0) return;
        string[] unique = [.. own.Keys.Where(key => !others.ContainsKey(key))];
        if (unique.Length == 0) return;
        string[] missing = [.. others.Keys.Where(key => !own.ContainsKey(key))];
        foreach (var key in unique)
            if (Spelling.Hint(key, missing) is { Length: > 0 } hint)
                Log.WarnOnce($"\"Configs/Localization/{locale.ID}/{StringTableName}\": no other language has a text \"{key}\"{hint}");
    }

    // ---- Fonts ----

    public LocalizedFont? GetFont(Locale locale, Font? font)
    {
        ArgumentNullException.ThrowIfNull(locale);
        // Saves time, because this method is called for each text of a view.
        if (_fonts.IsEmpty) return null;
        foreach (var fallback in GetFallbacks(locale))
            if (_fonts[fallback] is { } localized && Replaces(localized))
                return localized;
        return null;

        bool Replaces(LocalizedFont localized) =>
            localized.ReplacedFonts.Count == 0 || font is not null && localized.ReplacedFonts.Contains(font);
    }
}
