using Kestry.UserData;

namespace Servers;

/// <summary>What a device's backup does for a player who comes back: an empty folder gets the ids of another one, and nothing else of it.</summary>
public static class Backup
{
    /// <summary>How many values it has copied; 0 when there is none, or somebody plays in the other folder already.</summary>
    public static int Restore(string from, string to)
    {
        App.UserFolder = Path.GetFullPath(from);
        var list = Preferences.GetText(AndroidUserDataProvider.BackupKeys);
        var values = list.Split(',', StringSplitOptions.RemoveEmptyEntries).ToDictionary(static key => key, static key => Preferences.GetText(key));
        App.UserFolder = Path.GetFullPath(to);
        if (values.Count == 0 || Preferences.Has(AndroidUserDataProvider.BackupKeys)) return 0;
        foreach (var (key, value) in values) Preferences.Set(key, value);
        Preferences.Set(AndroidUserDataProvider.BackupKeys, list);
        Scribe.Finish();
        return values.Count;
    }
}
