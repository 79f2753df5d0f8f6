using System.Globalization;

namespace Kestry.Saving.Cloud;

// This part of the class manages the save keys whose values are synchronized between devices. KeyValue.Value is the value on the server, or null if that is
// unknown.
public sealed partial class CloudSaving
{
    private const string WildcardRecordKey = "com.kestry.saving.cloud.WildcardKeys", DeclaredKeysKey = "com.kestry.saving.cloud.DeclaredKeys";

    /// <summary>Copies of the tables in <see cref="CloudKeys"/>, because the originals must not be changed.</summary>
    private TableKey[] _tables = [];
    /// <summary>
    /// True after an update of the app has declared more keys, or corrected their types. Other devices may already have uploaded their values, so the download is
    /// repeated.
    /// </summary>
    private bool _hasNewKeys;

    private static string DeclaredKeys => string.Join('|', CloudKeys.Instance!.Keys);

    private void LoadKeys(CloudKeys keys)
    {
        _tables = [.. keys.Keys.Select(table => table.Copy())];
        foreach (var key in keys.ICloudKeys) Saved.AddCloudKey(key.KeyName, key.IsEncrypted);
        LoadWildcardKeys();
        if (Saved.Load(ForceSyncKey, false))
        {
            // An earlier version of the app has skipped the initial download to keep local changes. Download the values now, but don't overwrite the changes.
            Saved.Save(ForceSyncKey, false);
            IsReadComplete = false;
            KeepLocalData();
        }
        _hasNewKeys = Saved.Load(DeclaredKeysKey, "") != DeclaredKeys;
        LoadValues();
    }

    /// <summary>Reads the local values, and queues those that were not uploaded in the last session.</summary>
    private void LoadValues()
    {
        foreach (var table in _tables)
            foreach (var key in table.SaveKeys.FindAll(static key => !key.IsWildcard))
            {
                MarkAsEncrypted(key);
                if (!IsSaved(key)) continue;
                // No "sent" flag is saved if the key is new, or if its value was downloaded by an earlier version of the app, which did not save this flag. The
                // service may have a newer value, so repeat the download. If the service has no value, the local one is uploaded.
                _hasNewKeys |= key.CanBeUploaded && !Saved.ContainsKey(key.KeyName + SentSuffix);
                if (IsSent(key, defaultValue: IsReadComplete)) key.Value = LocalText(key);
                else if (!IsSent(key, defaultValue: true)) ForceUpload(key);
            }
    }

