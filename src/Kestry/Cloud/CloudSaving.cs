using System.Globalization;
using Kestry.Analytics;
using Kestry.Configurations;
using Kestry.Debugging;
using Kestry.Networking;
using Kestry.UserData;
using Kestry.Utilities;

namespace Kestry.Saving.Cloud;

/// <summary>
/// Synchronizes a part of the save data with the publisher's account service, so that it is available on other devices.
/// </summary>
/// <remarks>
/// After the app has been installed, the saved values are downloaded from this service once. From then on, local
/// changes are uploaded. The download is only repeated after an update of the app that declares other keys.
/// <see cref="CloudMerge.Choose"/> decides which values a download replaces.
/// </remarks>
public sealed partial class CloudSaving : ICloudSaving
{
    public const string LogTag = "CloudSaving";

    private const string ReadOccurredKey = "CloudSaveReadHasOccurred", ForceSyncKey = "CloudSavingForceSyncRequested";
    /// <summary>Key of a saved value that has to be true before a user without a public ID can get one.</summary>
    /// <remarks>Only remote configuration sets it.</remarks>
    private const string ActiveKey = "com.kestry.saving.cloud.CloudSavingActive";
    /// <summary>
    /// Callers of <see cref="ValidateUser"/> are told that it has failed when the delay between two attempts is longer
    /// than this, in seconds.
    /// </summary>
    private const float MaxCallbackDelay = 60;

    private readonly CloudSavingLogger _logger = new(LogTag);
    private readonly Retry _validationRetry = new(), _readRetry = new(), _uploadRetry = new();
    private CloudConfiguration _configuration = null!;
    private bool _initialized, _configurationFileReceived, _isInternetReachable;
    private bool _validationInProgress, _isUserValidated, _hasNoIdInThisSession, _readingData;
    private Action? _onValidateSuccess, _onValidateFailure, _readComplete;

    /// <summary>Whether the initial download of this installation is finished, or was skipped.</summary>
    public static bool IsReadComplete
    {
        get => Saved.Load(ReadOccurredKey, false);
        private set => Saved.Save(ReadOccurredKey, value);
    }
    public bool IsReading => _readingData;
    public bool IsUserValidated => _isUserValidated;

