using System.Globalization;
using Kestry.Analytics;
using Kestry.Configurations;
using Kestry.Debugging;
using Kestry.Networking;
using Kestry.UserData;
using Kestry.Utilities;

namespace Kestry.Saving.Cloud;

/// <summary>
/// Keeps a part of the saved game in step with the maker's account service, so that it is there on another device. Nothing is sent before the
/// data server has allowed it in this run. Once in an install the service's values are read; from then on this device's changes are sent.
/// </summary>
public sealed partial class CloudSaving : ICloudSaving
{
    public const string LogTag = "CloudSaving";

    private const string ReadOccurredKey = "CloudSaveReadHasOccurred", ForceSyncKey = "CloudSavingForceSyncRequested", SendLocalDataKey = "SendLocalCloudDataOnLaunch";
    private const string ActiveKey = "com.kestry.saving.cloud.CloudSavingActive";

    private readonly CloudSavingLogger _logger = new(LogTag);
    private readonly Retry _validationRetry = new(), _readRetry = new();
    private CloudConfiguration _configuration = null!;
    private bool _initialized, _configurationFileReceived, _isInternetReachable;
    private bool _validationInProgress, _isUserValidated, _hasNoIdInThisRun, _validateUserOnInternetReturn;
    private bool _readingData, _readUserDataOnInternetReturn, _sendLocalDataOnLaunch;
    private Action? _onValidateSuccess, _onValidateFailure, _readComplete;

    /// <summary>The first reading of this install has happened, or is not to happen.</summary>
    public static bool IsReadComplete { get => Saved.Load(ReadOccurredKey, false); private set => Saved.Save(ReadOccurredKey, value); }
    public bool IsReading => _readingData;
    public bool IsUserValidated => _isUserValidated;

    /// <summary>Called at once when it is complete already.</summary>
    public event Action? ReadComplete
    {
        add
        {
            if (IsReadComplete) Guard.Raise(value);
            else _readComplete += value;
        }
        remove => _readComplete -= value;
    }

    private static SaveManager Saved => SaveManager.Instance;
    private static string PublicId => CloudUserData.Instance.PublicId;
    private static string PrivateId => KestryUserData.Instance.PrivateId;

    // ---- Start ----

    public void Initialize(Action onInitialized, Action initializationFailed)
    {
        if (_initialized)
        {
            onInitialized();
            return;
        }
        if (CloudKeys.Instance is not { } keys)
        {
            Tracewell.LogError(LogTag, "Unable to locate the CloudKeys which should be in the resources folder: CloudSaving/CloudSaveKeys");
            initializationFailed();
            return;
        }
        _isInternetReachable = KestryInternetReachability.IsInternetReachable;
        KestryInternetReachability.ReachabilityChanged += OnReachabilityChanged;
        _sendLocalDataOnLaunch = Saved.Load(SendLocalDataKey, false);
        _configuration = DynamicConfiguration.Create<CloudConfiguration>();
        _configuration.ServerResponseReceived += OnConfigurationReceived;
        TakeKeys(keys);
        _configuration.Load();
        CloudUserData.Instance.LoadData(OnUserDataLoaded);
        KestryUserData.Instance.LoadData(OnUserDataLoaded);
        _batchTimer = new Timer(_configuration.BatchTime) { OnDone = OnBatchTimer };
        _batchTimer.Start();
        UpdateRunner.UpdateCallback += Update;
        _initialized = true;
        onInitialized();
    }

    private void Update()
    {
        _batchTimer.Update();
        _validationRetry.Update();
        _readRetry.Update();
    }

    private void OnConfigurationReceived(DynamicConfiguration configuration)
    {
        _configuration.ServerResponseReceived -= OnConfigurationReceived;
        _configurationFileReceived = true;
        _logger.DisplayLogs = _configuration.DebugLogging;
        Validate();
    }

    private void OnUserDataLoaded()
    {
        if (!IsUserDataLoaded) return;
        _logger.Log(PublicId.Length > 0 ? "Loaded Public ID." : "No Public ID was located in User Data.");
        Validate();
    }

    private void OnReachabilityChanged(bool isReachable)
    {
        _isInternetReachable = isReachable;
        if (!isReachable) return;
        if (_validateUserOnInternetReturn)
        {
            _validateUserOnInternetReturn = false;
            Validate();
        }
        else if (_readUserDataOnInternetReturn)
        {
            _readUserDataOnInternetReturn = false;
            ReadCloudData();
        }
        else SendChangedValues();
    }

    // ---- Is this user known? ----

    public void ValidateUser(Action<bool> onComplete)
    {
        if (_isUserValidated) onComplete(true);
        else Validate(() => onComplete(true), () => onComplete(false));
    }

    private static bool IsUserDataLoaded => CloudUserData.Instance.UserDataLoaded && KestryUserData.Instance.UserDataLoaded;
    private static bool MayHavePublicId => PublicId.Length > 0 || Saved.Load(ActiveKey, false);
    private bool CanValidate => !_isUserValidated && !_hasNoIdInThisRun && _configurationFileReceived && _configuration.Enabled && IsUserDataLoaded && PrivateId.Length > 0 && MayHavePublicId;

