namespace Kestry.UserData;

/// <summary>Replaces two services that only phones have: a storage that earlier versions of the app used, and the backup of the save data.</summary>
/// <remarks>Values that are set here are lost when the app quits, and requests for a backup are only counted.</remarks>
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
