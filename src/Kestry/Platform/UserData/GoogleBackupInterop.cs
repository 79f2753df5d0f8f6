namespace Kestry.UserData;

/// <summary>
/// What earlier versions kept on a phone outside of the saved game, and the call that has a phone's backup look at the saved game. A desk has
/// neither: what is saved here is gone with the program.
/// </summary>
public static class GoogleBackupInterop
{
    public const string NoValue = "{}";

    private static readonly Dictionary<string, string> s_values = [];

    static GoogleBackupInterop() => Statics.Resetting += static () =>
    {
        s_values.Clear();
        Changes = 0;
    };

    /// <summary>How often a backup was wished for.</summary>
    public static int Changes { get; private set; }

    public static void BackupDataChanged() => Changes++;
    public static string LoadKestryTelemetrySharedPreferencesValue(string key) => s_values.GetValueOrDefault(key, NoValue);
    public static void RemoveKestryTelemetrySharedPreferencesKey(string key) => s_values.Remove(key);
    public static void SaveKestryTelemetrySharedPreferencesValue(string key, string value) => s_values[key] = value;
}
