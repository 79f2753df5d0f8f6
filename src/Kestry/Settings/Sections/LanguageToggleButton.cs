using Kestry.Core;
using Kestry.Localization;
using Kestry.UI;

namespace Kestry.Settings;

/// <summary>A button in the settings that changes the language of the game.</summary>
public sealed class LanguageToggleButton : KUIToggleButton
{
    private const string TelemetryParameter = "Localization";

    public Locale? Locale { get; private set; }

    /// <summary>
    /// Shows the name of the language in a font for that language, because the current font may lack some of its
    /// characters.
    /// </summary>
    public void SetLocale(Locale locale, string? name)
    {
        ArgumentNullException.ThrowIfNull(locale);
        Locale = locale;
        if (Label is { } label && CoreServices.Get<ILocalizationService>()?.GetFont(locale, Font)?.Font is { } font)
            label.Font = font;
        Text = name ?? "";
        if (Get<TelemetryButtonEffect>() is { } effect) effect.Parameters[TelemetryParameter] = Text;
    }
}
