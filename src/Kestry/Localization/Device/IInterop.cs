namespace Kestry.Localization;

/// <summary>The language of the operating system, and the format of prices in each language.</summary>
public interface IInterop
{
    Locale? CurrentLocale { get; }
    string? FormatCurrency(Locale locale, decimal value);
}
