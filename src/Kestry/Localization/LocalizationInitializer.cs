using Kestry.Core;
using Kestry.Initialization;

namespace Kestry.Localization;

public sealed class LocalizationSettings : ModuleSettings
{
    /// <summary>Fonts for languages whose characters are missing in the default fonts.</summary>
    [Authored] public LocalizedFont?[]? Fonts { get; private set; }
}

public sealed class LocalizationInitializer : ModuleInitializer<LocalizationSettings>
{
    private const string HindiFont = "Fonts/hi/Kruti Dev 010 Regular (Shift-0xD000)";

    private static readonly Language s_hindi = new(null, LanguageCodes.ISO6391.Alpha2.HI);

    public override bool IsModuleInitialized => CoreServices.Get<ILocalizationService>() is not null;

    protected override void InitializeModule()
    {
        CoreServices.Set<ILocalizationService>(new LocalizationService(GetFonts()));
        OnSuccess();
    }

    /// <summary>Returns the fonts from the settings.</summary>
    /// <remarks>If none of them is for Hindi, adds an old Hindi font, provided that the app contains it.</remarks>
    private List<LocalizedFont?> GetFonts()
    {
        List<LocalizedFont?> fonts = [.. Settings?.Fonts ?? []];
        bool hasHindi = fonts.Exists(static font => font?.Locales.Exists(IsHindi) == true);
        // Only Hindi needs a font of its own. All other languages can be displayed with system fonts.
        if (!hasHindi && Resources.Load<Font>(HindiFont) is { } font)
            fonts.Add(new LocalizedFont(font, [new Locale(s_hindi)]));
        return fonts;
    }

    private static bool IsHindi(Locale? locale) => locale is not null && locale.Language == s_hindi;
}
