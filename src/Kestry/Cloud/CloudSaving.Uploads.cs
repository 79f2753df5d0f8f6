using System.Globalization;
using Kestry.Debugging;
using Kestry.Utilities;

namespace Kestry.Saving.Cloud;

// Changes wait here, and go out together. The saved game remembers which the service has not confirmed yet.
public sealed partial class CloudSaving
{
    private const string SentSuffix = "IsSent";

    private readonly List<TableKey> _keysToSend = [], _sentKeys = [];
    private Timer _batchTimer = null!;
    private int _currentBatchCount;

    /// <summary>Changes since the last sending. With enough of them all are sent.</summary>
    public int CurrentBatchCount
    {
        get => _currentBatchCount;
        private set
        {
            _currentBatchCount = value;
            if (value >= _configuration.BatchLimit) SendChangedValues();
        }
    }

    // ---- What is saved may be a change ----

    public void Save(string key, int value, bool isEncrypted) => OnSaved(key, value.ToString(CultureInfo.InvariantCulture));
    public void Save(string key, float value, bool isEncrypted) => OnSaved(key, value.ToString(CultureInfo.InvariantCulture));
    public void Save(string key, string value, bool isEncrypted) => OnSaved(key, value);

    private void OnSaved(string key, string value)
    {
        foreach (var table in _tables)
        {
            var declared = table.GetKeyValue(key);
            if (declared is null && !key.EndsWith(SentSuffix, StringComparison.Ordinal)) declared = Produce(table.TableName, key);
            if (declared is null) continue;
            if (!declared.ForceSend && !declared.Undeclared && (string?)declared.Value == value) Withdraw(key, table.TableName);
            else
            {
                declared.Undeclared = false;
                Queue(table.TableName, declared, value);
            }
            return;
        }
    }

    // ---- The queue ----

    private TableKey? FindQueued(string tableName) => _keysToSend.Find(table => table.TableName == tableName);

    private void Queue(string tableName, KeyValue declared, string? value)
    {
        if (!declared.CanBeUploaded)
        {
            declared.ForceSend = false;
            return;
        }
        if (FindQueued(tableName)?.GetKeyValue(declared.KeyName) is { } waiting)
        {
            waiting.Value = value;
            return;
        }
        Add(tableName, declared, value);
        _logger.Log($"Key is different, marking for upload. Key: {declared.KeyName} force send: {declared.ForceSend}");
        if (_configuration.Enabled && !_isUserValidated && declared.CancelRead && !IsReadComplete)
        {
            // What the child has done here since the install counts more than what the service has from before.
            IsReadComplete = true;
            Saved.Save(ForceSyncKey, true);
            _logger.Log("A request has been made and a read will no longer occur. A force sync of data has been requested. A force sync will not occur if the user is new.");
        }
        CurrentBatchCount++;
    }

    private void Add(string tableName, KeyValue key, string? value)
    {
        if (FindQueued(tableName) is not { } table) _keysToSend.Add(table = new TableKey { TableName = tableName });
        var copy = key.Copy();
        copy.Value = value;
        table.SaveKeys.Add(copy);
        Saved.Save(key.KeyName + SentSuffix, false);
    }

    private void Withdraw(string key, string tableName)
    {
        if (FindQueued(tableName) is not { } table || table.GetKeyValue(key) is not { } waiting) return;
        table.SaveKeys.Remove(waiting);
        if (table.SaveKeys.Count == 0) _keysToSend.Remove(table);
        Saved.Save(key + SentSuffix, true);
        CurrentBatchCount--;
    }

    private void QueueWhatWasLeft()
    {
        foreach (var table in _tables)
            foreach (var key in table.SaveKeys.ToArray())
                if (!key.IsWildcard && !Saved.Load(key.KeyName + SentSuffix, true)) Force(table.TableName, key);
    }

    private void Force(string tableName, KeyValue key)
    {
        key.ForceSend = true;
        if (FindQueued(tableName)?.ContainsKey(key.KeyName) != true) Queue(tableName, key, (string?)key.Value);
    }

    // ---- Sending ----

    private void OnBatchTimer()
    {
        SendChangedValues();
        _batchTimer.Restart();
    }