    /// <summary>Returns the local value as text. Null if it does not have the declared type, because other devices could not read it correctly.</summary>
    private static string? LocalText(KeyValue key)
    {
        var saved = Preferences.Get(key.KeyName);
        if (saved is string && key.Type != KeyValue.String || saved is float && key.Type == KeyValue.Int) return null;
        // If no value of this type is saved, loading returns the default. To detect this, load the value with two different defaults, and compare the results.
        var value = Read(defaultValue: 0);
        if (value != Read(defaultValue: 1)) return null;
        // An encrypted number may have been saved as text. For example, loading the text "0815" as a number returns 815. Reject the value if it differs from
        // the saved text.
        return key is { IsEncrypted: true, Type: KeyValue.Int } && Saved.Load(key.KeyName, null) != value ? null : value;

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

    /// <summary>Returns whether this device has a saved value for the key, with the type that <see cref="CloudKeys"/> declares.</summary>
    private static bool IsSaved(KeyValue key) => HasValue(key) && LocalText(key) is not null;
    private static bool HasWrongType(KeyValue key) => HasValue(key) && LocalText(key) is null;
    private static bool HasValue(KeyValue key) => key.IsEncrypted ? Saved.ContainsEncryptedKey(key.KeyName) : Saved.ContainsKey(key.KeyName);

    // ---- Download ----

    /// <summary>Saves the downloaded values. Local changes that the service has not received yet are kept, and uploaded.</summary>
    private void Merge(TableKey table, TableKey received)
    {
        foreach (var key in received.SaveKeys)
        {
            var declared = table.GetKeyValue(key.KeyName) ?? DeclareMatching(table, key.KeyName);
            if (declared is null) continue;                  // ignore keys that are not synchronized; another device may have sent its own ID or its window settings, for example
            if (TextOf(key, declared) is not { } text || HasWrongType(declared))
            {
                declared.WarnAboutMismatch();
                continue;
            }
            // The download was repeated because of other keys. This device has already synchronized this one, and must not lose its own value. But if the received
            // number is higher, the player has made progress on another device, and the next upload from here would replace it.
            if (IsReadComplete && declared.CanBeUploaded && IsSaved(declared) && IsSent(declared, defaultValue: false) && !IsHigher(text, declared)) continue;
            if (IsLocalNewer(declared, text))
            {
                ForceUpload(declared);
                continue;
            }
            _queue.Remove(declared);
            (declared.Value, declared.ForceSend) = (text, false);           // prevents Save() below from queueing the value as a local change
            SetSent(key, true);
            MarkAsEncrypted(key);
            switch (key.Type)
            {
                case KeyValue.Int: Saved.Save(key.KeyName, int.Parse(text, CultureInfo.InvariantCulture)); break;
                case KeyValue.Float: Saved.Save(key.KeyName, float.Parse(text, CultureInfo.InvariantCulture)); break;
                case KeyValue.String: Saved.Save(key.KeyName, text); break;
            }
        }
        ForceUploads(table, key => IsSaved(key) && !received.ContainsKey(key.KeyName));
    }

    private static bool IsHigher(string received, KeyValue declared) =>
        declared.Type != KeyValue.String && double.Parse(received, CultureInfo.InvariantCulture) > double.Parse(LocalText(declared)!, CultureInfo.InvariantCulture);

    private bool IsLocalNewer(KeyValue declared, string received) =>
        declared.CanBeUploaded && IsSaved(declared) && LocalText(declared) != received && !IsSent(declared, defaultValue: IsReadComplete || !_sendLocalDataOnLaunch);

    /// <summary>
    /// Returns the received value as text, or null if it does not have the type that <see cref="CloudKeys"/> declares for its key. The declared type takes
    /// precedence over the type that the server states.
    /// </summary>
    private static string? TextOf(KeyValue received, KeyValue declared)
    {
        bool isUnknown = received.Type == KeyValue.Unknown;
        (received.Type, received.IsEncrypted) = (declared.Type, declared.IsEncrypted);
        return isUnknown && received.Type == KeyValue.String ? CloudRequest.DeserializeByteString(received.Value as string) : KeyValue.TextOf(received.Type, received.Value);
    }

    // ---- Wildcard keys ----

    /// <summary>
    /// If a wildcard of the table matches <paramref name="keyName"/>, adds a key with this name to the table, and saves the name for the next launch. Otherwise
    /// returns null.
    /// </summary>
    private static KeyValue? DeclareMatching(TableKey table, string keyName)
    {
        if (table.GetWildcardKeyValue(keyName) is not { } pattern) return null;
        var declared = Declare(table, keyName, pattern);
        var record = ReadWildcardRecord();
        if (!record.TryGetValue(table.TableName, out var names)) record[table.TableName] = names = [];
        if (names.Contains(keyName)) return declared;
        names.Add(keyName);
        Saved.Save(WildcardRecordKey, string.Join('|', record.Select(entry => $"{entry.Key}*{string.Join('~', entry.Value)}")));
        return declared;
    }

    private void LoadWildcardKeys()
    {
        foreach (var (tableName, names) in ReadWildcardRecord())
            if (Array.Find(_tables, table => table.TableName == tableName) is { } table)
                foreach (var name in names)
                    if (!table.ContainsKey(name) && table.GetWildcardKeyValue(name) is { } pattern) Declare(table, name, pattern);
    }

    private static KeyValue Declare(TableKey table, string name, KeyValue pattern)
    {
        var declared = new KeyValue { KeyName = name, Type = pattern.Type, IsEncrypted = pattern.IsEncrypted, CancelRead = pattern.CancelRead };
        table.SaveKeys.Add(declared);
        MarkAsEncrypted(declared);
        return declared;
    }

    /// <summary>
    /// Returns for each table the names of the keys that have matched a pattern such as "Stage*" until now. They are saved as "table*key~key|table*key".
    /// </summary>
    private static OrderedDictionary<string, List<string>> ReadWildcardRecord()
    {
        var record = new OrderedDictionary<string, List<string>>();
        foreach (var entry in (Saved.Load(WildcardRecordKey, "") ?? "").Split('|'))
            if (entry.Split('*') is [var table, var names]) record[table] = [.. names.Split('~')];
        return record;
    }
}
