using Kestry.Core;
using Kestry.Localization;
using Kestry.UI;

namespace Kestry.Settings;

/// <summary>One language of several.</summary>
public sealed class LanguageToggleButton : KUIToggleButton
{
    private const string TelemetryParameter = "Localization";

    public Locale? Locale { get; private set; }

    /// <summary>The name is in the language itself, and may need letters that the present one lacks.</summary>
    public void SetLocale(Locale locale, string? name)
    {
        ArgumentNullException.ThrowIfNull(locale);
        Locale = locale;
        if (Label is { } label && CoreServices.Get<ILocalizationService>()?.GetFont(locale, Font)?.Font is { } font) label.Font = font;
        Text = name ?? "";
        if (Get<TelemetryButtonEffect>() is { } effect) effect.Parameters[TelemetryParameter] = Text;
    }
}
