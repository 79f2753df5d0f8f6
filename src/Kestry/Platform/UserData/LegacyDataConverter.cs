using Kestry.Debugging;
using Kestry.Saving;
using Kestry.Serialization.Json;

namespace Kestry.UserData;

/// <summary>
/// Moves the player's private ID to the user data. Earlier versions of the app stored it in other locations.
/// </summary>
/// <remarks>
/// Each method returns the ID that it has moved, or an empty string. If several locations contain an ID, the one that
/// is moved last is used.
/// </remarks>
public static class LegacyDataConverter
{
    private const string NetworkRecordKey = "KestryNetwork", NetworkIdKey = "KestryID", LogTag = "UserData";

    public static void ConvertOldUserIdToNewFormat()
    {
        ConvertEncryptedKey();
        ConvertKestryNetworkHashtable();
        ConvertSharedPreferences();
    }

    /// <summary>Moves the player's private ID from the signed save file to the user data.</summary>
    public static string ConvertEncryptedKey()
    {
        var saves = SaveManager.Instance;
        if (!saves.ContainsEncryptedKey(KestryUserData.PrivateIdKey)) return "";
        // An ID in the preferences takes precedence over the one in the save file.
        var id = saves.Load(KestryUserData.PrivateIdKey, "") ?? "";
        saves.Remove(KestryUserData.PrivateIdKey);
        return Move(id, "the encrypted save file");
    }

    /// <summary>Moves the player's private ID from the saved data of the Kestry network to the user data.</summary>
    /// <remarks>The Kestry network is the part of the framework that promotes the publisher's other apps.</remarks>
    public static string ConvertKestryNetworkHashtable()
    {
        var record = SaveManager.Instance.Load(NetworkRecordKey, "") ?? "";
        bool isFromSharedPreferences = record.Length == 0;
        if (isFromSharedPreferences) record = LoadSharedPreference(NetworkRecordKey);
        if (record.Length == 0) return "";

        var id = "";
        if (KestryJson.JSONDecode(record) is Hashtable table && table.ContainsKey(NetworkIdKey))
        {
            id = Move(table[NetworkIdKey]?.ToString() ?? "", "the data of the Kestry network");
            table.Remove(NetworkIdKey);
            SaveManager.Instance.Save(NetworkRecordKey, table.ToJson() ?? "");
        }
        else if (isFromSharedPreferences) SaveManager.Instance.Save(NetworkRecordKey, record);
        if (isFromSharedPreferences) GoogleBackupInterop.RemoveKestryTelemetrySharedPreferencesKey(NetworkRecordKey);
        return id;
    }

    /// <summary>
    /// Moves the player's private ID from the shared preferences of the phone to the user data. The shared preferences
    /// are not part of the save data.
    /// </summary>
    public static string ConvertSharedPreferences()
    {
        var id = Move(LoadSharedPreference(KestryUserData.PrivateIdKey), "the shared preferences of the phone");
        if (id.Length > 0) GoogleBackupInterop.RemoveKestryTelemetrySharedPreferencesKey(KestryUserData.PrivateIdKey);
        return id;
    }

    private static string LoadSharedPreference(string key)
    {
        var value = GoogleBackupInterop.LoadKestryTelemetrySharedPreferencesValue(key);
        return value is null or GoogleBackupInterop.NoValue ? "" : value;
    }

    private static string Move(string id, string source)
    {
        if (id.Length == 0) return "";
        Tracewell.Log(LogTag, $"Moved the private ID from {source}");
        UserDataManager.SaveString(KestryUserData.PrivateIdKey, id);
        return id;
    }
}