    public void SendChangedValues()
    {
        if (_keysToSend.Count == 0) return;
        if (!_isUserValidated)
        {
            Validate(SendChangedValues);
            return;
        }
        if (_readingData || !_isInternetReachable)
        {
            _logger.Log($"Attempted to send changed values but send was cancelled. Details: {(_readingData ? "A read is in progress. " : "")}{(_isInternetReachable ? "" : "Internet is unreachable.")}");
            return;
        }
        var tables = _keysToSend.ToArray();
        _keysToSend.Clear();
        _currentBatchCount = 0;
        foreach (var table in tables)
        {
            _sentKeys.Add(table);
            foreach (var key in table.SaveKeys)
                if (FindTable(table.TableName)?.GetKeyValue(key.KeyName) is { } declared) declared.ForceSend = false;
            TakeValues(table);
            _logger.Log($"Sending cloud save data to server. Data is: {table}");
            CloudRequest.Update(_configuration.TargetUrl, PublicId, PrivateId, _configuration.AccountTable, table, OnUpdated, OnUpdateError);
        }
    }

    private void OnUpdated(TableKey stored)
    {
        if (_sentKeys.Find(table => table.TableName == stored.TableName && stored.SaveKeys.TrueForAll(key => table.ContainsKey(key.KeyName))) is not { } sent) return;
        _sentKeys.Remove(sent);
        _logger.Log($"Cloud save data successfully sent to server. Data sent was: {stored}");
        foreach (var key in sent.SaveKeys)
            if (FindQueued(sent.TableName)?.ContainsKey(key.KeyName) != true) Saved.Save(key.KeyName + SentSuffix, true);
    }

    /// <summary>What the service could not take now goes out with the next batch, or, when it is not well, after the next start.</summary>
    private void OnUpdateError(CloudRequestError error)
    {
        if (error.IsFaultOfServer) PutOff(error, "update");
        if (error.IsTooLong) ReportHttpError(error, "update", "Update error");
        if (error.ResponseCode >= 500) return;
        var failed = error.TableKeyUsed!;
        _sentKeys.Remove(failed);
        foreach (var key in failed.SaveKeys)
        {
            if (FindQueued(failed.TableName)?.ContainsKey(key.KeyName) == true) continue;   // it has changed again
            Add(failed.TableName, key, (string?)key.Value);
            _currentBatchCount++;                           // not by the property: it would be sent at once, and fail again
        }
    }

    // ---- All at once ----

    /// <summary>Sends what is on this device, in place of reading what the service has.</summary>
    /// <param name="sendExistingLocalData">Only keys that have a value here.</param>
    /// <param name="sendExistingRemoteData">Only keys that the service has, too.</param>
    public void ForceSyncLocalData(bool sendExistingLocalData, bool sendExistingRemoteData)
    {
        _logger.Log($"Forcing a sync of local data to the cloud. sendExistingLocalData: {sendExistingLocalData} sendExistingRemoteData: {sendExistingRemoteData}");
        foreach (var table in _tables)
        {
            if (!sendExistingRemoteData) ForceAll(table, sendExistingLocalData);
            else CloudRequest.Read(_configuration.TargetUrl, PublicId, table, received =>
            {
                foreach (var key in table.SaveKeys.Where(key => received.ContainsKey(key.KeyName)).ToArray()) Force(table.TableName, key);
            }, error =>
            {
                Tracewell.LogError(LogTag, $"-CloudSaving- An error has occurred when reading data from table: {table.TableName} during the force sync process. Syncing all local data. Error: {error.ErrorMessage}");
                ForceAll(table, sendExistingLocalData);
            });
        }
    }

    private void ForceAll(TableKey table, bool onlyExisting)
    {
        foreach (var key in table.SaveKeys.Where(key => !key.IsWildcard && (!onlyExisting || IsSaved(key))).ToArray()) Force(table.TableName, key);
    }

    /// <summary>Sends what is other here than there.</summary>
    private void SendDifferences(TableKey received)
    {
        foreach (var key in received.SaveKeys)
            if (FindTable(received.TableName)?.GetKeyValue(key.KeyName) is { } declared &&
                (declared.ForceSend || declared.Undeclared || !Equals(declared.Value, KeyValue.TextOf(declared.Type, key.Value)))) Queue(received.TableName, declared, (string?)declared.Value);
    }
}
