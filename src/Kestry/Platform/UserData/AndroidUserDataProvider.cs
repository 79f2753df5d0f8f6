using System.Globalization;
using Kestry.Debugging;
using Kestry.Extensions;
using Kestry.Saving;

namespace Kestry.UserData;

/// <summary>
/// Stores user data with the <see cref="SaveManager"/>. Also saves which keys the backup of the device should include,
/// and which keys should be deleted from it.
/// </summary>
public sealed class AndroidUserDataProvider : IUserDataProvider
{
    public const string BackupKeys = "PersistentDataAndroidBackupKeys";
    public const string RemovedKeys = "PersistentDataAndroidBackupRemovedKeys";
    public const string LastEditTime = "PersistentDataAndroidBackupLastEditTime";

    public void SaveString(string key, string? value)
    {
        value ??= "";
        if (SaveManager.Instance.Load(key, "") == value) return;
        SaveManager.Instance.Save(key, value);
        RemoveFromList(RemovedKeys, key);
        AddToList(BackupKeys, key);
        GoogleBackupInterop.BackupDataChanged();
    }

    public void LoadString(string key, Action<string>? loadComplete) =>
        Guard.Raise(loadComplete, SaveManager.Instance.Load(key, "") ?? "");

    private static void AddToList(string listKey, string key)
    {
        var keys = ReadList(listKey);
        if (!keys.Contains(key))
        {
            keys.Add(key);
            SaveList(listKey, keys, key);
        }
        UpdateEditTime();
    }

    private static void RemoveFromList(string listKey, string key)
    {
        var keys = ReadList(listKey);
        if (!keys.Remove(key)) return;
        SaveList(listKey, keys, key);
        UpdateEditTime();
    }

    private static List<string> ReadList(string listKey) =>
        [.. (SaveManager.Instance.Load(listKey, "") ?? "").Split(',', StringSplitOptions.RemoveEmptyEntries)];

    private static void SaveList(string listKey, List<string> keys, string changed)
    {
        var list = string.Join(',', keys);
        Tracewell.LogFormat("UserData", "\"{0}\" changed \"{1}\", which is now \"{2}\"", changed, listKey, list);
        SaveManager.Instance.Save(listKey, list);
    }

    private static void UpdateEditTime() =>
        SaveManager.Instance.Save(LastEditTime, Clock.UtcNow.ToUnixTime().ToString(CultureInfo.InvariantCulture));
}
