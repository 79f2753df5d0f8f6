namespace Kestry.UserData;

/// <summary>
/// Replaces two parts of a phone's system: the storage in which earlier versions saved values outside the save data, and the service that backs up the save
/// data. A desktop computer has neither. Values that are set here are lost when the app quits, and requests for a backup are only counted.
/// </summary>
public static class GoogleBackupInterop
{
    public const string NoValue = "{}";

    private static readonly Dictionary<string, string> s_values = [];

    static GoogleBackupInterop() => Statics.Resetting += static () =>
    {
        s_values.Clear();
        RequestCount = 0;
    };

    /// <summary>How many backups have been requested.</summary>
    public static int RequestCount { get; private set; }

    public static void BackupDataChanged() => RequestCount++;
    public static string LoadKestryTelemetrySharedPreferencesValue(string key) => s_values.GetValueOrDefault(key, NoValue);
    public static void RemoveKestryTelemetrySharedPreferencesKey(string key) => s_values.Remove(key);
    public static void SaveKestryTelemetrySharedPreferencesValue(string key, string value) => s_values[key] = value;
}
