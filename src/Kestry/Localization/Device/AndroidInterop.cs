using System.Globalization;
using Kestry.Platforms;

namespace Kestry.Localization;

public sealed class AndroidInterop : IInterop
{
    /// <summary>Outdated language codes that some systems still use.</summary>
    private static readonly (string Old, string Now)[] s_legacyPrefixes = [("in-", "id-"), ("iw-", "he-"), ("ji-", "yi-")];

    public Locale? CurrentLocale
    {
        get
        {
            var id = Phone.Current.LocaleId;
            foreach (var (old, now) in s_legacyPrefixes)
                if (id.StartsWith(old, StringComparison.Ordinal))
                {
                    id = id.Replace(old, now);
                    break;
                }
            return id.Length == 0 ? null : Locale.Parse(id);
        }
    }

    public string? FormatCurrency(Locale locale, decimal value)
    {
        ArgumentNullException.ThrowIfNull(locale);
        return locale.ID.Length == 0 ? null : value.ToString("C", CultureInfo.CreateSpecificCulture(locale.ID));
    }
}
