using System.Security.Cryptography;
using System.Text;
using Kestry.Metadata;
using Kestry.Networking;
using Kestry.Patterns.Singleton;
using Kestry.Serialization.Json;

namespace Kestry.Configurations;

/// <summary>
/// What happens to another request for a document that is already in the queue: <c>Single</c> rejects it,
/// <c>Additive</c> adds its callback.
/// </summary>
public enum DataServerCallbackMode { Single = 0, Additive = 1 }

/// <summary>
/// Requests the JSON documents of all remote configurations from the data server, many of them with a single query.
/// </summary>
/// <remarks>
/// The client only accepts documents that the server has signed. It saves them on this device for the next session.
/// </remarks>
[UnscaledTime]
public sealed class DataServerClient : SingletonComponent<DataServerClient>
{
    public const string HashKey = ":hash";
    public const string GooglePlayPlatformName = "GooglePlay", iOSPlatformName = "iOS", AmazonPlatformName = "Amazon";
    public const int BatchRequestSize = 200;                 // documents per query
    public const float BatchTime = 1, RequestTimeout = 10;   // in seconds

    private const string UnchangedResponse = HashKey + ":same";
    private const string VersionKey = "CONFIG_VERSION", LogTag = nameof(DataServerClient);

    private static Action? s_onDataServerInitialized;
    private static DataServerClientCache? s_cache;
    private static DataServerClientLocale s_clientLocale = new();

    private readonly OrderedDictionary<string, string> _parameters = [];
    private readonly OrderedDictionary<string, DataServerRequest> _requests = [];
    private readonly List<IParameterProvider> _parameterProviders = [];
    private DataServerCallbackMode _callbackMode;
    private DataServerClientConfiguration? _configuration;
    private string _serverUrl = "";
    private bool _isInternetReachable = true, _isInitialized, _isProcessingQueue, _isReportingFailure, _isDestroyed;
    private int _waitingForRequests;
    private double _timeoutTime;
    private TaskHandle? _batchCycle;

    static DataServerClient() => Statics.Resetting += static () =>
    {
        s_onDataServerInitialized = null;
        s_cache = null;
        s_clientLocale = new();
        LocaleUpdated = null;
        IsOffline = false;
    };

    /// <summary>Raised when the client starts to send queries. Subscribing twice has no effect.</summary>
    public static event Action OnDataServerInitialized
    {
        add => s_onDataServerInitialized = s_onDataServerInitialized - value + value;
        remove => s_onDataServerInitialized -= value;
    }

    /// <summary>Raised when the server has reported the location of this device.</summary>
    public static event Action<DataServerClientLocale>? LocaleUpdated;

    /// <summary>
    /// If true, no query is sent, and all configurations are loaded from the files that were installed with the app.
    /// </summary>
    public static bool IsOffline { get; set; }

    public static string CachePath => Path.Combine(App.PersistentFolder, LogTag);
    public static DataServerClientCache Cache => s_cache ??= new(CachePath, s_clientLocale);
    public static DataServerClientLocale Locale => s_clientLocale;
    public static string ClientCountryCode => s_clientLocale.CountryCode;
    public static string ClientRegionCode => s_clientLocale.RegionCode;

    // ---- Start and end ----

    public void Initialize(ConfigurationsSettings settings, string? url, DataServerCallbackMode callbackMode)
    {
        if (_configuration is null)
        {
            _configuration = DynamicConfiguration.Create<DataServerClientConfiguration>();
            _configuration.Updated += OnConfigurationUpdated;
            _configuration.Load();
            _serverUrl = _configuration.ProductionURL;
        }
        if (!string.IsNullOrEmpty(url)) _serverUrl = url;
        _parameters["v"] = App.Version;
        _parameters["b"] = settings.BrandName;
        _parameters["a"] = settings.AppName;
        _parameters["p"] = GooglePlayPlatformName + UniqueProjectIdentifier.GlobalIdentifier; // on all platforms
        KestryInternetReachability.ReachabilityChanged -= OnReachabilityChanged;
        KestryInternetReachability.ReachabilityChanged += OnReachabilityChanged;
        ClearCacheOfOtherVersions();
        _isInitialized = true;
        _callbackMode = callbackMode;
        Guard.Raise(s_onDataServerInitialized);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        _isDestroyed = true;
        _requests.Clear();
        KestryInternetReachability.ReachabilityChanged -= OnReachabilityChanged;
        s_onDataServerInitialized = null;
    }

    private void OnConfigurationUpdated(DynamicConfiguration configuration) =>
        _serverUrl = _configuration!.ProductionURL;

    private void OnReachabilityChanged(bool isReachable)
    {
        _isInternetReachable = isReachable;
        if (isReachable && HasUnsent) DispatchQueuedRequests();
    }

