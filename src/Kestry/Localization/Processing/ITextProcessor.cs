namespace Kestry.Localization;

/// <summary>Rewrites texts of some languages before they are handed out.</summary>
public interface ITextProcessor
{
    bool IsSupported(Locale locale);
    string Process(string value);
}
