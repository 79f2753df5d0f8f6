using System.Globalization;

namespace Kestry.Saving.Cloud;

// The keys that go to the cloud, each with the value that the service has. None: nobody knows what it has.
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
        if (Saved.Load(ForceSyncKey, false))
        {
            // An earlier version has left out the first reading, because something had changed here.
            Saved.Save(ForceSyncKey, false);
            IsReadComplete = false;
            KeepLocalData();
        }
        TakeValues();
    }

    /// <summary>What the last run left to be sent waits again.</summary>
    private void TakeValues()
    {
        bool wasRead = IsReadComplete;
        foreach (var table in _tables)
            foreach (var key in table.SaveKeys.FindAll(static key => !key.IsWildcard))
            {
                Secure(key);
                if (!IsSaved(key)) continue;
                if (wasRead && !Saved.ContainsKey(key.KeyName + SentSuffix))
                {
                    // It is declared only now, or an earlier version has read it: the service may have a newer value, or none.
                    SetSent(key, true);
                    IsReadComplete = false;
                }
                if (IsSent(key, otherwise: false)) key.Value = TextHere(key);
                else if (!IsSent(key, otherwise: true)) Force(key);
            }
    }

    /// <summary>Null for a value of another kind than is declared, which another device would miss, or read as another one.</summary>
    private static string? TextHere(KeyValue key)
    {
        var kept = Preferences.Get(key.KeyName);
        if (kept is string && key.Type != KeyValue.String || kept is float && key.Type == KeyValue.Int) return null;
        var text = Read(otherwise: 0);
        if (text != Read(otherwise: 1)) return null;
        // A secure value becomes what is asked for: "0815" would be 815.
        return key is { IsEncrypted: true, Type: KeyValue.Int } && Saved.Load(key.KeyName, null) != text ? null : text;

        string? Read(int otherwise) => key.Type switch
        {
            KeyValue.Int => KeyValue.TextOf(key.Type, Saved.Load(key.KeyName, otherwise)),
            KeyValue.Float => KeyValue.TextOf(key.Type, Saved.Load(key.KeyName, (float)otherwise)),
            KeyValue.String => Saved.Load(key.KeyName, null),
            _ => null
        };
    }

    private static void Secure(KeyValue key)
    {
        if (key.IsEncrypted) Saved.AddEncryptedKey(key.KeyName);
    }

    /// <summary>As it is declared.</summary>
    private static bool IsSaved(KeyValue key) => HasValue(key) && TextHere(key) is not null;
    private static bool IsOfAnotherKind(KeyValue key) => HasValue(key) && TextHere(key) is null;
    private static bool HasValue(KeyValue key) => key.IsEncrypted ? Saved.ContainsEncryptedKey(key.KeyName) : Saved.ContainsKey(key.KeyName);

    // ---- What the service has comes here ----

    /// <summary>What the service never got stays as it is here, and is sent.</summary>
    private void Merge(TableKey table, TableKey received)
    {
        foreach (var key in received.SaveKeys)
        {
            var declared = table.GetKeyValue(key.KeyName) ?? Produce(table, key.KeyName);
            if (declared is null) continue;                  // nobody shares it: it may be an id, an age or the window's
            if (TextOf(key, declared) is not { } text || declared is not null && IsOfAnotherKind(declared))
            {
                declared?.WarnAboutMismatch();
                continue;
            }
            if (declared is not null)
            {
                if (IsNewerHere(declared, text))
                {
                    Force(declared);
                    continue;
                }
                _waiting.Remove(declared);
                (declared.Value, declared.ForceSend) = (text, false);       // or the saving below would take it for a change
            }
            SetSent(key, true);
            Secure(key);
            switch (key.Type)
            {
                case KeyValue.Int: Saved.Save(key.KeyName, int.Parse(text, CultureInfo.InvariantCulture)); break;
                case KeyValue.Float: Saved.Save(key.KeyName, float.Parse(text, CultureInfo.InvariantCulture)); break;
                case KeyValue.String: Saved.Save(key.KeyName, text); break;
            }
        }
        ForceAll(table, key => IsSaved(key) && !received.ContainsKey(key.KeyName));
    }

    private bool IsNewerHere(KeyValue declared, string received) =>
        declared.CanBeUploaded && IsSaved(declared) && TextHere(declared) != received && !IsSent(declared, otherwise: !_sendLocalDataOnLaunch);

    /// <summary>The declaration knows best what kind of value it is. Null when the value is none of that kind.</summary>
    private static string? TextOf(KeyValue received, KeyValue? declared)
    {
        bool isUnknown = received.Type == KeyValue.Unknown;
        if (declared is not null) (received.Type, received.IsEncrypted) = (declared.Type, declared.IsEncrypted);
        else if (isUnknown) return null;
        return isUnknown && received.Type == KeyValue.String ? CloudRequest.DeserializeByteString(received.Value as string) : KeyValue.TextOf(received.Type, received.Value);
    }

    // ---- Keys that a pattern stands for ----

    /// <summary>Declares a key that fits to a pattern, and remembers it. Null when it fits to none.</summary>
    private static KeyValue? Produce(TableKey table, string keyName)
    {
        if (table.GetWildcardKeyValue(keyName) is not { } pattern) return null;
        var produced = Declare(table, keyName, pattern);
        var record = ReadWildcardRecord();
        if (!record.TryGetValue(table.TableName, out var names)) record[table.TableName] = names = [];
        if (names.Contains(keyName)) return produced;
        names.Add(keyName);
        Saved.Save(WildcardRecordKey, string.Join('|', record.Select(entry => $"{entry.Key}*{string.Join('~', entry.Value)}")));
        return produced;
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
        Secure(declared);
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
