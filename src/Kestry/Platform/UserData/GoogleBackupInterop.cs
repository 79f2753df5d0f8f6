namespace Kestry.UserData;

/// <summary>
/// A substitute for two services that only phones have: the storage of earlier versions of the app, and the backup of
/// the save data.
/// </summary>
/// <remarks>
/// Values are only kept in memory until the app quits. No backup is made: <see cref="RequestCount"/> just counts the
/// requests.
/// </remarks>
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
    public static string LoadKestryTelemetrySharedPreferencesValue(string key) =>
        s_values.GetValueOrDefault(key, NoValue);
    public static void RemoveKestryTelemetrySharedPreferencesKey(string key) => s_values.Remove(key);
    public static void SaveKestryTelemetrySharedPreferencesValue(string key, string value) => s_values[key] = value;
}