    // Deletes all remote configurations on this device after an update of the app, because they may not be compatible
    // with the new version.
    private static void ClearCacheOfOtherVersions()
    {
        if (Preferences.GetText(VersionKey) != App.Version) Cache.Delete();
        Preferences.Set(VersionKey, App.Version);
        Preferences.Save();
    }

    // ---- Documents on this device ----

    /// <summary>
    /// Returns the path of the last document from the server if its signature is valid, otherwise the path of the
    /// installed one. Null if there is neither.
    /// </summary>
    public static string? GetLocalFilePath(string key)
    {
        if (string.IsNullOrEmpty(key)) return null;
        return VerifyData(Cache.Read(key)) ? Cache.GetFilePath(key) : GetResourcesFilePath(key);
    }

    public static string? GetResourcesFilePath(string key) => JsonFile.DefaultPathWithKey(key, appendPlatform: true);
    public static string? GetCacheFilePath(DataServerClientCache? cache, string key) => cache?.GetFilePath(key);
    /// <summary>Path of a readable copy of the document, which is only written on internal devices.</summary>
    public static string? GetDebugFilePath(string key) =>
        string.IsNullOrEmpty(key) ? null : Path.ChangeExtension(Cache.GetFilePath(key), ".debug.json");

    /// <summary>Returns the last document from the server, or else the installed one.</summary>
    /// <remarks>Null if there is neither.</remarks>
    public JsonFile? CachedJsonFileForKey(string key) => GetLocalDocument(key);

    internal static JsonFile? GetLocalDocument(string key)
    {
        if (ReadVerified(key) is { } document) return document;
        return GetResourcesFilePath(key) is { } path ? JsonFileExtensions.ReadFile(path) : null;
    }

    // Parses the text that was verified. The file is not read again, because it may have changed since then.
    private static JsonFile? ReadVerified(string key)
    {
        if (string.IsNullOrEmpty(key) || Cache.Read(key) is var payload && !VerifyData(payload)) return null;
        var document = Resources.Create<JsonFile>();
        document.FileKey = key;
        document.ParseFromString(payload);
        return document;
    }

    /// <summary>
    /// True if the GDPR applies in the player's country or where the document was received before, and also while the
    /// country is unknown.
    /// </summary>
    public static bool IsGdprComplianceRequired(string key)
    {
        if (DataServerClientLocale.IsUnknownCountryCode(ClientCountryCode)) return true;
        return DataServerClientLocale.IsGdprComplianceRequired([.. Cache.GetUsedCountryCodes(key), ClientCountryCode]);
    }

    public static void DeleteFromCache(string key) => Cache.Delete(key);

    // ---- Queries ----

    public static JsonFile GetJsonFileForKey(string key, Action<DataServerRequest>? callback) =>
        GetJsonFileForKey(key, GetResourcesFilePath(key), callback);

    /// <summary>Returns the document on this device, and asks the server for a newer one.</summary>
    public static JsonFile GetJsonFileForKey(string key, string? defaultPath, Action<DataServerRequest>? callback)
    {
        if (!IsOffline) return RequestDocument(key, callback) ?? JsonFileExtensions.ReadFile(defaultPath);
        var document = JsonFileExtensions.ReadFile(defaultPath);
        Guard.Raise(callback, new DataServerRequest(key) { Data = document.ToJson() });
        return document;
    }

    public static string? GetFilePathForKey(string key, Action<DataServerRequest>? callback) =>
        GetFilePathForKey(key, GetResourcesFilePath(key), callback);

    public static string? GetFilePathForKey(string key, string? defaultPath) =>
        GetFilePathForKey(key, defaultPath, null);

    public static string? GetFilePathForKey(string key, string? defaultPath, Action<DataServerRequest>? callback) =>
        IsOffline || RequestDocument(key, callback) is null ? defaultPath : Cache.GetFilePath(key);

    /// <summary>Returns the copy on this device, and requests the current document from the server.</summary>
    private static JsonFile? RequestDocument(string key, Action<DataServerRequest>? callback)
    {
        var cached = ReadVerified(key);
        // The query contains the hash of the copy, so that the server does not send an unchanged document again.
        new DataServerRequest(key) { RequestCallback = callback, WriteToDisk = true, Hash = cached?.GetHash() }.Send();
        return cached;
    }

