using System.Globalization;
using Kestry.Debugging;
using Kestry.Utilities;

namespace Kestry.Saving.Cloud;

// Changes are uploaded in batches. The save data contains the SyncState of each key, so that no change is forgotten
// when the app quits: "IsSent" after the name of the key is true for Synchronized, false for Changed, and missing for
// NeverSynchronized.
public sealed partial class CloudSaving
{
    private const string SentSuffix = "IsSent";

    /// <summary>Keys whose local values the service has not confirmed yet.</summary>
    private readonly HashSet<KeyValue> _changedKeys = [];
    /// <summary>Tables with an upload in progress.</summary>
    private readonly HashSet<TableKey> _tablesToConfirm = [];
    private readonly HashSet<string> _undeclared = [];
    private Timer _batchTimer = null!;

    /// <summary>
    /// Number of changes to upload. All are uploaded when it reaches <see cref="CloudConfiguration.BatchLimit"/>,
    /// unless the service has just failed.
    /// </summary>
    public int CurrentBatchCount => _changedKeys.Count(IsSaved);         // the app may have removed values

    // ---- Local changes ----

    public void Save(string key, int value, bool isEncrypted) =>
        OnSaved(key, value.ToString(CultureInfo.InvariantCulture));

    public void Save(string key, float value, bool isEncrypted) =>
        OnSaved(key, value.ToString(CultureInfo.InvariantCulture));

    public void Save(string key, string value, bool isEncrypted) => OnSaved(key, value);

    private void OnSaved(string key, string value)
    {
        foreach (var table in _tables)
        {
            var declared = table.GetKeyValue(key);
            if (declared is null && !key.EndsWith(SentSuffix, StringComparison.Ordinal))
                declared = DeclareMatching(table, key);
            if (declared is null) continue;
            if (LocalText(declared) is null || KeyValue.TextOf(declared.Type, value) != value)
                declared.WarnAboutMismatch();
            else if (declared.ForceSend || (string?)declared.Value != value)
                OnChanged(declared);
            else if (_changedKeys.Contains(declared))
                SetSynchronized(declared, value);            // the player has undone the change
            return;
        }
        if (_undeclared.Add(key)) WarnIfMisspelt(key);
    }

    private void OnChanged(KeyValue key)
    {
        // A value that was never synchronized waits for the download that is due, because the cloud may have a higher
        // number.
        bool mustWait = IsReadDue && StateOf(key) == SyncState.NeverSynchronized && (IsReadComplete || !key.CancelRead);
        if (key.CanBeUploaded && !mustWait) MarkForUpload(key);
        SendIfBatchIsFull();
    }

    /// <summary>Logs a warning if a saved key is probably misspelt.</summary>
    /// <remarks>Only the values of keys in <see cref="CloudKeys"/> are synchronized.</remarks>
    private void WarnIfMisspelt(string key)
    {
        // If a declared key has a similar name, but was never saved, one of the two names is probably misspelt.
        foreach (var declared in _tables.SelectMany(static table => table.SaveKeys))
            if (!HasValue(declared) && Spelling.Hint(declared.KeyName, [key]) is { Length: > 0 } hint)
                Log.WarnOnce($"\"CloudSaving/CloudSaveKeys\": \"{declared.KeyName}\" was never saved{hint}");
    }

    // ---- State of each key ----

    private static SyncState StateOf(KeyValue key)
    {
        string sentKey = key.KeyName + SentSuffix;
        if (!Saved.ContainsKey(sentKey)) return SyncState.NeverSynchronized;
        return Saved.Load(sentKey, false) ? SyncState.Synchronized : SyncState.Changed;
    }

    private static void SetSent(KeyValue key, bool isSent) => Saved.Save(key.KeyName + SentSuffix, isSent);

    private void SetSynchronized(KeyValue key, string value)
    {
        (key.Value, key.ForceSend) = (value, false);
        _changedKeys.Remove(key);
        SetSent(key, true);
    }

    // ---- Sending ----

    private void MarkForUpload(KeyValue key)
    {
        if (!_changedKeys.Add(key)) return;
        SetSent(key, false);
        _logger.Log($"Key is different, marking for upload. Key: {key.KeyName}");
    }

    private void SendIfBatchIsFull()
    {
        if (CurrentBatchCount >= _configuration.BatchLimit) SendUnlessWaiting();
    }

    private void OnBatchTimer()
    {
        SendUnlessWaiting();
        _batchTimer.Restart();
    }

    private void SendUnlessWaiting()
    {
        if (!_validationRetry.IsWaiting && !_uploadRetry.IsWaiting) SendChangedValues();
    }

