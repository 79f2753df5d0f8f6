using System.Globalization;
using Kestry.Core;
using Kestry.Localization;
using Kestry.Platforms;

namespace Kestry.Purchasing;

/// <summary>Country and currency of a shop's customer.</summary>
/// <param name="format">Writes an amount as a price.</param>
public sealed class StoreLocale(string countryCode, string currencyCode, Func<decimal, string>? format = null)
{
    public string CountryCode { get; } = countryCode;
    public string CurrencyCode { get; } = currencyCode;

    public string FormatCurrencyString(decimal amount) => format?.Invoke(amount) ?? amount.ToString("C", CultureInfo.CurrentCulture);
}

/// <summary>
/// Where the user's account at the shop belongs, whatever language the device speaks. A desk has no such account: the computer's own country
/// stands in.
/// </summary>
public static class StoreLocalization
{
    public const string UnknownCountryCode = "XX", UnknownCurrencyCode = "XXX";

    private static bool s_isInitialized;

    static StoreLocalization() => Statics.Resetting += static () =>
    {
        Locale = new(UnknownCountryCode, UnknownCurrencyCode);
        LocaleChanged = null;
        s_isInitialized = false;
    };

    public static event Action<StoreLocale>? LocaleChanged;

    public static StoreLocale Locale { get; private set; } = new(UnknownCountryCode, UnknownCurrencyCode);

    /// <summary>The currency is only known when the shop has told its prices: see <see cref="Refresh"/>.</summary>
    public static void Initialize()
    {
        s_isInitialized = true;
        Update(GetCurrentCountryCode(), Locale.CurrencyCode);
    }

    public static void Refresh()
    {
        if (s_isInitialized) Update(GetCurrentCountryCode(), GetCurrentCurrencyCode());
    }

    public static string GetCurrentCountryCode() => Known(Kestry.Localization.Locale.Parse(Phone.Current.LocaleId)?.Region.GetTag(), UnknownCountryCode);
    public static string GetCurrentCurrencyCode() => Known(Phone.Current.ProductCurrencies.FirstOrDefault(static code => !string.IsNullOrEmpty(code)), UnknownCurrencyCode);

    public static string? GetLocalizedText(string key, string? defaultValue) => CoreServices.Get<ILocalizationService>() is { } texts ? texts.GetText(key, defaultValue) : defaultValue;

    private static void Update(string countryCode, string currencyCode)
    {
        if (countryCode == Locale.CountryCode && currencyCode == Locale.CurrencyCode) return;
        Locale = new(countryCode, currencyCode, Format);
        Guard.Raise(LocaleChanged, Locale);
    }

    private static string Format(decimal amount) => amount.ToString("C", CultureInfo.CreateSpecificCulture(Phone.Current.LocaleId));

    private static string Known(string? code, string otherwise) => string.IsNullOrEmpty(code) ? otherwise : code.ToUpperInvariant();
}
