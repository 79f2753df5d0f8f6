using System.Globalization;
using Kestry.Analytics;
using Kestry.Configurations;
using Kestry.Debugging;
using Kestry.Networking;
using Kestry.UserData;
using Kestry.Utilities;

namespace Kestry.Saving.Cloud;

/// <summary>Synchronizes a part of the save data with the publisher's account service, so that it is available on other devices.</summary>
/// <remarks>
/// After the app has been installed, the saved values are downloaded from this service once. From then on, local changes are uploaded. The download is only
/// repeated after an update of the app that declares other keys, and then keeps the values that this device has already synchronized.
/// </remarks>
public sealed partial class CloudSaving : ICloudSaving
{
    public const string LogTag = "CloudSaving";

    private const string ReadOccurredKey = "CloudSaveReadHasOccurred", ForceSyncKey = "CloudSavingForceSyncRequested", SendLocalDataKey = "SendLocalCloudDataOnLaunch";
    /// <summary>Key of a saved value that has to be true before a user without a public ID can get one. Only remote configuration sets it.</summary>
    private const string ActiveKey = "com.kestry.saving.cloud.CloudSavingActive";

    private readonly CloudSavingLogger _logger = new(LogTag);
    private readonly Retry _validationRetry = new(), _readRetry = new();
    private CloudConfiguration _configuration = null!;
    private bool _initialized, _configurationFileReceived, _isInternetReachable;
    private bool _validationInProgress, _isUserValidated, _hasNoIdInThisSession, _validateUserOnInternetReturn;
    private bool _readingData, _readUserDataOnInternetReturn, _sendLocalDataOnLaunch;
    private Action? _onValidateSuccess, _onValidateFailure, _readComplete;

    /// <summary>Whether the initial download of this installation is finished, or was skipped.</summary>
    public static bool IsReadComplete { get => Saved.Load(ReadOccurredKey, false); private set => Saved.Save(ReadOccurredKey, value); }
    public bool IsReading => _readingData;
    public bool IsUserValidated => _isUserValidated;

    /// <summary>
    /// Raised when the values of all declared keys were downloaded: after the installation, and after an update of the app that declares other keys. If that has
    /// already happened, new handlers are called immediately.
    /// </summary>
    /// <remarks>Not raised if the download is skipped because the user has received a new public ID, for which the service has no values yet.</remarks>
    public event Action? ReadComplete
    {
        add
        {
            if (IsReadComplete && !_hasNewKeys) Guard.Raise(value);
            else _readComplete += value;
        }
        remove => _readComplete -= value;
    }

    private static SaveManager Saved => SaveManager.Instance;
    private static string PublicId => CloudUserData.Instance.PublicId;
    private static string PrivateId => KestryUserData.Instance.PrivateId;

    // ---- Initialization ----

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
        LoadKeys(keys);
        _configuration.Load();
        CloudUserData.Instance.LoadData(OnUserDataLoaded);
        KestryUserData.Instance.LoadData(OnUserDataLoaded);
        _batchTimer = new Timer(_configuration.BatchTime) { OnDone = OnBatchTimer };
        _batchTimer.Start();
        UpdateRunner.UpdateCallback += Update;
        DataSharing.WhenAllowed(() => Validate());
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

    // ---- User validation ----

    public void ValidateUser(Action<bool> onComplete)
    {
        if (_isUserValidated) onComplete(true);
        else Validate(() => onComplete(true), () => onComplete(false));
    }

    private static bool IsUserDataLoaded => CloudUserData.Instance.UserDataLoaded && KestryUserData.Instance.UserDataLoaded;
    private static bool MayHavePublicId => PublicId.Length > 0 || Saved.Load(ActiveKey, false);
    /// <summary>Whether the ID of the user can be checked now. Nothing else is sent before this check has succeeded.</summary>
    /// <remarks>Always false until the data server has sent a configuration that enables cloud saving.</remarks>
    private bool CanValidate => !_isUserValidated && !_hasNoIdInThisSession && _configurationFileReceived && _configuration.Enabled && IsUserDataLoaded && PrivateId.Length > 0 && MayHavePublicId && !DataSharing.IsOnHold();