    public void Request(DataServerRequest request)
    {
        RemoveCanceled();
        var queued = _requests.GetValueOrDefault(request.Key);
        bool isDuplicate = queued is not null && _callbackMode == DataServerCallbackMode.Single;
        if (!_isReportingFailure && (_isDestroyed || isDuplicate))
        {
            string message = $"{LogTag}: Duplicate Request Already in Queue: {request.Key}";
            ReportFailure(request, DataServerRequestError.Duplicate, message);
        }
        else if (queued is null) _requests[request.Key] = request;
        else queued.RequestCallback = queued.RequestCallback - request.RequestCallback + request.RequestCallback;
        if (_isDestroyed || !_isInitialized || !HasUnsent) return;
        // Restarts the delay, so that all documents that are requested within a second of each other are requested with
        // a single query to the server.
        StopTask(_batchCycle);
        _batchCycle = StartTask(BatchCycle());
    }

    public void Add(IParameterProvider provider)
    {
        ArgumentNullException.ThrowIfNull(provider);
        if (!_parameterProviders.Contains(provider)) _parameterProviders.Add(provider);
    }

    public void Remove(IParameterProvider provider)
    {
        ArgumentNullException.ThrowIfNull(provider);
        _parameterProviders.Remove(provider);
    }

    private bool HasUnsent => _requests.Values.Any(static request => !request.IsSent);

    private IEnumerator BatchCycle()
    {
        while (HasUnsent && !IsOffline)
        {
            yield return Wait.Seconds(BatchTime);
            DispatchQueuedRequests();
        }
    }

    private void DispatchQueuedRequests()
    {
        // Check IsOffline again, because it may have been set after the requests were made.
        if (IsOffline || !HasUnsent) return;
        if (!_isInternetReachable)
        {
            HandleSendingError(DataServerRequestError.NoInternet, $"{LogTag}: No Internet");
            StopAllTasks();
            return;
        }
        if (_isProcessingQueue) return;
        RemoveCanceled();
        var entries = new ArrayList();
        foreach (var request in _requests.Values.Where(static request => !request.IsSent).Take(BatchRequestSize))
        {
            entries.Add(string.IsNullOrEmpty(request.Hash) ? request.Key : $"{request.Key}:{request.Hash}");
            request.IsSent = true;
        }
        if (entries.Count > 0) StartTask(SendQuery(CreateAddress(entries)));
    }

    private string CreateAddress(ArrayList entries)
    {
        var parameters = _parameters.Select(static pair => $"{pair.Key}={Uri.EscapeDataString(pair.Value)}");
        var address = new StringBuilder(_serverUrl).Append("query?").AppendJoin('&', parameters);
        address.Append("&s=").Append(Uri.EscapeDataString(KestryJson.JSONEncode(entries)!.Replace(" ", "")));
        foreach (var provider in _parameterProviders)
        {
            Guard.Run(() =>
            {
                if (provider is { Key.Length: > 0, Value: { } value })
                    address.Append('&').Append(provider.Key).Append('=').Append(value);
            }, provider);
        }
        return address.ToString();
    }

