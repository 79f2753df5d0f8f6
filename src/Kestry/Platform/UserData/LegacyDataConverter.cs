using Kestry.Debugging;
using Kestry.Saving;
using Kestry.Serialization.Json;

namespace Kestry.UserData;

/// <summary>
/// Moves the private id out of the places where earlier versions kept it. Each gives the id that it moved, or an empty text; of several the
/// last one counts.
/// </summary>
public static class LegacyDataConverter
{
    private const string NetworkRecordKey = "KestryNetwork", NetworkIdKey = "KestryID", LogTag = "UserData";

    public static void ConvertOldUserIdToNewFormat()
    {
        ConvertEncryptedKey();
        ConvertKestryNetworkHashtable();
        ConvertSharedPreferences();
    }

    /// <summary>Out of the signed save file.</summary>
    public static string ConvertEncryptedKey()
    {
        var saves = SaveManager.Instance;
        if (!saves.ContainsEncryptedKey(KestryUserData.PrivateIdKey)) return "";
        var id = saves.Load(KestryUserData.PrivateIdKey, "") ?? "";          // one that lies open wins
        saves.Remove(KestryUserData.PrivateIdKey);
        return Move(id, "the encrypted save file");
    }

    /// <summary>Out of the record of the maker's network.</summary>
    public static string ConvertKestryNetworkHashtable()
    {
        var record = SaveManager.Instance.Load(NetworkRecordKey, "") ?? "";
        bool isFromPhone = record.Length == 0;
        if (isFromPhone) record = LoadFromPhone(NetworkRecordKey);
        if (record.Length == 0) return "";

        var id = "";
        if (KestryJson.JSONDecode(record) is Hashtable table && table.ContainsKey(NetworkIdKey))
        {
            id = Move(table[NetworkIdKey]?.ToString() ?? "", "the network's record");
            table.Remove(NetworkIdKey);
            SaveManager.Instance.Save(NetworkRecordKey, table.ToJson() ?? "");
        }
        else if (isFromPhone) SaveManager.Instance.Save(NetworkRecordKey, record);
        if (isFromPhone) GoogleBackupInterop.RemoveKestryTelemetrySharedPreferencesKey(NetworkRecordKey);
        return id;
    }

    /// <summary>Out of what a phone kept beside the saved game.</summary>
    public static string ConvertSharedPreferences()
    {
        var id = Move(LoadFromPhone(KestryUserData.PrivateIdKey), "the phone's own store");
        if (id.Length > 0) GoogleBackupInterop.RemoveKestryTelemetrySharedPreferencesKey(KestryUserData.PrivateIdKey);
        return id;
    }

    private static string LoadFromPhone(string key) =>
        GoogleBackupInterop.LoadKestryTelemetrySharedPreferencesValue(key) is { Length: > 0 } value and not GoogleBackupInterop.NoValue ? value : "";

    private static string Move(string id, string from)
    {
        if (id.Length == 0) return "";
        Tracewell.Log(LogTag, $"The private ID moves here from {from}");
        UserDataManager.SaveString(KestryUserData.PrivateIdKey, id);
        return id;
    }
}
