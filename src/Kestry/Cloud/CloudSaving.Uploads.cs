using System.Globalization;
using Kestry.Debugging;
using Kestry.Utilities;

namespace Kestry.Saving.Cloud;

// Changes wait here, and go out together. The saved game remembers which the service has not confirmed yet.
public sealed partial class CloudSaving
{
    private const string SentSuffix = "IsSent";

    /// <summary>Declared keys, with the values that the service is to get.</summary>
    private readonly Dictionary<KeyValue, string?> _waiting = [];
    /// <summary>Those of which something is under way.</summary>
    private readonly HashSet<TableKey> _tablesToConfirm = [];
    private readonly HashSet<string> _undeclared = [];
    private Timer _batchTimer = null!;

    /// <summary>Changes that wait. With enough of them all are sent.</summary>
    public int CurrentBatchCount => _waiting.Count;

    // ---- What is saved may be a change ----

    public void Save(string key, int value, bool isEncrypted) => OnSaved(key, value.ToString(CultureInfo.InvariantCulture));
    public void Save(string key, float value, bool isEncrypted) => OnSaved(key, value.ToString(CultureInfo.InvariantCulture));
    public void Save(string key, string value, bool isEncrypted) => OnSaved(key, value);

    private void OnSaved(string key, string value)
    {
        foreach (var table in _tables)
        {
            var declared = table.GetKeyValue(key);
            if (declared is null && !key.EndsWith(SentSuffix, StringComparison.Ordinal)) declared = Produce(table, key);
            if (declared is null) continue;
            if (TextHere(declared) is null || KeyValue.TextOf(declared.Type, value) != value) declared.WarnAboutMismatch();
            else if (declared.ForceSend || (string?)declared.Value != value) Queue(declared, value);
            else if (_waiting.Remove(declared)) SetSent(declared, true);
            return;
        }
        if (_undeclared.Add(key)) TellMisspelt(key);
    }

    /// <summary>Where a declared key has no value, but one of nearly that name has, no other device would ever get it.</summary>
    private void TellMisspelt(string key)
    {
        foreach (var declared in _tables.SelectMany(static table => table.SaveKeys))
            if (!HasValue(declared) && Spelling.Hint(declared.KeyName, [key]) is { Length: > 0 } hint)
                Log.WarnOnce($"\"CloudSaving/CloudSaveKeys\": nobody has saved \"{declared.KeyName}\"{hint}");
    }

    // ---- The queue ----

    private void Queue(KeyValue declared, string? value)
    {
        if (!declared.CanBeUploaded)
        {
            declared.ForceSend = false;
            return;
        }
        bool isNew = !_waiting.ContainsKey(declared);
        _waiting[declared] = value;
        if (!isNew) return;
        SetSent(declared, false);
        _logger.Log($"Key is different, marking for upload. Key: {declared.KeyName} force send: {declared.ForceSend}");
        if (_configuration.Enabled && !_isUserValidated && declared.CancelRead && !IsReadComplete)
        {
            // What the child has done here since the install counts more than what the service has from before.
            KeepLocalData();
            _logger.Log("A request has been made before the first read, which will keep the local data.");
        }
        SendIfMany();
    }

    private void Force(KeyValue declared)
    {
        declared.ForceSend = true;
        if (!_waiting.ContainsKey(declared)) Queue(declared, TextHere(declared));
    }

    /// <summary>The service has the value that is here, or had it before another device changed it.</summary>
    private static bool IsSent(KeyValue key, bool otherwise) => Saved.Load(key.KeyName + SentSuffix, otherwise);
    private static void SetSent(KeyValue key, bool isSent) => Saved.Save(key.KeyName + SentSuffix, isSent);

    // ---- Sending ----

    private void OnBatchTimer()
    {
        SendChangedValues();
        _batchTimer.Restart();
    }

    private void SendIfMany()
    {
        if (_waiting.Count >= _configuration.BatchLimit) SendChangedValues();
    }