    private IEnumerator SendQuery(string address)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out var uri))
        {
            // Wait until BatchCycle() has ended. Otherwise, it would send the failed requests again every second.
            yield return null;
            HandleSendingError(DataServerRequestError.ServerError,
                $"{LogTag}: \"{_serverUrl}\" is not a valid address of a server");
            yield break;
        }
        _waitingForRequests++;
        _timeoutTime = Clock.UnscaledTime + RequestTimeout;
        using var request = WebRequest.Get(uri);
        yield return request.Send();
        _waitingForRequests = Math.Max(0, _waitingForRequests - 1);
        if (request.Error.Length == 0)
        {
            ParseData(request.Handler.Text);
            yield break;
        }
        HandleSendingError(DataServerRequestError.ServerError,
            $"{LogTag}: Received error response from Data Server: {request.Error}");
    }

    // Reports an error after the timeout, but does not cancel the query: a later response is still used.
    protected override void Update()
    {
        if (_waitingForRequests > 0 && Clock.UnscaledTime > _timeoutTime)
            HandleSendingError(DataServerRequestError.Unknown, $"{LogTag}: Request timeout:{RequestTimeout}");
    }

    // ---- Responses ----

    private void ParseData(string text)
    {
        _isProcessingQueue = true;
        try
        {
            if (KestryJson.JSONDecode(text) is not Hashtable response)
            {
                HandleSendingError(DataServerRequestError.ServerError, $"{LogTag}: Invalid data received from server");
                return;
            }
            bool hasLocationChanged = SaveLocation(response);
            var entries = (response["query"] as Hashtable)?["s"] as ArrayList ?? [];
            foreach (var entry in entries.OfType<string>())
                if (FindRequest(entry) is { } request) Complete(request, response[request.Key]);
            if (hasLocationChanged) FilterStatusHandler.UpdateFilterStatuses();
        }
        catch (Exception e)
        {
            Log.Error($"Exception encountered whilst parsing DataServerClient Parsing\nException: {e}");
            HandleSendingError(DataServerRequestError.ServerError, $"{LogTag}: The response could not be processed");
        }
        finally
        {
            _isProcessingQueue = false;
        }
    }

    // Finds the request for an entry in the server's response. The entry is the key of the request, but some servers
    // add the hash, as in "key:hash".
    private DataServerRequest? FindRequest(string entry)
    {
        if (_requests.TryGetValue(entry, out var request)) return request;
        int colon = entry.LastIndexOf(':');
        return colon > 0 ? _requests.GetValueOrDefault(entry[..colon]) : null;
    }

    /// <summary>Saves the location that the server has reported. Returns whether it has changed.</summary>
    private static bool SaveLocation(Hashtable response)
    {
        var location = response["IPLocationInfo"] as Hashtable;
        var code = location is not null ? location["country_iso_code"] : response["ClientCountryCode"];
        if (code is not string { Length: > 0 } country) return false;
        var region = location?["subdivision_1_name"] as string;
        bool hasLocationChanged = Cache.Move(country, string.IsNullOrEmpty(region) ? CountryCodes.Unknown : region);
        Guard.Raise(LocaleUpdated, s_clientLocale);
        return hasLocationChanged;
    }

    private void Complete(DataServerRequest request, object? content)
    {
        var cached = Cache.Read(request.Key);
        switch (content is UnchangedResponse ? cached : content)
        {
            case string payload when VerifyData(payload):
                if (request.WriteToDisk) Cache.Write(request.Key, payload);
                request.Data = payload;
                request.SetError(DataServerRequestError.Ok, "");
                break;
            case string:
                request.SetError(DataServerRequestError.VerificationError,
                    $"{LogTag}: Could not verify data for Key: {request.Key}");
                break;
            case Hashtable table when table["error"] is string { Length: > 0 } error:
                request.SetError(DataServerRequestError.Invalid, error);
                break;
        }
        // A response without a document is not an error: the server only has documents that replace those installed
        // with the app.
        if (content is not null && string.IsNullOrEmpty(request.Data))
        {
            string reason = request.ErrorMessage ?? "the response contains no document";
            Log.WarnOnce($"{LogTag}: \"{request.Key}\" keeps its values: {reason}");
        }
        request.IsGdprComplianceRequired = IsGdprComplianceRequired(request.Key);
        _requests.Remove(request.Key);
        request.RequestComplete();
        // If the new document can't be used, restore the previous one for the next session.
        if (request is { DidError: true, Data.Length: > 0 }) Cache.Write(request.Key, cached);
    }

    /// <summary>
    /// Reports an error to all requests. Those with a callback stay in the queue, and are sent again with the next new
    /// request, or when the internet is available again.
    /// </summary>
    private void HandleSendingError(DataServerRequestError kind, string message)
    {
        if (kind != DataServerRequestError.NoInternet) Log.WarnOnce($"{message} ({_serverUrl})");
        RemoveCanceled();
        foreach (var request in _requests.Values.ToArray())
        {
            request.Reset();
            ReportFailure(request, kind, message);
        }
        _waitingForRequests = 0;
        RemoveCanceled();
    }

    private void ReportFailure(DataServerRequest request, DataServerRequestError kind, string message)
    {
        request.SetError(kind, message);
        // The callback may request the same document again. If Request() rejected it as a duplicate, it would call the
        // callback again, without end.
        _isReportingFailure = true;
        request.RequestComplete();
        _isReportingFailure = false;
    }

    private void RemoveCanceled()
    {
        var canceled = _requests.Values.Where(static request => request.IsCanceled).ToArray();
        foreach (var request in canceled) _requests.Remove(request.Key);
    }

    /// <summary>Verifies a payload, which consists of a document, a NUL character and the server's signature.</summary>
    public static bool VerifyData(string payload)
    {
        if (payload.Split('\0') is not [var document, var signature]) return false;
        var bytes = new byte[signature.Length];
        if (!Convert.TryFromBase64String(signature, bytes, out int length)) return false;
        if (OnlineServices.Instance is not { PublicKey.Length: > 0 } services)
        {
            Log.WarnOnce("The data server's public key is not set: all of its documents are ignored");
            return false;
        }
        try
        {
            using var key = RSA.Create();
            key.FromXmlString(services.PublicKey);
            var data = Encoding.ASCII.GetBytes(document);
            return key.VerifyData(
                data, bytes.AsSpan(0, length), HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
        }
        catch (Exception e) when (e is CryptographicException or FormatException)
        {
            Log.WarnOnce($"The data server's public key is invalid ({e.Message}): all of its documents are ignored");
            return false;
        }
    }
}