    /// <summary>Asks the server whether it knows the ID of the user. The callbacks run when the result is final, after retries if necessary.</summary>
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
                Not refused in this session: {!_hasNoIdInThisSession}
                Configuration received: {_configurationFileReceived}
                Configuration enabled: {_configuration.Enabled}
                User data loaded: {IsUserDataLoaded}
                Private ID known: {PrivateId.Length > 0}
                Public ID known or to be given: {MayHavePublicId}
                Data may be sent: {!DataSharing.IsOnHold()}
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
        _failures = 0;
        var (success, failure) = TakeCallbacks();
        if (string.IsNullOrEmpty(id))
        {
            _hasNoIdInThisSession = true;                       // the service would respond in the same way to further requests in this session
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
            CompleteRead();
            ForceSyncLocalData(sendExistingLocalData: true, sendExistingRemoteData: false);
        }
        else if (!IsReadComplete || _hasNewKeys) ReadCloudData();
        Guard.Raise(success);
        SendIfBatchIsFull();
    }

    private void OnValidationError(CloudRequestError error)
    {
        _validationInProgress = false;
        _failures++;
        _logger.Log($"Validate user error occurred. Error message: {error.ErrorMessage}. Has result: {error.Result}. HTTP error code: {error.ResponseCode}. Kestry Internet is reachable: {_isInternetReachable}");
        if (error.IsTooLong) ReportHttpError(error, "validation", "Validation user error");
        if (error.IsServerError)
        {
            KeepLocalDataAfterError(error, "validation");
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

    // ---- Initial download ----

    private void ReadCloudData()
    {
        _readRetry.Cancel();
        if (_readingData) return;
        _readingData = true;
        Read(0);
    }

    /// <summary>Downloads the tables one after another. The initial download is finished when all of them have arrived.</summary>
    private void Read(int index)
    {
        if (index == _tables.Length)
        {
            EndReading();
            return;
        }
        var table = _tables[index];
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
            Read(index + 1);
        }, OnReadError);
    }

    private void EndReading()
    {
        _readingData = false;
        CompleteRead();
        if (_sendLocalDataOnLaunch) Saved.Save(SendLocalDataKey, _sendLocalDataOnLaunch = false);
        var handlers = _readComplete;
        _readComplete = null;
        Guard.Raise(handlers);
        SendIfBatchIsFull();
    }

    private void CompleteRead()
    {
        IsReadComplete = true;
        _hasNewKeys = false;
        Saved.Save(DeclaredKeysKey, DeclaredKeys);
    }

    private void OnReadError(CloudRequestError error)
    {
        _readingData = false;
        if (error.IsTooLong) ReportHttpError(error, "read", "Read error");
        else if (error.IsServerError) KeepLocalDataAfterError(error, "read");
        else if (!error.IsServerResponse && !_isInternetReachable) _readUserDataOnInternetReturn = true;
        else if (error.ResponseCode < 600) _readRetry.Schedule(ReadCloudData);
    }

    // ---- Errors ----

    /// <summary>
    /// Called after a server error (5xx). Makes sure that the next download does not replace the data on this device. This data is uploaded instead.
    /// </summary>
    private void KeepLocalDataAfterError(CloudRequestError error, string operation)
    {
        KeepLocalData();
        Report(error, operation);
    }

    private void KeepLocalData() => Saved.Save(SendLocalDataKey, _sendLocalDataOnLaunch = true);

    private static void ReportHttpError(CloudRequestError error, string operation, string problem)
    {
        Tracewell.LogError(LogTag, $"-CloudSaving- {problem}. URI/Payload too long/large. Error code: {error.ResponseCode}");
        Report(error, operation);
    }

    private static void Report(CloudRequestError error, string operation) => KestryTelemetry.LogEvent("CloudSavingHttpError", new()
    {
        ["http_error_code"] = error.ResponseCode.ToString(CultureInfo.InvariantCulture), ["location"] = operation
    });
}
