namespace Kestry.Localization;

/// <summary>Reads the string tables of a language.</summary>
public interface IContentProvider
{
    /// <param name="fileName">Null for all of the language's files.</param>
    Dictionary<string, string> GetStrings(Locale locale, string? fileName = null);
}

/// <summary>One that merges files of a folder; a later one replaces what an earlier one has.</summary>
public abstract class FileContentProvider : IContentProvider
{
    protected abstract string PathOf(Locale locale, string? fileName);

    /// <summary>What is no such table is a <see cref="FormatException"/>.</summary>
    protected abstract IEnumerable<(string Key, string Text)> Read(string file);

    public Dictionary<string, string> GetStrings(Locale locale, string? fileName = null)
    {
        ArgumentNullException.ThrowIfNull(locale);
        var strings = new Dictionary<string, string>(StringComparer.Ordinal);
        foreach (var file in Resources.LoadAll<TextAsset>(PathOf(locale, fileName)))
            try
            {
                if (file.Text.Length == 0) continue;
                foreach (var (key, text) in Read(file.Text)) strings[key] = text;
            }
            catch (FormatException e)
            {
                Log.WarnOnce($"the texts of \"{file.Name}\" in {locale.ID} cannot be read: {e.Message}; the other files count");
            }
        return strings;
    }
}