    public void SendChangedValues()
    {
        if (!_isUserValidated)
        {
            Validate();                                         // continues with the upload
            return;
        }
        if (_changedKeys.Count == 0) return;
        // Wait for a download in progress: it may contain older values, which would overwrite the ones that are
        // uploaded now.
        if (_readingData || !_isInternetReachable)
        {
            string reading = _readingData ? "A read is in progress. " : "";
            string offline = _isInternetReachable ? "" : "Internet is unreachable.";
            _logger.Log("Attempted to send changed values but send was cancelled. "
                + $"Details: {reading}{offline}");
            return;
        }
        _uploadRetry.Cancel();
        foreach (var table in _tables)
        {
            // Only one upload at a time for each table, because two uploads could arrive in the wrong order.
            var keys = table.SaveKeys.FindAll(key => _changedKeys.Contains(key) && IsSaved(key));
            if (keys.Count == 0 || !_tablesToConfirm.Add(table)) continue;
            var sent = new TableKey { TableName = table.TableName };
            sent.SaveKeys.AddRange(keys.Select(static key => key.Copy()));
            foreach (var key in sent.SaveKeys)
            {
                key.Value = LocalText(key);
                key.Undeclared = false;
            }
            foreach (var key in keys) key.Value = null;             // unknown until the service responds
            _logger.Log($"Sending cloud save data to server. Data is: {sent}");
            CloudRequest.Update(_configuration.TargetUrl, PublicId, PrivateId, _configuration.AccountTable, sent,
                stored => OnUpdated(table, sent, stored),
                error => OnUpdateError(table, error));
        }
    }

    private void OnUpdated(TableKey table, TableKey sent, TableKey stored)
    {
        _tablesToConfirm.Remove(table);
        if (sent.SaveKeys.TrueForAll(key => stored.ContainsKey(key.KeyName))) _uploadRetry.Reset();
        else _uploadRetry.Schedule(SendChangedValues);          // the service has only stored a part
        _logger.Log($"Cloud save data successfully sent to server. Data sent was: {stored}");
        foreach (var key in sent.SaveKeys.Where(key => stored.ContainsKey(key.KeyName)))
        {
            var declared = table.GetKeyValue(key.KeyName)!;
            declared.Value = key.Value;
            // If the values differ, the player has changed it again.
            if (LocalText(declared) is { } text && text == (string?)key.Value) SetSynchronized(declared, text);
        }
        SendIfBatchIsFull();
    }

    /// <summary>The changes are uploaded again after a delay.</summary>
    private void OnUpdateError(TableKey table, CloudRequestError error)
    {
        _tablesToConfirm.Remove(table);
        if (!_uploadRetry.IsWaiting) _uploadRetry.Schedule(SendChangedValues);       // once for all tables
        Report(error, "update", "Update error");
    }

    // ---- Full upload ----

    /// <summary>
    /// Uploads this device's data with the next batch, instead of downloading the data of the service.
    /// </summary>
    /// <param name="sendExistingLocalData">Has no effect: keys without a local value are never uploaded.</param>
    /// <param name="sendExistingRemoteData">
    /// If true, only uploads keys for which the service already has a value. Not used by this app.
    /// </param>
    public void ForceSyncLocalData(bool sendExistingLocalData, bool sendExistingRemoteData)
    {
        _logger.Log("Forcing a sync of local data to the cloud. "
            + $"sendExistingLocalData: {sendExistingLocalData} sendExistingRemoteData: {sendExistingRemoteData}");
        foreach (var table in _tables)
        {
            if (sendExistingRemoteData) MarkExistingForUpload(table);
            else MarkForUpload(table, static _ => true);
        }
    }

    private void MarkExistingForUpload(TableKey table)
    {
        CloudRequest.Read(_configuration.TargetUrl, PublicId, table, OnRead, OnError);

        void OnRead(TableKey received) => MarkForUpload(table, key => received.ContainsKey(key.KeyName));

        void OnError(CloudRequestError error)
        {
            Tracewell.LogError(LogTag,
                $"-CloudSaving- An error has occurred when reading data from table: {table.TableName} "
                + $"during the force sync process. Syncing all local data. Error: {error.ErrorMessage}");
            MarkForUpload(table, static _ => true);
        }
    }

    private void MarkForUpload(TableKey table, Predicate<KeyValue> condition)
    {
        var keys = table.SaveKeys.FindAll(static key => !key.IsWildcard && key.CanBeUploaded);
        foreach (var key in keys.FindAll(key => IsSaved(key) && condition(key)))
        {
            key.Value = null;                                // otherwise, saving the same value would cancel the upload
            MarkForUpload(key);
        }
    }
}
