using System.Globalization;
using Kestry.Debugging;
using Kestry.Utilities;

namespace Kestry.Saving.Cloud;

// Changes are queued and uploaded in batches. The save data also stores which keys the service has not confirmed yet.
public sealed partial class CloudSaving
{
    private const string SentSuffix = "IsSent";
    /// <summary>The longest time between two attempts while the service fails, as a multiple of <see cref="CloudConfiguration.BatchTime"/>.</summary>
    private const int MaxRetryInterval = 10;
    /// <summary>How many attempts fail before the time between them grows. Otherwise, the changes of a short session would often not be uploaded.</summary>
    private const int QuickRetries = 3;

    /// <summary>Changed keys, with the values to upload.</summary>
    private readonly Dictionary<KeyValue, string?> _queue = [];
    /// <summary>Tables with an upload in progress.</summary>
    private readonly HashSet<TableKey> _tablesToConfirm = [];
    private readonly HashSet<string> _undeclared = [];
    private Timer _batchTimer = null!;
    /// <summary>How many uploads and user validations have failed since the last one that succeeded.</summary>
    private int _failures;
    /// <summary>How often the batch timer has run out since the last attempt to upload changes.</summary>
    private int _batchTimes;

    /// <summary>Number of queued changes. All are uploaded when it reaches <see cref="CloudConfiguration.BatchLimit"/>, unless the service has just failed.</summary>
    public int CurrentBatchCount => _queue.Count;

    // ---- Local changes ----

    public void Save(string key, int value, bool isEncrypted) => OnSaved(key, value.ToString(CultureInfo.InvariantCulture));
    public void Save(string key, float value, bool isEncrypted) => OnSaved(key, value.ToString(CultureInfo.InvariantCulture));
    public void Save(string key, string value, bool isEncrypted) => OnSaved(key, value);

    private void OnSaved(string key, string value)
    {
        foreach (var table in _tables)
        {
            var declared = table.GetKeyValue(key);
            if (declared is null && !key.EndsWith(SentSuffix, StringComparison.Ordinal)) declared = DeclareMatching(table, key);
            if (declared is null) continue;
            if (LocalText(declared) is null || KeyValue.TextOf(declared.Type, value) != value) declared.WarnAboutMismatch();
            else if (declared.ForceSend || (string?)declared.Value != value) Queue(declared, value);
            else if (_queue.Remove(declared)) SetSent(declared, true);
            return;
        }
        if (_undeclared.Add(key)) WarnIfMisspelt(key);
    }

    /// <summary>Logs a warning if a saved key is probably misspelt. Only the values of keys in <see cref="CloudKeys"/> are synchronized.</summary>
    private void WarnIfMisspelt(string key)
    {
        // If a declared key has a similar name, but was never saved, one of the two names is probably misspelt.
        foreach (var declared in _tables.SelectMany(static table => table.SaveKeys))
            if (!HasValue(declared) && Spelling.Hint(declared.KeyName, [key]) is { Length: > 0 } hint)
                Log.WarnOnce($"\"CloudSaving/CloudSaveKeys\": \"{declared.KeyName}\" was never saved{hint}");
    }

    // ---- Queue ----

    private void Queue(KeyValue declared, string? value)
    {
        if (!declared.CanBeUploaded)
        {
            declared.ForceSend = false;
            return;
        }
        bool isNew = !_queue.ContainsKey(declared);
        _queue[declared] = value;
        if (!isNew) return;
        SetSent(declared, false);
        _logger.Log($"Key is different, marking for upload. Key: {declared.KeyName} force send: {declared.ForceSend}");
        if (_configuration.Enabled && !_isUserValidated && declared.CancelRead && !IsReadComplete)
        {
            // The player has already changed this value since the installation, so the data on this device takes precedence over older data in the cloud.
            KeepLocalData();
            _logger.Log("A request has been made before the first read, which will keep the local data.");
        }
        SendIfBatchIsFull();
    }

    private void ForceUpload(KeyValue declared)
    {
        declared.ForceSend = true;
        if (!_queue.ContainsKey(declared)) Queue(declared, LocalText(declared));
    }

    /// <summary>Whether the service has received the local value. This stays true if another device uploads a different value after that.</summary>
    private static bool IsSent(KeyValue key, bool defaultValue) => Saved.Load(key.KeyName + SentSuffix, defaultValue);
    private static void SetSent(KeyValue key, bool isSent) => Saved.Save(key.KeyName + SentSuffix, isSent);

    // ---- Sending ----

    private void OnBatchTimer()
    {
        // On a new device, values that the player changes before the initial download replace those in the cloud. So don't wait longer, even if there are no changes.
        if (!_isUserValidated && !IsReadComplete && PublicId.Length > 0) Validate();
        // A service that fails may be overloaded, so wait longer after each failure.
        else if (++_batchTimes >= Math.Min(_failures - QuickRetries, MaxRetryInterval))
        {
            _batchTimes = 0;
            SendChangedValues();
        }
        _batchTimer.Restart();
    }

