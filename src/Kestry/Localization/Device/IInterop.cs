namespace Kestry.Localization;

/// <summary>What the system knows of languages.</summary>
public interface IInterop
{
    Locale? CurrentLocale { get; }
    string? FormatCurrency(Locale locale, decimal value);
}
