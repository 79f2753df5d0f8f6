using System.Security.Cryptography;
using System.Text;
using Kestry.Metadata;
using Kestry.Networking;
using Kestry.Patterns.Singleton;
using Kestry.Serialization.Json;

namespace Kestry.Configurations;

public enum DataServerCallbackMode { Single = 0, Additive = 1 }

/// <summary>
/// Fetches the documents of all configurations from the data server, many with one question, and believes only what the server has signed. What it
/// sent is kept for the next start.
/// </summary>
[UnscaledTime]
public sealed class DataServerClient : SingletonComponent<DataServerClient>
{
    public const string HashKey = ":hash", GooglePlayPlatformName = "GooglePlay", iOSPlatformName = "iOS", AmazonPlatformName = "Amazon";
    public const int BatchRequestSize = 200;
    public const float BatchTime = 1, RequestTimeout = 10;

    private const string UnchangedAnswer = HashKey + ":same", VersionKey = "CONFIG_VERSION", LogTag = nameof(DataServerClient);

    private static Action? s_onDataServerInitialized;
    private static DataServerClientCache? s_cache;
    private static DataServerClientLocale s_clientLocale = new();

    private readonly OrderedDictionary<string, string> _parameters = [];
    private readonly OrderedDictionary<string, DataServerRequest> _requests = [];
    private readonly List<IParameterProvider> _parameterProviders = [];
    private DataServerCallbackMode _callbackMode;
    private DataServerClientConfiguration? _configuration;
    private string _serverUrl = "";
    private bool _isInternetReachable = true, _isInitialized, _isProcessingQueue, _isTellingFailure, _isGone;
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

    /// <summary>From now on it asks the server. A handler is held once.</summary>
    public static event Action OnDataServerInitialized
    {
        add => s_onDataServerInitialized = s_onDataServerInitialized - value + value;
        remove => s_onDataServerInitialized -= value;
    }

    /// <summary>The server has told where it sees this device.</summary>
    public static event Action<DataServerClientLocale>? LocaleUpdated;