    /// <summary>
    /// Raised when the values of all declared keys were downloaded: after the installation, and after an update of the
    /// app that declares other keys. If that has already happened, new handlers are called immediately.
    /// </summary>
    /// <remarks>
    /// Not raised if the download is skipped because the user has received a new public ID, for which the service has
    /// no values yet.
    /// </remarks>
    public event Action? ReadComplete
    {
        add
        {
            if (IsReadDue) _readComplete += value;
            else Guard.Raise(value);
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
        _uploadRetry.Update();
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
        foreach (var retry in (ReadOnlySpan<Retry>)[_validationRetry, _readRetry, _uploadRetry]) retry.Reset();
        Synchronize();
    }

    /// <summary>Starts the next step: the validation of the user, the download, or the upload of changes.</summary>
    /// <remarks>Each step continues with the next one.</remarks>
    private void Synchronize()
    {
        if (!_isUserValidated) Validate();
        else if (IsReadDue) ReadCloudData();
        else SendChangedValues();
    }

    // ---- User validation ----

    public void ValidateUser(Action<bool> onComplete)
    {
        if (_isUserValidated) onComplete(true);
        else Validate(() => onComplete(true), () => onComplete(false));
    }

    private static bool IsUserDataLoaded =>
        CloudUserData.Instance.UserDataLoaded && KestryUserData.Instance.UserDataLoaded;
    private static bool MayHavePublicId => PublicId.Length > 0 || Saved.Load(ActiveKey, false);
    /// <summary>
    /// Whether the ID of the user can be checked now. Nothing else is sent before this check has succeeded.
    /// </summary>
    /// <remarks>Always false until the data server has sent a configuration that enables cloud saving.</remarks>
    private bool CanValidate
    {
        get
        {
            if (_isUserValidated || _hasNoIdInThisSession) return false;
            if (!_configurationFileReceived || !_configuration.Enabled) return false;
            return IsUserDataLoaded && PrivateId.Length > 0 && MayHavePublicId && !DataSharing.IsOnHold();
        }
    }

    /// <summary>
    /// Asks the server whether it knows the ID of the user, and then synchronizes the values. After an error, the
    /// request is repeated. The failure callback runs if that does not help soon.
    /// </summary>
    private void Validate(Action? success = null, Action? failure = null)
    {
        _logger.Log("Attempting to validate user...");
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
        _validationRetry.Cancel();
        CloudRequest.Validate(
            _configuration.TargetUrl,
            PublicId,
            PrivateId,
            _configuration.AccountTable,
            _configuration.DistributeNewIDs,
            OnValidated,
            OnValidationError);
    }

    private void OnValidated(string? id)
    {
        if (!_isInternetReachable)
        {
            OnValidationError(new("Unreachable Internet", WebResult.ConnectionError, 0));
            return;
        }
        _validationInProgress = false;
        _validationRetry.Reset();
        var (success, failure) = TakeCallbacks();
        if (string.IsNullOrEmpty(id))
        {
            // The service would respond in the same way to further requests in this session.
            _hasNoIdInThisSession = true;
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
        Guard.Raise(success);
        Synchronize();
    }

    private void OnValidationError(CloudRequestError error)
    {
        _validationInProgress = false;
        _validationRetry.Schedule(() => Validate());
        _logger.Log($"Validate user error occurred. Error message: {error.ErrorMessage}. Has result: {error.Result}. HTTP error code: {error.ResponseCode}. Kestry Internet is reachable: {_isInternetReachable}");
        _logger.Log($"Re-attempting to validate user in {_validationRetry.Delay} seconds...");
        Report(error, "validation", "Validation user error");
        if (error.IsServerError || !_isInternetReachable || _validationRetry.Delay > MaxCallbackDelay)
            Guard.Raise(TakeCallbacks().Failure);
    }

    private (Action? Success, Action? Failure) TakeCallbacks()
    {
        var callbacks = (_onValidateSuccess, _onValidateFailure);
        _onValidateSuccess = _onValidateFailure = null;
        return callbacks;
    }

    // ---- Download ----

    /// <summary>Whether this device doesn't know yet if the cloud has values of all declared keys.</summary>
    private bool IsReadDue => !IsReadComplete || _hasNewKeys;

    private void ReadCloudData()
    {
        _readRetry.Cancel();
        if (_readingData) return;
        if (_tablesToConfirm.Count > 0)
        {
            // The response could contain older values than those that are being uploaded.
            _readRetry.Schedule(ReadCloudData);
            return;
        }
        _readingData = true;
        Read(0);
    }

    /// <summary>Downloads the tables one after another.</summary>
    /// <remarks>The download is finished when all of them have arrived.</remarks>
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
            _logger.Log($"Read received a table key: {received}");
            Merge(table, received);
            Read(index + 1);
        }, OnReadError);
    }

    private void EndReading()
    {
        _readingData = false;
        _readRetry.Reset();
        CompleteRead();
        // The player may have saved further values after the download of their table.
        foreach (var table in _tables) MarkForUpload(table, static key => StateOf(key) == SyncState.NeverSynchronized);
        var handlers = _readComplete;
        _readComplete = null;
        Guard.Raise(handlers);
        SendChangedValues();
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
        _readRetry.Schedule(ReadCloudData);
        Report(error, "read", "Read error");
    }

    // ---- Errors ----

    private static void Report(CloudRequestError error, string operation, string problem)
    {
        if (error.IsTooLong)
            Tracewell.LogError(LogTag, $"-CloudSaving- {problem}. URI/Payload too long/large. Error code: {error.ResponseCode}");
        if (!error.IsTooLong && !error.IsServerError) return;
        KestryTelemetry.LogEvent("CloudSavingHttpError", new()
        {
            ["http_error_code"] = error.ResponseCode.ToString(CultureInfo.InvariantCulture),
            ["location"] = operation
        });
    }
}
