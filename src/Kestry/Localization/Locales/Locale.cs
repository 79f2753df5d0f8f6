namespace Kestry.Localization;

/// <summary>
/// A language, with a script or a region where they matter. Its tag, such as "pt-BR" or "zh-Hans", is the key of everything that there is for a
/// language. Content writes the tag.
/// </summary>
public sealed class Locale
{
    private static readonly ReferenceData s_referenceData = new();

    static Locale() => Values.Register(static text => Parse(text) ?? throw new FormatException($"\"{text}\" is no language such as \"pt-BR\""));

    public string ID { get; }
    public Language Language { get; }
    public Region Region { get; }
    public Script Script { get; }

    /// <summary>What the parts lack of codes and names, they are given.</summary>
    public Locale(Language language, Region region = default, Script script = default)
    {
        if (!s_referenceData.IsLoaded) s_referenceData.Load();
        Language = s_referenceData.GetLanguage(language);
        Region = s_referenceData.GetRegion(region);
        Script = s_referenceData.GetScript(script);
        ID = FormatLanguageTag(Language, Region, Script);
    }

    public Locale(Locale locale) : this((locale ?? throw new ArgumentNullException(nameof(locale))).Language, locale.Region, locale.Script) { }

    /// <summary>Null when the text does not begin with a language of two letters. What follows may come in any order; what nobody knows is passed over.</summary>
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
            if (script is null && Codes<ScriptCodes.ISO15924.Alpha4>.TryFind(name, out var letters)) script = new Script(null, letters);
            else if (region is not null) continue;
            else if (Codes<RegionCodes.ISO31662.Alpha2>.TryFind(name, out var country)) region = new Region(null, country);
            else if (Codes<RegionCodes.Unm49.Numeric>.TryFind(name, out var area)) region = new Region(null, numeric: area);
        }
        return new Locale(new Language(null, language), region ?? default, script ?? default);
    }

    public static string FormatLanguageTag(Language language, Region region, Script script)
    {
        var tag = language.GetTag() ?? "";
        if (script.GetTag() is { Length: > 0 } letters) tag += "-" + letters;
        if (region.GetTag() is { Length: > 0 } place) tag += "-" + place;
        return tag;
    }

    public override string ToString() => $"{nameof(Locale)}(ID=\"{ID}\", Language={Language}, Region={Region}, Script={Script})";
}
