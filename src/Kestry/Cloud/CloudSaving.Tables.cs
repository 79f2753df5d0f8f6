using System.Globalization;

namespace Kestry.Saving.Cloud;

// This part of the class manages the save keys whose values are synchronized between devices. KeyValue.Value is the
// value that was synchronized last, or null if that is unknown. Saving it again is no change.
public sealed partial class CloudSaving
{
    private const string WildcardRecordKey = "com.kestry.saving.cloud.WildcardKeys";
    private const string DeclaredKeysKey = "com.kestry.saving.cloud.DeclaredKeys";

    /// <summary>Copies of the tables in <see cref="CloudKeys"/>, because the originals must not be changed.</summary>
    private TableKey[] _tables = [];
    /// <summary>
    /// True after an update of the app has declared more keys, or corrected their types. Also true if this device has
    /// values that were never synchronized. Other devices may already have uploaded theirs, so the download is
    /// repeated.
    /// </summary>
    private bool _hasNewKeys;

    private static string DeclaredKeys => string.Join('|', CloudKeys.Instance!.Keys);

    private void LoadKeys(CloudKeys keys)
    {
        _tables = [.. keys.Keys.Select(table => table.Copy())];
        foreach (var key in keys.ICloudKeys) Saved.AddCloudKey(key.KeyName, key.IsEncrypted);
        LoadWildcardKeys();
        // An earlier version of the app may have skipped the initial download to keep the player's changes, without a
        // record of these changes.
        bool wasReadSkipped = Saved.Load(ForceSyncKey, false);
        if (wasReadSkipped)
        {
            Saved.Save(ForceSyncKey, false);
            IsReadComplete = false;
        }
        _hasNewKeys = Saved.Load(DeclaredKeysKey, "") != DeclaredKeys;
        foreach (var key in _tables.SelectMany(static table => table.SaveKeys).Where(static key => !key.IsWildcard))
        {
            MarkAsEncrypted(key);
            if (!key.CanBeUploaded || !IsSaved(key)) continue;
            if (wasReadSkipped && StateOf(key) == SyncState.NeverSynchronized) SetSent(key, false);
            if (StateOf(key) == SyncState.Changed) _changedKeys.Add(key);
            else key.Value = LocalText(key);
            _hasNewKeys |= StateOf(key) == SyncState.NeverSynchronized;
        }
    }

    /// <summary>
    /// Returns the local value as text. Null if it does not have the declared type, because other devices could not
    /// read it correctly.
    /// </summary>
    private static string? LocalText(KeyValue key)
    {
        var saved = Preferences.Get(key.KeyName);
        if (saved is string && key.Type != KeyValue.String || saved is float && key.Type == KeyValue.Int) return null;
        // If no value of this type is saved, loading returns the default. To detect this, load the value with two
        // different defaults, and compare the results.
        var value = Read(defaultValue: 0);
        if (value != Read(defaultValue: 1)) return null;
        // An encrypted number may have been saved as text. For example, loading the text "0815" as a number returns
        // 815. Reject the value if it differs from the saved text.
        bool isEncryptedNumber = key is { IsEncrypted: true, Type: KeyValue.Int };
        return isEncryptedNumber && Saved.Load(key.KeyName, null) != value ? null : value;

        string? Read(int defaultValue) => key.Type switch
        {
            KeyValue.Int => KeyValue.TextOf(key.Type, Saved.Load(key.KeyName, defaultValue)),
            KeyValue.Float => KeyValue.TextOf(key.Type, Saved.Load(key.KeyName, (float)defaultValue)),
            KeyValue.String => Saved.Load(key.KeyName, null),
            _ => null
        };
    }

    private static void MarkAsEncrypted(KeyValue key)
    {
        if (key.IsEncrypted) Saved.AddEncryptedKey(key.KeyName);
    }

    /// <summary>
    /// Returns whether this device has a saved value for the key, with the type that <see cref="CloudKeys"/> declares.
    /// </summary>
    private static bool IsSaved(KeyValue key) => HasValue(key) && LocalText(key) is not null;
    private static bool HasWrongType(KeyValue key) => HasValue(key) && LocalText(key) is null;
    private static bool HasValue(KeyValue key) =>
        key.IsEncrypted ? Saved.ContainsEncryptedKey(key.KeyName) : Saved.ContainsKey(key.KeyName);

    // ---- Download ----

