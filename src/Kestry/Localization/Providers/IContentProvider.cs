namespace Kestry.Localization;

/// <summary>Reads the string tables of a language.</summary>
public interface IContentProvider
{
    /// <param name="fileName">Null for all files of the language.</param>
    Dictionary<string, string> GetStrings(Locale locale, string? fileName = null);
}

/// <summary>
/// Merges the files of a folder. If several files have the same key, the last one is used. Files from open asset
/// bundles are read last.
/// </summary>
public abstract class FileContentProvider : IContentProvider
{
    protected abstract string PathOf(Locale locale, string? fileName);

    /// <summary>Throws a <see cref="FormatException"/> if the text is not a valid string table.</summary>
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
                Log.WarnOnce($"{file}: {e.Message}; its texts are missing in {locale.ID}");
            }
        return strings;
    }
}
