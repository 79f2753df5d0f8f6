namespace Kestry.Localization;

/// <summary>
/// A language, with a script or a region where they matter. It is identified by its tag, such as "pt-BR" or "zh-Hans",
/// which is also used in content and in file names.
/// </summary>
public sealed class Locale
{
    private static readonly ReferenceData s_referenceData = new();

    static Locale() => Values.Register(static text => Parse(text) ?? throw new FormatException($"\"{text}\" is not a language tag such as \"pt-BR\""));

    /// <summary>Looks up the names and all missing codes in the lists of ISO and UN standards.</summary>
    /// <remarks>
    /// Each argument needs only one code. For example, the language code "en" gets the name "English".
    /// </remarks>
    public Locale(Language language, Region region = default, Script script = default)
    {
        if (!s_referenceData.IsLoaded) s_referenceData.Load();
        Language = s_referenceData.GetLanguage(language);
        Region = s_referenceData.GetRegion(region);
        Script = s_referenceData.GetScript(script);
        ID = FormatLanguageTag(Language, Region, Script);
    }

    public Locale(Locale locale)
        : this((locale ?? throw new ArgumentNullException(nameof(locale))).Language, locale.Region, locale.Script) { }

    public string ID { get; }
    public Language Language { get; }
    public Region Region { get; }
    public Script Script { get; }

    /// <summary>Null if the text doesn't start with a two-letter language code.</summary>
    /// <remarks>Other parts can follow in any order; unknown ones are ignored.</remarks>
    public static Locale? Parse(string value)
    {
        ArgumentNullException.ThrowIfNull(value);
        var subtags = value.Split('-');
        if (!Codes<LanguageCodes.ISO6391.Alpha2>.TryFind(subtags[0], out var language)) return null;
        Script? script = null;
        Region? region = null;
        foreach (var subtag in subtags.Skip(1))
        {
            if (subtag.Length == 0) continue;
            var name = char.IsAsciiDigit(subtag[0]) ? "_" + subtag : subtag;
            if (script is null && Codes<ScriptCodes.ISO15924.Alpha4>.TryFind(name, out var scriptCode))
                script = new Script(null, scriptCode);
            else if (region is not null)
                continue;
            else if (Codes<RegionCodes.ISO31662.Alpha2>.TryFind(name, out var country))
                region = new Region(null, country);
            else if (Codes<RegionCodes.Unm49.Numeric>.TryFind(name, out var numericCode))
                region = new Region(null, numeric: numericCode);
        }
        return new Locale(new Language(null, language), region ?? default, script ?? default);
    }

    public static string FormatLanguageTag(Language language, Region region, Script script)
    {
        var tag = language.GetTag() ?? "";
        if (script.GetTag() is { Length: > 0 } scriptTag) tag += "-" + scriptTag;
        if (region.GetTag() is { Length: > 0 } regionTag) tag += "-" + regionTag;
        return tag;
    }

    public override string ToString() =>
        $"{nameof(Locale)}(ID=\"{ID}\", Language={Language}, Region={Region}, Script={Script})";
}