    private void Merge(TableKey table, TableKey received)
    {
        // Keys that are not synchronized are ignored: another device may have sent its own ID or its window settings,
        // for example.
        foreach (var key in received.SaveKeys)
            if (!table.ContainsKey(key.KeyName)) DeclareMatching(table, key.KeyName);
        foreach (var key in table.SaveKeys.FindAll(static key => !key.IsWildcard))
            Merge(key, received.GetKeyValue(key.KeyName));
    }

    private void Merge(KeyValue key, KeyValue? received)
    {
        string? inCloud = received is null ? null : TextOf(received, key);
        string? onDevice = key.CanBeUploaded && IsSaved(key) ? LocalText(key) : null;
        if (received is not null && (inCloud is null || HasWrongType(key))) key.WarnAboutMismatch();
        else if (onDevice is not null || inCloud is not null)
            switch (CloudMerge.Choose(onDevice, inCloud, StateOf(key)))
            {
                case Survivor.OnDevice:
                    // Otherwise, saving the same value again would cancel the upload.
                    key.Value = inCloud;
                    MarkForUpload(key);
                    break;
                case Survivor.Both: SetSynchronized(key, onDevice!); break;
                case Survivor.InCloud:
                    // Before the value is saved, so that it doesn't count as a change.
                    SetSynchronized(key, inCloud!);
                    if (key.Type == KeyValue.Int)
                        Saved.Save(key.KeyName, int.Parse(inCloud!, CultureInfo.InvariantCulture));
                    else if (key.Type == KeyValue.Float)
                        Saved.Save(key.KeyName, float.Parse(inCloud!, CultureInfo.InvariantCulture));
                    else
                        Saved.Save(key.KeyName, inCloud!);
                    break;
            }
    }

    /// <summary>
    /// Returns the received value as text, or null if it does not have the type that <see cref="CloudKeys"/> declares
    /// for its key. The declared type takes precedence over the type that the server states.
    /// </summary>
    private static string? TextOf(KeyValue received, KeyValue declared)
    {
        if (received.Type == KeyValue.Unknown && declared.Type == KeyValue.String)
            return CloudRequest.DeserializeByteString(received.Value as string);
        return KeyValue.TextOf(declared.Type, received.Value);
    }

    // ---- Wildcard keys ----

    /// <summary>
    /// If a wildcard of the table matches <paramref name="keyName"/>, adds a key with this name to the table, and saves
    /// the name for the next launch. Otherwise returns null.
    /// </summary>
    private static KeyValue? DeclareMatching(TableKey table, string keyName)
    {
        if (table.GetWildcardKeyValue(keyName) is not { } pattern) return null;
        var declared = Declare(table, keyName, pattern);
        var record = ReadWildcardRecord();
        if (!record.TryGetValue(table.TableName, out var names)) record[table.TableName] = names = [];
        if (names.Contains(keyName)) return declared;
        names.Add(keyName);
        var tables = record.Select(entry => $"{entry.Key}*{string.Join('~', entry.Value)}");
        Saved.Save(WildcardRecordKey, string.Join('|', tables));
        return declared;
    }

    private void LoadWildcardKeys()
    {
        foreach (var (tableName, names) in ReadWildcardRecord())
            if (Array.Find(_tables, table => table.TableName == tableName) is { } table)
                foreach (var name in names)
                    if (!table.ContainsKey(name) && table.GetWildcardKeyValue(name) is { } pattern)
                        Declare(table, name, pattern);
    }

    private static KeyValue Declare(TableKey table, string name, KeyValue pattern)
    {
        var declared = new KeyValue
        {
            KeyName = name,
            Type = pattern.Type,
            IsEncrypted = pattern.IsEncrypted,
            CancelRead = pattern.CancelRead
        };
        table.SaveKeys.Add(declared);
        MarkAsEncrypted(declared);
        return declared;
    }

    /// <summary>
    /// Returns for each table the names of the keys that have matched a pattern such as "Stage*" until now. They are
    /// saved as "table*key~key|table*key".
    /// </summary>
    private static OrderedDictionary<string, List<string>> ReadWildcardRecord()
    {
        var record = new OrderedDictionary<string, List<string>>();
        foreach (var entry in (Saved.Load(WildcardRecordKey, "") ?? "").Split('|'))
            if (entry.Split('*') is [var table, var names]) record[table] = [.. names.Split('~')];
        return record;
    }
}
