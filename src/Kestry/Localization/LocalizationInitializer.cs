using Kestry.Core;
using Kestry.Initialization;

namespace Kestry.Localization;

public sealed class LocalizationSettings : ModuleSettings
{
    /// <summary>For languages whose letters the usual fonts lack.</summary>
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

    /// <summary>Hindi has an old font of its own, where it is there; all others can be read with the system's letters.</summary>
    private List<LocalizedFont?> GetFonts()
    {
        List<LocalizedFont?> fonts = [.. Settings?.Fonts ?? []];
        bool hasHindi = fonts.Exists(static font => font?.Locales.Exists(static locale => locale is not null && locale.Language == s_hindi) == true);
        if (!hasHindi && Resources.Load<Font>(HindiFont) is { } font) fonts.Add(new LocalizedFont(font, [new Locale(s_hindi)]));
        return fonts;
    }
}