    public void SendChangedValues()
    {
        if (_waiting.Count == 0) return;
        if (!_isUserValidated)
        {
            Validate(SendChangedValues);
            return;
        }
        // A reading under way may already hold what the service had before.
        bool isReading = _readingData || _readRetry.IsScheduled;
        if (isReading || !_isInternetReachable)
        {
            _logger.Log($"Attempted to send changed values but send was cancelled. Details: {(isReading ? "A read is in progress. " : "")}{(_isInternetReachable ? "" : "Internet is unreachable.")}");
            return;
        }
        foreach (var table in _tables)
        {
            // Of two under way the older one could arrive last.
            if (_tablesToConfirm.Contains(table) || !table.SaveKeys.Exists(_waiting.ContainsKey)) continue;
            var sent = new TableKey { TableName = table.TableName, SaveKeys = [.. table.SaveKeys.Where(_waiting.ContainsKey).Select(TakeWaiting)] };
            _tablesToConfirm.Add(table);
            _logger.Log($"Sending cloud save data to server. Data is: {sent}");
            CloudRequest.Update(_configuration.TargetUrl, PublicId, PrivateId, _configuration.AccountTable, sent, stored => OnUpdated(table, sent, stored), error => OnUpdateError(table, sent, error));
        }
    }

    private KeyValue TakeWaiting(KeyValue declared)
    {
        var sent = declared.Copy();
        _waiting.Remove(declared, out var value);
        (sent.Value, sent.Undeclared) = (value, false);
        (declared.Value, declared.ForceSend) = (null, false);
        return sent;
    }

    private void OnUpdated(TableKey table, TableKey sent, TableKey stored)
    {
        _tablesToConfirm.Remove(table);
        _logger.Log($"Cloud save data successfully sent to server. Data sent was: {stored}");
        foreach (var key in sent.SaveKeys)
        {
            if (!stored.ContainsKey(key.KeyName)) continue;
            var declared = table.GetKeyValue(key.KeyName)!;
            declared.Value = key.Value;
            if (_waiting.TryGetValue(declared, out var newer) && newer != (string?)key.Value) continue;
            _waiting.Remove(declared);
            SetSent(declared, true);
        }
        SendIfMany();
    }

    /// <summary>What the service could not take now goes out with the next batch, or, when it is not well, after the next start.</summary>
    private void OnUpdateError(TableKey table, TableKey sent, CloudRequestError error)
    {
        _tablesToConfirm.Remove(table);
        if (error.IsFaultOfServer) PutOff(error, "update");
        if (error.IsTooLong) ReportHttpError(error, "update", "Update error");
        if (error.ResponseCode >= 500) return;
        foreach (var key in sent.SaveKeys) _waiting.TryAdd(table.GetKeyValue(key.KeyName)!, (string?)key.Value);     // or it has changed again
    }

    // ---- All at once ----

    /// <summary>Sends what is on this device, in place of reading what the service has.</summary>
    /// <param name="sendExistingLocalData">Only keys that have a value here.</param>
    /// <param name="sendExistingRemoteData">Only keys that the service has, too. Nobody in this program uses it.</param>
    public void ForceSyncLocalData(bool sendExistingLocalData, bool sendExistingRemoteData)
    {
        _logger.Log($"Forcing a sync of local data to the cloud. sendExistingLocalData: {sendExistingLocalData} sendExistingRemoteData: {sendExistingRemoteData}");
        foreach (var table in _tables)
        {
            if (!sendExistingRemoteData) ForceAll(table, key => !sendExistingLocalData || IsSaved(key));
            else CloudRequest.Read(_configuration.TargetUrl, PublicId, table, received => ForceAll(table, key => received.ContainsKey(key.KeyName) && IsSaved(key)), error =>
            {
                Tracewell.LogError(LogTag, $"-CloudSaving- An error has occurred when reading data from table: {table.TableName} during the force sync process. Syncing all local data. Error: {error.ErrorMessage}");
                ForceAll(table, IsSaved);
            });
        }
    }

    private void ForceAll(TableKey table, Predicate<KeyValue> isMeant)
    {
        foreach (var key in table.SaveKeys.FindAll(key => !key.IsWildcard && isMeant(key))) Force(key);
    }
}
