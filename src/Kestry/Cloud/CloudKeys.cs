using Kestry.Attributes;
using Kestry.Patterns.Singleton;

namespace Kestry.Saving.Cloud;

/// <summary>Lists the keys of the save data that are synchronized with the cloud.</summary>
[ResourcePath("CloudSaving/CloudSaveKeys")]
public sealed class CloudKeys : ScriptableSingleton<CloudKeys>
{
    private const string DashboardKey = "kestry.debugging.dashboard.cloudActivation";

    [Authored] private TableKey[] _tableKeys = [];
    [Authored] private ICloudKey[] _iCloudKeys = [];

    public IReadOnlyList<TableKey> Keys => _tableKeys;
    /// <summary>
    /// Keys that are synchronized by iCloud on devices that have it, and never by the account service.
    /// </summary>
    public IReadOnlyList<ICloudKey> ICloudKeys => _iCloudKeys;

    public bool IsICloudKey(string name) => Array.Exists(_iCloudKeys, key => key.KeyName == name);

    protected override void OnEnabled()
    {
        base.OnEnabled();
        if (_tableKeys.Length > 0) InsertStaticKeys(_tableKeys[0]);
        foreach (var key in _tableKeys.SelectMany(static table => table.SaveKeys))
            if (!key.IsOfKnownType) key.WarnAboutMismatch();
    }

    /// <summary>Adds a key that enables the developer dashboard.</summary>
    /// <remarks>Only the account service can set its value, because devices never upload it.</remarks>
    public static void InsertStaticKeys(TableKey table)
    {
        if (!table.ContainsKey(DashboardKey))
            table.SaveKeys.Add(new KeyValue { KeyName = DashboardKey, Value = "0", CanBeUploaded = false });
    }
}

[Known]
public sealed class ICloudKey
{
    [Authored] public string KeyName { get; set; } = "";
    [Authored] public bool IsEncrypted { get; set; }
}
