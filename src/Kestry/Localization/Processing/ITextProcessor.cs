namespace Kestry.Localization;

/// <summary>Changes the texts of certain languages before they are displayed.</summary>
public interface ITextProcessor
{
    bool IsSupported(Locale locale);
    string Process(string value);
}
