using System.Globalization;

namespace Kestry.Saving.Cloud;

// The keys that go to the cloud, with the values that the service is believed to have.
public sealed partial class CloudSaving
{
    private const string WildcardRecordKey = "com.kestry.saving.cloud.WildcardKeys";

    /// <summary>Copies: what content declares stays as it is.</summary>
    private TableKey[] _tables = [];

    private void TakeKeys(CloudKeys keys)
    {
        _tables = [.. keys.Keys.Select(table => table.Copy())];
        foreach (var key in keys.ICloudKeys) Saved.AddCloudKey(key.KeyName, key.IsEncrypted);
        LoadWildcardKeys();
        ReadLocalValues();
        QueueWhatWasLeft();
    }

    private TableKey? FindTable(string name) => Array.Find(_tables, table => table.TableName == name);

    private void ReadLocalValues()
    {
        foreach (var key in _tables.SelectMany(table => table.SaveKeys).Where(key => !key.IsWildcard))
        {
            Secure(key);
            key.Undeclared = !IsSaved(key);
            key.Value = key.Type switch
            {
                KeyValue.Int => KeyValue.TextOf(key.Type, Saved.Load(key.KeyName, 0)),
                KeyValue.Float => KeyValue.TextOf(key.Type, Saved.Load(key.KeyName, 0f)),
                _ => Saved.Load(key.KeyName, "")
            };
        }
    }

    /// <summary>Also a key that the save file has already: a new run does not know that it is a secure one.</summary>
    private static void Secure(KeyValue key)
    {
        if (key.IsEncrypted) Saved.AddEncryptedKey(key.KeyName);
    }

    private static bool IsSaved(KeyValue key) => key.IsEncrypted ? Saved.ContainsEncryptedKey(key.KeyName) : Saved.ContainsKey(key.KeyName);

    /// <summary>From now on these are the values that the service has.</summary>
    private void TakeValues(TableKey table)
    {
        foreach (var key in table.SaveKeys)
            if (FindTable(table.TableName)?.GetKeyValue(key.KeyName) is { } declared) declared.Value = KeyValue.TextOf(declared.Type, key.Value) ?? declared.Value;
    }

    // ---- What the service has comes here ----

    /// <summary>A change that waits to be sent wins over the service's value.</summary>
    private void Merge(TableKey received)
    {
        received.SaveKeys.RemoveAll(key => !FindType(received.TableName, key) || IsNewerHere(received.TableName, key));
        TakeValues(received);
        foreach (var key in received.SaveKeys)
        {
            if (KeyValue.TextOf(key.Type, key.Value) is not { } text) continue;
            Secure(key);
            // Or the saving below would take it for a change.
            if (FindTable(received.TableName)?.GetKeyValue(key.KeyName) is { } declared) declared.Undeclared = false;
            switch (key.Type)
            {
                case KeyValue.Int: Saved.Save(key.KeyName, int.Parse(text, CultureInfo.InvariantCulture)); break;
                case KeyValue.Float: Saved.Save(key.KeyName, float.Parse(text, CultureInfo.InvariantCulture)); break;
                case KeyValue.String: Saved.Save(key.KeyName, text); break;
            }
        }
    }

    private bool IsNewerHere(string tableName, KeyValue received)
    {
        if (FindQueued(tableName)?.GetKeyValue(received.KeyName) is not { } waiting) return false;
        if (waiting.ForceSend || waiting.Undeclared || !Equals(waiting.Value, KeyValue.TextOf(waiting.Type, received.Value))) return true;
        Withdraw(received.KeyName, tableName);
        return false;
    }

    /// <summary>The service may not know what kind of value it has: the declaration does. False when the value is none of that kind.</summary>
    private bool FindType(string tableName, KeyValue received)
    {
        if (received.Type != KeyValue.Unknown) return true;
        if ((FindTable(tableName)?.GetKeyValue(received.KeyName) ?? Produce(tableName, received.KeyName)) is not { } declared) return false;
        (received.Type, received.IsEncrypted) = (declared.Type, declared.IsEncrypted);
        if (received.Type != KeyValue.String) return true;
        received.Value = CloudRequest.DeserializeByteString(received.Value as string);
        return received.Value is not null;
    }

    // ---- Keys that a pattern stands for ----

    /// <summary>Declares a key that fits to a pattern, and remembers it. Null when it fits to none.</summary>
    private KeyValue? Produce(string tableName, string keyName)
    {
        if (FindTable(tableName) is not { } table || table.GetWildcardKeyValue(keyName) is not { } pattern) return null;
        var produced = Declare(table, keyName, pattern);
        var record = ReadWildcardRecord();
        if (!record.TryGetValue(tableName, out var names)) record[tableName] = names = [];
        if (names.Contains(keyName)) return produced;
        names.Add(keyName);
        Saved.Save(WildcardRecordKey, string.Join('|', record.Select(entry => $"{entry.Key}*{string.Join('~', entry.Value)}")));
        return produced;
    }

    private void LoadWildcardKeys()
    {
        foreach (var (tableName, names) in ReadWildcardRecord())
            if (FindTable(tableName) is { } table)
                foreach (var name in names)
                    if (!table.ContainsKey(name) && table.GetWildcardKeyValue(name) is { } pattern) Declare(table, name, pattern);
    }

    private static KeyValue Declare(TableKey table, string name, KeyValue pattern)
    {
        var declared = new KeyValue { KeyName = name, Type = pattern.Type, IsEncrypted = pattern.IsEncrypted, CancelRead = pattern.CancelRead };
        table.SaveKeys.Add(declared);
        return declared;
    }

    /// <summary>Written as "table*key~key|table*key".</summary>
    private static OrderedDictionary<string, List<string>> ReadWildcardRecord()
    {
        var record = new OrderedDictionary<string, List<string>>();
        foreach (var entry in (Saved.Load(WildcardRecordKey, "") ?? "").Split('|'))
            if (entry.Split('*') is [var table, var names]) record[table] = [.. names.Split('~')];
        return record;
    }
}
