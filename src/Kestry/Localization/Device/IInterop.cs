namespace Kestry.Localization;

/// <summary>Language settings and formats of the operating system.</summary>
public interface IInterop
{
    Locale? CurrentLocale { get; }
    string? FormatCurrency(Locale locale, decimal value);
}
