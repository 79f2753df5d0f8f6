namespace Kestry.Localization;

/// <summary>Reads the string tables of a language.</summary>
public interface IContentProvider
{
    /// <param name="fileName">Null for all of the language's files.</param>
    Dictionary<string, string> GetStrings(Locale locale, string? fileName = null);
}

/// <summary>One that merges files of a folder; a later one replaces what an earlier one has. Those of open bundles come last.</summary>
public abstract class FileContentProvider : IContentProvider
{
    protected abstract string PathOf(Locale locale, string? fileName);

    /// <summary>What is no such table is a <see cref="FormatException"/>.</summary>
    protected abstract IEnumerable<(string Key, string Text)> Read(string text, ContentFile file);

    public Dictionary<string, string> GetStrings(Locale locale, string? fileName = null)
    {
        ArgumentNullException.ThrowIfNull(locale);
        var strings = new Dictionary<string, string>(StringComparer.Ordinal);
        var path = PathOf(locale, fileName);
        foreach (var file in Files.At(path).Concat(Files.Below(path)).Concat(Bundle.InAll(path)))
            try
            {
                if (Resources.Load(file) is not TextAsset table) continue;
                foreach (var (key, text) in Read(table.Text, file)) strings[key] = text;
            }
            catch (FormatException e)
            {
                Log.WarnOnce($"{file}: {e.Message}; {locale.ID} goes without its texts");
            }
        return strings;
    }
}
