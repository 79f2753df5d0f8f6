using System.Globalization;
using Kestry.Core;
using Kestry.Localization;
using Kestry.Platforms;

namespace Kestry.Purchasing;

/// <summary>The country and currency of a customer of the app store.</summary>
/// <param name="format">Formats an amount as a price.</param>
public sealed class StoreLocale(string countryCode, string currencyCode, Func<decimal, string>? format = null)
{
    public string CountryCode { get; } = countryCode;
    public string CurrencyCode { get; } = currencyCode;

    public string FormatCurrencyString(decimal amount) =>
        format?.Invoke(amount) ?? amount.ToString("C", CultureInfo.CurrentCulture);
}

/// <summary>Provides the country and currency of the user's app store account.</summary>
/// <remarks>
/// A desktop computer has no app store account, so the country is taken from its display language: "BR" for "pt-BR".
/// </remarks>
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

    /// <summary>
    /// Only determines the country. The currency is unknown until the app store has reported its prices: see
    /// <see cref="Refresh"/>.
    /// </summary>
    public static void Initialize()
    {
        s_isInitialized = true;
        Update(GetCurrentCountryCode(), Locale.CurrencyCode);
    }

    public static void Refresh()
    {
        if (s_isInitialized) Update(GetCurrentCountryCode(), GetCurrentCurrencyCode());
    }

    public static string GetCurrentCountryCode() =>
        Normalize(Kestry.Localization.Locale.Parse(Phone.Current.LocaleId)?.Region.GetTag(), UnknownCountryCode);

    public static string GetCurrentCurrencyCode()
    {
        var currencies = Phone.Current.ProductCurrencies;
        return Normalize(currencies.FirstOrDefault(static code => !string.IsNullOrEmpty(code)), UnknownCurrencyCode);
    }

    public static string? GetLocalizedText(string key, string? defaultValue)
    {
        var localization = CoreServices.Get<ILocalizationService>();
        return localization is null ? defaultValue : localization.GetText(key, defaultValue);
    }

    private static void Update(string countryCode, string currencyCode)
    {
        if (countryCode == Locale.CountryCode && currencyCode == Locale.CurrencyCode) return;
        Locale = new(countryCode, currencyCode, Format);
        Guard.Raise(LocaleChanged, Locale);
    }

    private static string Format(decimal amount) =>
        amount.ToString("C", CultureInfo.CreateSpecificCulture(Phone.Current.LocaleId));

    private static string Normalize(string? code, string fallback) =>
        string.IsNullOrEmpty(code) ? fallback : code.ToUpperInvariant();
}
