namespace Kestry.Localization;

/// <summary>A font for languages that the default font does not cover.</summary>
[Known]
public sealed class LocalizedFont
{
    private LocalizedFont() { }

    public LocalizedFont(Font font, IEnumerable<Locale?> locales)
    {
        ArgumentNullException.ThrowIfNull(font);
        Font = font;
        Locales.AddRange(locales);
    }

    [Authored] public Font? Font { get; private set; }
    /// <summary>Distance by which texts are moved when they use this font.</summary>
    [Authored] public Vector3 Offset { get; private set; }
    [Authored] public float Scale { get => field == 0 ? 1 : field; private set; } = 1;
    [Authored] public List<Locale?> Locales { get; private set; } = [];
    /// <summary>The fonts that this one replaces. If the list is empty, it replaces all fonts.</summary>
    [Authored] public List<Font?> ReplacedFonts { get; private set; } = [];

    /// <summary>The languages, the replaced fonts and this font, for example "ja, ko: Hopround → Meadow".</summary>
    public string Name
    {
        get
        {
            var locales = Locales.Count > 0 ? string.Join(", ", Locales.Select(locale => locale?.ID)) + ": " : "";
            var replaced = ReplacedFonts.Count > 0 ? string.Join(", ", ReplacedFonts.Select(font => font?.Name)) : "*";
            return locales + replaced + " " + (Font is null ? "" : "→ " + Font.Name);
        }
    }
}