    private void SendIfBatchIsFull()
    {
        if (_failures == 0 && _queue.Count >= _configuration.BatchLimit) SendChangedValues();
    }

    public void SendChangedValues()
    {
        if (_queue.Count == 0) return;
        if (!_isUserValidated)
        {
            Validate(SendChangedValues);
            return;
        }
        // Wait for a download in progress: it may contain older values, which would overwrite the ones that are uploaded now.
        bool isReading = _readingData || _readRetry.IsScheduled;
        if (isReading || !_isInternetReachable)
        {
            _logger.Log($"Attempted to send changed values but send was cancelled. Details: {(isReading ? "A read is in progress. " : "")}{(_isInternetReachable ? "" : "Internet is unreachable.")}");
            return;
        }
        foreach (var table in _tables)
        {
            // Only one upload at a time for each table, because two uploads could arrive in the wrong order.
            if (_tablesToConfirm.Contains(table) || !table.SaveKeys.Exists(_queue.ContainsKey)) continue;
            var sent = new TableKey { TableName = table.TableName, SaveKeys = [.. table.SaveKeys.Where(_queue.ContainsKey).Select(Dequeue)] };
            _tablesToConfirm.Add(table);
            _logger.Log($"Sending cloud save data to server. Data is: {sent}");
            CloudRequest.Update(_configuration.TargetUrl, PublicId, PrivateId, _configuration.AccountTable, sent, stored => OnUpdated(table, sent, stored), error => OnUpdateError(table, sent, error));
        }
    }

    private KeyValue Dequeue(KeyValue declared)
    {
        var sent = declared.Copy();
        _queue.Remove(declared, out var value);
        (sent.Value, sent.Undeclared) = (value, false);
        (declared.Value, declared.ForceSend) = (null, false);
        return sent;
    }

    private void OnUpdated(TableKey table, TableKey sent, TableKey stored)
    {
        _tablesToConfirm.Remove(table);
        _failures = 0;
        _logger.Log($"Cloud save data successfully sent to server. Data sent was: {stored}");
        foreach (var key in sent.SaveKeys)
        {
            if (!stored.ContainsKey(key.KeyName)) continue;
            var declared = table.GetKeyValue(key.KeyName)!;
            declared.Value = key.Value;
            if (_queue.TryGetValue(declared, out var newer) && newer != (string?)key.Value) continue;
            _queue.Remove(declared);
            SetSent(declared, true);
        }
        SendIfBatchIsFull();
    }

    /// <summary>Queues all values of the failed upload again. After a server error (5xx), they are only queued at the next launch.</summary>
    private void OnUpdateError(TableKey table, TableKey sent, CloudRequestError error)
    {
        _tablesToConfirm.Remove(table);
        if (_tablesToConfirm.Count == 0) _failures++;        // counts an upload of several tables once
        if (error.IsServerError) KeepLocalDataAfterError(error, "update");
        if (error.IsTooLong) ReportHttpError(error, "update", "Update error");
        if (error.ResponseCode >= 500) return;
        foreach (var key in sent.SaveKeys) _queue.TryAdd(table.GetKeyValue(key.KeyName)!, (string?)key.Value);     // TryAdd() keeps the newer value if a key has changed again since the upload
    }

    // ---- Full upload ----

    /// <summary>Uploads this device's data instead of downloading the data of the service.</summary>
    /// <param name="sendExistingLocalData">If true, only uploads keys that have a local value.</param>
    /// <param name="sendExistingRemoteData">If true, only uploads keys for which the service already has a value. Not used by this app.</param>
    public void ForceSyncLocalData(bool sendExistingLocalData, bool sendExistingRemoteData)
    {
        _logger.Log($"Forcing a sync of local data to the cloud. sendExistingLocalData: {sendExistingLocalData} sendExistingRemoteData: {sendExistingRemoteData}");
        foreach (var table in _tables)
        {
            if (!sendExistingRemoteData) ForceUploads(table, key => !sendExistingLocalData || IsSaved(key));
            else CloudRequest.Read(_configuration.TargetUrl, PublicId, table, received => ForceUploads(table, key => received.ContainsKey(key.KeyName) && IsSaved(key)), error =>
            {
                Tracewell.LogError(LogTag, $"-CloudSaving- An error has occurred when reading data from table: {table.TableName} during the force sync process. Syncing all local data. Error: {error.ErrorMessage}");
                ForceUploads(table, IsSaved);
            });
        }
    }

    private void ForceUploads(TableKey table, Predicate<KeyValue> condition)
    {
        foreach (var key in table.SaveKeys.FindAll(key => !key.IsWildcard && condition(key))) ForceUpload(key);
    }
}
