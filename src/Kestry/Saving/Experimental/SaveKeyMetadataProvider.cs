using System.Globalization;

namespace Kestry.Saving;

/// <summary>A list that describes keys of the save data, for developers who inspect it.</summary>
public sealed class SaveKeyMetadataProvider : SettingsAsset
{
    [Authored] private List<SaveKeyMetadata> _entries = [];

    public List<SaveKeyMetadata> Entries => _entries;

    public SaveKeyMetadata? GetEntry(string? key) => _entries.Find(entry => entry.Key == key);

    public void AddSaveKeyMetadata(string key)
    {
        ArgumentNullException.ThrowIfNull(key);
        var entry = GetEntry(key);
        if (entry is null) _entries.Add(entry = new() { Key = key });
        entry.LastSaveDate = Clock.UtcNow.ToString("d", CultureInfo.InvariantCulture);
    }
}