    /// <summary>Nobody is asked, and every configuration has its packaged document.</summary>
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
        _parameters["p"] = GooglePlayPlatformName + UniqueProjectIdentifier.GlobalIdentifier;
        KestryInternetReachability.ReachabilityChanged -= OnReachabilityChanged;
        KestryInternetReachability.ReachabilityChanged += OnReachabilityChanged;
        ForgetOtherVersions();
        _isInitialized = true;
        _callbackMode = callbackMode;
        Guard.Raise(s_onDataServerInitialized);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        _isGone = true;
        _requests.Clear();
        KestryInternetReachability.ReachabilityChanged -= OnReachabilityChanged;
        s_onDataServerInitialized = null;
    }

    private void OnConfigurationUpdated(DynamicConfiguration configuration) => _serverUrl = _configuration!.ProductionURL;

    private void OnReachabilityChanged(bool isReachable)
    {
        _isInternetReachable = isReachable;
        if (isReachable && HasUnsent) DispatchQueuedRequests();
    }

    // Another version may not understand the documents of this one.
    private static void ForgetOtherVersions()
    {
        if (Preferences.GetText(VersionKey) != App.Version) Cache.Delete();
        Preferences.Set(VersionKey, App.Version);
        Preferences.Save();
    }

    // ---- The documents on this device ----

    /// <summary>The copy of what the server sent last, if it is the server's indeed; else what came with the program; null for neither.</summary>
    public static string? GetLocalFilePath(string key)
    {
        if (string.IsNullOrEmpty(key)) return null;
        return VerifyData(Cache.Read(key)) ? Cache.GetFilePath(key) : GetResourcesFilePath(key);
    }

    public static string? GetResourcesFilePath(string key) => JsonFile.DefaultPathWithKey(key, appendPlatform: true);
    public static string? GetCacheFilePath(DataServerClientCache? cache, string key) => cache?.GetFilePath(key);
    public static string? GetDebugFilePath(string key) => string.IsNullOrEmpty(key) ? null : Path.ChangeExtension(Cache.GetFilePath(key), ".debug.json");

    /// <summary>Null when there is none.</summary>
    public JsonFile? CachedJsonFileForKey(string key) => GetLocalDocument(key);

    internal static JsonFile? GetLocalDocument(string key) => ReadVerified(key) ?? (GetResourcesFilePath(key) is { } path ? JsonFileExtensions.ReadFile(path) : null);

    // The very text that was checked: the file may be another one by now.
    private static JsonFile? ReadVerified(string key)
    {
        if (string.IsNullOrEmpty(key) || Cache.Read(key) is var payload && !VerifyData(payload)) return null;
        var document = Resources.Create<JsonFile>();
        document.FileKey = key;
        document.ParseFromString(payload);
        return document;
    }

    public static bool IsGdprComplianceRequired(string key) =>
        DataServerClientLocale.IsUnknownCountryCode(ClientCountryCode) || DataServerClientLocale.IsGdprComplianceRequired([.. Cache.GetUsedCountryCodes(key), ClientCountryCode]);

    public static void DeleteFromCache(string key) => Cache.Delete(key);

    // ---- Asking ----

    public static JsonFile GetJsonFileForKey(string key, Action<DataServerRequest>? callback) => GetJsonFileForKey(key, GetResourcesFilePath(key), callback);

    /// <summary>What this device has of a document; the server is asked for a newer one.</summary>
    public static JsonFile GetJsonFileForKey(string key, string? defaultPath, Action<DataServerRequest>? callback)
    {
        if (!IsOffline) return Ask(key, callback) ?? JsonFileExtensions.ReadFile(defaultPath);
        var document = JsonFileExtensions.ReadFile(defaultPath);
        Guard.Raise(callback, new DataServerRequest(key) { Data = document.ToJson() });
        return document;
    }

    public static string? GetFilePathForKey(string key, Action<DataServerRequest>? callback) => GetFilePathForKey(key, GetResourcesFilePath(key), callback);
    public static string? GetFilePathForKey(string key, string? defaultPath) => GetFilePathForKey(key, defaultPath, null);

    public static string? GetFilePathForKey(string key, string? defaultPath, Action<DataServerRequest>? callback) =>
        IsOffline || Ask(key, callback) is null ? defaultPath : Cache.GetFilePath(key);

    /// <summary>Gives what the server sent last, of which it need not send the same again.</summary>
    private static JsonFile? Ask(string key, Action<DataServerRequest>? callback)
    {
        var kept = ReadVerified(key);
        new DataServerRequest(key) { RequestCallback = callback, WriteToDisk = true, Hash = kept?.GetHash() }.Send();
        return kept;
    }

    public void Request(DataServerRequest request)
    {
        RemoveCanceled();
        var queued = _requests.GetValueOrDefault(request.Key);
        if (!_isTellingFailure && (_isGone || queued is not null && _callbackMode == DataServerCallbackMode.Single))
            TellFailure(request, DataServerRequestError.Duplicate, $"{LogTag}: Duplicate Request Already in Queue: {request.Key}");
        else if (queued is null) _requests[request.Key] = request;
        else queued.RequestCallback = queued.RequestCallback - request.RequestCallback + request.RequestCallback;
        if (_isGone || !_isInitialized || !HasUnsent) return;
        // Whoever asks within the same second is asked for with the same question.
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
        // Requests may be older than the word that nobody is to be asked.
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
        if (entries.Count > 0) StartTask(Ask(AddressFor(entries)));
    }

    private string AddressFor(ArrayList entries)
    {
        var address = new StringBuilder(_serverUrl).Append("query?").AppendJoin('&', _parameters.Select(static parameter => $"{parameter.Key}={Uri.EscapeDataString(parameter.Value)}"));
        address.Append("&s=").Append(Uri.EscapeDataString(KestryJson.JSONEncode(entries)!.Replace(" ", "")));
        foreach (var provider in _parameterProviders)
            Guard.Run(() =>
            {
                if (provider is { Key.Length: > 0, Value: { } value }) address.Append('&').Append(provider.Key).Append('=').Append(value);
            }, provider);
        return address.ToString();
    }

    private IEnumerator Ask(string address)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out var uri))
        {
            yield return null;                               // the cycle must end first: it asks every second as long as anything is unsent
            HandleSendingError(DataServerRequestError.ServerError, $"{LogTag}: \"{_serverUrl}\" is no address of a server");
            yield break;
        }
        _waitingForRequests++;
        _timeoutTime = Clock.UnscaledTime + RequestTimeout;
        using var exchange = WebRequest.Get(uri);
        yield return exchange.Send();
        _waitingForRequests = Math.Max(0, _waitingForRequests - 1);
        if (exchange.Error.Length > 0) HandleSendingError(DataServerRequestError.ServerError, $"{LogTag}: Received error response from Data Server: {exchange.Error}");
        else ParseData(exchange.Handler.Text);
    }

    // The answer may still come, and counts then.
    protected override void Update()
    {
        if (_waitingForRequests > 0 && Clock.UnscaledTime > _timeoutTime) HandleSendingError(DataServerRequestError.Unknown, $"{LogTag}: Request timeout:{RequestTimeout}");
    }

    // ---- The answer ----

    private void ParseData(string text)
    {
        _isProcessingQueue = true;
        try
        {
            if (KestryJson.JSONDecode(text) is not Hashtable answer)
            {
                HandleSendingError(DataServerRequestError.ServerError, $"{LogTag}: Invalid data received from server");
                return;
            }
            bool hasMoved = TakeLocale(answer);
            foreach (var entry in (answer["query"] as Hashtable)?["s"] as ArrayList ?? [])
                if (entry is string named && Pending(named) is { } request) Answer(request, answer[request.Key]);
            if (hasMoved) FilterStatusHandler.UpdateFilterStatuses();
        }
        finally
        {
            _isProcessingQueue = false;
        }
    }

    // Some servers name the keys as they were asked for, with their hashes.
    private DataServerRequest? Pending(string entry) =>
        _requests.TryGetValue(entry, out var request) || entry.LastIndexOf(':') is > 0 and var colon && _requests.TryGetValue(entry[..colon], out request) ? request : null;

    /// <summary>Whether the device is somewhere else than it was.</summary>
    private static bool TakeLocale(Hashtable answer)
    {
        var place = answer["IPLocationInfo"] as Hashtable;
        if ((place is not null ? place["country_iso_code"] : answer["ClientCountryCode"]) is not string { Length: > 0 } country) return false;
        bool hasMoved = Cache.Move(country, place?["subdivision_1_name"] is string { Length: > 0 } region ? region : CountryCodes.Unknown);
        Guard.Raise(LocaleUpdated, s_clientLocale);
        return hasMoved;
    }

    private void Answer(DataServerRequest request, object? given)
    {
        var kept = Cache.Read(request.Key);
        switch (given is UnchangedAnswer ? kept : given)
        {
            case string payload when VerifyData(payload):
                if (request.WriteToDisk) Cache.Write(request.Key, payload);
                request.Data = payload;
                request.SetError(DataServerRequestError.Ok, "");
                break;
            case string:
                request.SetError(DataServerRequestError.VerificationError, $"{LogTag}: Could not verify data for Key: {request.Key}");
                break;
            case Hashtable table when table["error"] is string { Length: > 0 } error:
                request.SetError(DataServerRequestError.Invalid, error);
                break;
        }
        // The server has a document only where somebody wants to change what came with the program.
        if (given is not null && string.IsNullOrEmpty(request.Data)) Log.WarnOnce($"{LogTag}: \"{request.Key}\" keeps what it has: {request.ErrorMessage ?? "no document came"}");
        request.IsGdprComplianceRequired = IsGdprComplianceRequired(request.Key);
        _requests.Remove(request.Key);
        request.RequestComplete();
        if (request is { DidError: true, Data.Length: > 0 }) Cache.Write(request.Key, kept);         // it cannot be applied: the next start goes on with what this one has
    }

    /// <summary>All hear of it. Who wants to be called back stays in the queue, and is asked for again with the next one who joins or when the net is back.</summary>
    private void HandleSendingError(DataServerRequestError kind, string message)
    {
        if (kind != DataServerRequestError.NoInternet) Log.WarnOnce($"{message} ({_serverUrl})");
        RemoveCanceled();
        foreach (var request in _requests.Values.ToArray())
        {
            request.Reset();
            TellFailure(request, kind, message);
        }
        _waitingForRequests = 0;
        RemoveCanceled();
    }

    /// <summary>Whoever asks again on hearing of it just goes on waiting: a second failure at once would have them ask without end.</summary>
    private void TellFailure(DataServerRequest request, DataServerRequestError kind, string message)
    {
        request.SetError(kind, message);
        _isTellingFailure = true;
        request.RequestComplete();
        _isTellingFailure = false;
    }

    private void RemoveCanceled()
    {
        foreach (var request in _requests.Values.Where(static request => request.IsCanceled).ToArray()) _requests.Remove(request.Key);
    }

    /// <summary>Whether a payload, which is a document, a NUL and a signature, is the server's own.</summary>
    public static bool VerifyData(string payload)
    {
        if (payload.Split('\0') is not [var document, var signature]) return false;
        var bytes = new byte[signature.Length];
        if (!Convert.TryFromBase64String(signature, bytes, out int length)) return false;
        if (OnlineServices.Instance is not { PublicKey.Length: > 0 } services)
        {
            Log.WarnOnce("the data server's public key is not set: nothing that it sends counts");
            return false;
        }
        try
        {
            using var key = RSA.Create();
            key.FromXmlString(services.PublicKey);
            return key.VerifyData(Encoding.ASCII.GetBytes(document), bytes.AsSpan(0, length), HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
        }
        catch (CryptographicException e)
        {
            Log.WarnOnce($"the data server's public key cannot be used ({e.Message}): nothing that it sends counts");
            return false;
        }
    }
}