    /// <summary>Whoever asks waits for the answer, however often it has to be tried.</summary>
    private void Validate(Action? success = null, Action? failure = null)
    {
        _logger.Log("Attempting to validate user...");
        _validationRetry.Cancel();
        _onValidateSuccess += success;
        _onValidateFailure += failure;
        if (_validationInProgress)
        {
            _logger.Log("Validate user in progress. Appending callbacks...");
            return;
        }
        if (!CanValidate)
        {
            _logger.Log($"""
                Unable to validate user due to one of the following being false.
                Not validated yet: {!_isUserValidated}
                Not refused in this run: {!_hasNoIdInThisRun}
                Configuration received: {_configurationFileReceived}
                Configuration enabled: {_configuration.Enabled}
                User data loaded: {IsUserDataLoaded}
                Private ID known: {PrivateId.Length > 0}
                Public ID known or to be given: {MayHavePublicId}
                """);
            Guard.Raise(TakeCallbacks().Failure);
            return;
        }
        _validationInProgress = true;
        CloudRequest.Validate(_configuration.TargetUrl, PublicId, PrivateId, _configuration.AccountTable, _configuration.DistributeNewIDs, OnValidated, OnValidationError);
    }

    private void OnValidated(string? id)
    {
        if (!_isInternetReachable)
        {
            OnValidationError(new("Unreachable Internet", WebResult.ConnectionError, 0));
            return;
        }
        _validationInProgress = false;
        var (success, failure) = TakeCallbacks();
        if (string.IsNullOrEmpty(id))
        {
            _hasNoIdInThisRun = true;                       // asking again would bring the same answer
            _logger.Log("Validate user success but empty string received from the server. This could indicate CloudSaving.DistributeNewIDs is false in the configuration file and this device has no pre-existing public ID.");
            Guard.Raise(failure);
            return;
        }
        _logger.Log("Validate user success");
        _isUserValidated = true;
        bool isNew = id != PublicId;
        _logger.Log(isNew ? "User ID is new." : "User ID is NOT new.");
        if (isNew)
        {
            KestryTelemetry.LogEvent("CloudSavingReadCancelled");
            CloudUserData.Instance.SavePublicId(id);
            IsReadComplete = true;
            ForceSyncLocalData(sendExistingLocalData: true, sendExistingRemoteData: false);
        }
        else if (!IsReadComplete) ReadCloudData();
        Guard.Raise(success);
        SendIfMany();
    }

    private void OnValidationError(CloudRequestError error)
    {
        _validationInProgress = false;
        _logger.Log($"Validate user error occurred. Error message: {error.ErrorMessage}. Has result: {error.Result}. HTTP error code: {error.ResponseCode}. Kestry Internet is reachable: {_isInternetReachable}");
        if (error.IsTooLong) ReportHttpError(error, "validation", "Validation user error");
        if (error.IsFaultOfServer)
        {
            PutOff(error, "validation");
            _logger.Log("Unable to re-attempt validate user due HTTP error 500 series. Attempt to validate will occur again next app launch.");
        }
        else if (!error.IsServerResponse && !_isInternetReachable) _validateUserOnInternetReturn = true;
        else if (error.ResponseCode < 600)
        {
            if (_validationRetry.Schedule(() => Validate()))
            {
                _logger.Log($"Re-attempting to validate user in {_validationRetry.Delay} seconds...");
                return;
            }
            _logger.Log("Unable to re-attempt validate user due to timeout. Attempt again next app launch.");
        }
        Guard.Raise(TakeCallbacks().Failure);
    }

    private (Action? Success, Action? Failure) TakeCallbacks()
    {
        var callbacks = (_onValidateSuccess, _onValidateFailure);
        _onValidateSuccess = _onValidateFailure = null;
        return callbacks;
    }

    // ---- The first reading ----

    private void ReadCloudData()
    {
        _readRetry.Cancel();
        if (_readingData) return;
        _readingData = true;
        Read(0);
    }

    /// <summary>One table after the other: the reading has happened when all are here.</summary>
    private void Read(int place)
    {
        if (place == _tables.Length)
        {
            EndReading();
            return;
        }
        var table = _tables[place];
        _logger.Log($"Read being performed for table: {table.TableName}");
        CloudRequest.Read(_configuration.TargetUrl, PublicId, new TableKey { TableName = table.TableName }, received =>
        {
            if (!_isInternetReachable)
            {
                OnReadError(new("Unreachable Internet", WebResult.ConnectionError, 0));
                return;
            }
            _logger.Log($"Read{(_sendLocalDataOnLaunch ? " UseLocalData" : "")} received a table key: {received}");
            Merge(table, received);
            Read(place + 1);
        }, OnReadError);
    }

    private void EndReading()
    {
        _readingData = false;
        IsReadComplete = true;
        if (_sendLocalDataOnLaunch) Saved.Save(SendLocalDataKey, _sendLocalDataOnLaunch = false);
        var listeners = _readComplete;
        _readComplete = null;
        Guard.Raise(listeners);
        SendIfMany();
    }

    private void OnReadError(CloudRequestError error)
    {
        _readingData = false;
        if (error.IsTooLong) ReportHttpError(error, "read", "Read error");
        else if (error.IsFaultOfServer) PutOff(error, "read");
        else if (!error.IsServerResponse && !_isInternetReachable) _readUserDataOnInternetReturn = true;
        else if (error.ResponseCode < 600) _readRetry.Schedule(ReadCloudData);
    }

    // ---- What went wrong ----

    /// <summary>The service is not well: the next reading keeps what is on this device, and sends it.</summary>
    private void PutOff(CloudRequestError error, string location)
    {
        KeepLocalData();
        Report(error, location);
    }

    private void KeepLocalData() => Saved.Save(SendLocalDataKey, _sendLocalDataOnLaunch = true);

    private static void ReportHttpError(CloudRequestError error, string location, string problem)
    {
        Tracewell.LogError(LogTag, $"-CloudSaving- {problem}. URI/Payload too long/large. Error code: {error.ResponseCode}");
        Report(error, location);
    }

    private static void Report(CloudRequestError error, string location) => KestryTelemetry.LogEvent("CloudSavingHttpError", new()
    {
        ["http_error_code"] = error.ResponseCode.ToString(CultureInfo.InvariantCulture), ["location"] = location
    });
}
