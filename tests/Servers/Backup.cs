using Kestry.UserData;

namespace Servers;

/// <summary>
/// Simulates restoring a device's backup: copies the IDs of a player to an empty user folder, and nothing else.
/// </summary>
public static class Backup
{
    /// <summary>
    /// Returns the number of copied values. 0 if there are no IDs to copy, or if the target folder already contains
    /// some.
    /// </summary>
    public static int Restore(string from, string to)
    {
        App.UserFolder = Path.GetFullPath(from);
        var list = Preferences.GetText(AndroidUserDataProvider.BackupKeys);
        var keys = list.Split(',', StringSplitOptions.RemoveEmptyEntries);
        var values = keys.ToDictionary(static key => key, static key => Preferences.GetText(key));
        App.UserFolder = Path.GetFullPath(to);
        if (values.Count == 0 || Preferences.Has(AndroidUserDataProvider.BackupKeys)) return 0;
        foreach (var (key, value) in values) Preferences.Set(key, value);
        Preferences.Set(AndroidUserDataProvider.BackupKeys, list);
        Scribe.Finish();
        return values.Count;
    }
}
