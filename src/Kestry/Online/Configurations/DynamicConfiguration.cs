using System.Globalization;
using Kestry.Authentication.Services;
using Kestry.Core;
using Kestry.Debugging;
using Kestry.Serialization.Json;

namespace Kestry.Configurations;

/// <summary>Base class of remote configurations, whose values can be changed after the release of the app.</summary>
/// <remarks>
/// The default values in the code are replaced by those in a JSON document on this device, and later by a newer
/// document from the data server.
/// </remarks>
public abstract class DynamicConfiguration : SettingsAsset
{
    /// <summary>Where the values come from. Only used in telemetry.</summary>
    public enum Location { None = 0, Local = 1, DataServer = 2, AbTest = 8 }

    private const string LogTag = "DynamicConfiguration", SourceProperty = "CONFIG_";

    private static readonly Dictionary<Location, string> s_locationMap = new()
    {
        [Location.Local] = "local",
        [Location.DataServer] = "dataServer",
        [Location.AbTest] = "abTest"
    };

    private readonly Metadata _metadata = new();
    private Location _location = Location.Local;
    private Location _previousLocation = Location.None;

    static DynamicConfiguration() => Statics.Resetting += static () => UserProperties = null;

    /// <summary>Raised when values have changed, because a different JSON document was loaded.</summary>
    public event Action<DynamicConfiguration>? Updated;
    /// <summary>Raised when the server has sent the JSON document, even if its content has not changed.</summary>
    public event Action<DynamicConfiguration>? ServerResponseReceived;
    /// <summary>Raised when the server has not sent a JSON document, or could not be reached.</summary>
    public event Action<DynamicConfiguration>? ErrorReceived;

    /// <summary>
    /// User properties for telemetry. Each remote configuration adds a property that says where its values come from,
    /// such as "dataServer".
    /// </summary>
    public static IUserProperties? UserProperties { private get; set; }

    /// <summary>Name of the JSON document, both on the data server and on this device.</summary>
    public abstract string Key { get; }

    /// <summary>
    /// If true, the document that the server sent in an earlier session is used until a new one arrives. If false, only
    /// what the server sends in this session is used.
    /// </summary>
    public virtual bool IsCacheEnabled => true;

    /// <summary>The document that was loaded last, with the changes by <see cref="Preprocess"/>.</summary>
    /// <remarks>Null if none has been loaded.</remarks>
    public JsonFile? Configuration { get; private set; }
    /// <summary>Whether the GDPR may apply to the player. Also true while the player's country is unknown.</summary>
    public bool IsGdprComplianceRequired { get; private set; } = true;
    /// <summary>True once the server has responded, or the request has failed.</summary>
    public bool DidReceiveDataServerCallback { get; private set; }
    /// <summary>
    /// True once the server has sent a document in this session, or has confirmed that the saved one is current.
    /// </summary>
    public bool DidReceiveDataFromServer { get; private set; }

    /// <summary>Creates the configuration with its default values.</summary>
    /// <remarks><see cref="Load()"/> loads the current ones.</remarks>
    public static T Create<T>() where T : DynamicConfiguration => Resources.Create<T>();

    protected override void OnEnabled()
    {
        DataServerClient.OnDataServerInitialized += OnDataServerClientInitialized;
        _metadata.VersionChanged += OnVersionChanged;
    }

    protected override void OnDisabled()
    {
        DataServerClient.OnDataServerInitialized -= OnDataServerClientInitialized;
        _metadata.VersionChanged -= OnVersionChanged;
    }

    // ---- Loading ----

    public virtual void Load() => Load(Key);

    public virtual void Load(string key)
    {
        if (!IsCacheEnabled) DataServerClient.DeleteFromCache(key);
        bool canLoadLocal = DataServerClient.IsInstanceNull && IsCacheEnabled;
        if (canLoadLocal && DataServerClient.GetLocalDocument(key) is { } document) ReloadLocal(document);
        else OnDataServerClientInitialized();
    }

    private void OnDataServerClientInitialized()
    {
        IsGdprComplianceRequired = DataServerClient.IsGdprComplianceRequired(Key);
        var local = DataServerClient.GetJsonFileForKey(Key, OnDataServerResponse);
        if (IsCacheEnabled) ReloadLocal(local);
    }

    /// <summary>Loads the copy on this device.</summary>
    /// <remarks>If it can't be used, loads the document that was installed with the app instead.</remarks>
    private void ReloadLocal(JsonFile document)
    {
        if (!Reload(document)) Reload(JsonFileExtensions.ReadFile(DataServerClient.GetResourcesFilePath(Key)));
    }

    private void OnDataServerResponse(DataServerRequest? request)
    {
        if (request is null || IsMissing(this)) return;
        DidReceiveDataServerCallback = true;
        IsGdprComplianceRequired = request.IsGdprComplianceRequired;
        if (request.DidError || string.IsNullOrEmpty(request.Data))
        {
            WarnIfMissing();
            OnServerResponseError(request);
            return;
        }
        _location = Location.DataServer;
        if (!LoadFromJsonString(request.Data))
            request.SetError(DataServerRequestError.Invalid, "the document can't be used");
        WarnIfMissing();
        DidReceiveDataFromServer = true;
        Guard.Raise(ServerResponseReceived, this);
    }

    /// <summary>Warns if there is no JSON document for this configuration.</summary>
    private void WarnIfMissing()
    {
        if (Configuration is not null || DataServerClient.GetResourcesFilePath(Key) is not null) return;
        const string folder = "Configs/";
        var hint = Spelling.Hint(Key, Files.Below(folder).Select(static file => file.Path[folder.Length..]));
        // Configurations of the framework work without a document. For them, only warn if a document has a similar
        // name, which is probably misspelt.
        if (hint.Length > 0 || GetType().Assembly != typeof(DynamicConfiguration).Assembly)
            Log.WarnOnce($"{GetType().Name}: document \"{folder}{Key}.json\" not found{hint}, nor received from the servers; the default values are used");
    }

    protected virtual void OnServerResponseError(DataServerRequest request) => Guard.Raise(ErrorReceived, this);

    /// <summary>Loads the first JSON value in the text.</summary>
    /// <remarks>The rest, such as a signature, is ignored. False if the document can't be used.</remarks>
    public bool LoadFromJsonString(string? json)
    {
        if (string.IsNullOrEmpty(json)) return true;
        var document = Resources.Create<JsonFile>();
        document.FileKey = Key;
        document.ParseFromString(json);
        return Reload(document);
    }

    // ---- Applying ----

    /// <summary>
    /// Loads the values from a document. If this fails, for example because a value is unknown, restores the previous
    /// values and returns false.
    /// </summary>
    public virtual bool Reload(JsonFile? document)
    {
        if (document is null || document.Values.Count == 0) return true;
        var tracker = new ReadKeyTracker(document.Values, Blocks);
        try
        {
            Preprocess(document);
            // Also needed if the document has not changed, because other data that it refers to may have changed.
            LoadFromJsonFile(document);
        }
        catch (Exception e)
        {
            Log.WarnOnce($"document \"{Key}\" can't be used and is ignored: {e}");
            if (Configuration is { } last) LoadFromJsonFile(last);
            return false;
        }
        finally
        {
            tracker.Dispose();
        }
        ReportSource();
        if (document.IsEqualByValue(Configuration)) return true;
        Configuration = document;
        WarnAboutUnread(document, tracker);
        _metadata.Load(document.Values);
        Tracewell.LogFormat(LogTag, "Updated configuration: \"{0}\".", Key);
        if (IsDeviceAuthenticated() && DataServerClient.GetDebugFilePath(Key) is { } path)
            Guard.Run(() => document.WriteFile(path), this);
        Guard.Raise(Updated, this);
        return true;
    }

    /// <summary>Warns about keys that no code has read.</summary>
    /// <remarks>Skips documents from the publisher's servers, since players can't correct them.</remarks>
    private void WarnAboutUnread(JsonFile document, ReadKeyTracker tracker)
    {
        if (document.IsPackaged || DataServerClient.IsOffline || DevelopmentServers.AreInUse)
            tracker.WarnAboutUnread($"document \"{Key}\"", document.Values);
    }

    /// <summary>
    /// Keys in the JSON document that are read by other code, and are not values of this configuration.
    /// </summary>
    private protected virtual string[] Blocks => [DataServerClient.HashKey, Metadata.BlockKey];

    /// <summary>Called for each document, even if it has not changed.</summary>
    /// <remarks>Clear lists and dictionaries first, or they would contain the values twice.</remarks>
    protected abstract void LoadFromJsonFile(JsonFile document);

    /// <summary>
    /// Called for each JSON document before its values are read. Derived classes can change the document here.
    /// </summary>
    /// <remarks><see cref="Updated"/> is only raised if the changed document differs from the previous one.</remarks>
    protected virtual void Preprocess(JsonFile document) { }

    protected virtual void OnVersionChanged(Version previous, Version current) { }

    /// <summary>Has to be called by tools that change fields directly.</summary>
    public virtual void OnFieldsModified() => Guard.Raise(Updated, this);

    protected void InvokeUpdatedEvent(DynamicConfiguration configuration) => Guard.Raise(Updated, configuration);

    /// <summary>Sets the source of the values that are loaded next, such as <see cref="Location.AbTest"/>.</summary>
    /// <remarks>The source is only reported in telemetry.</remarks>
    public void SetLocation(Location location) => _location = location;

    /// <summary>Whether this is an internal device of the publisher.</summary>
    public static bool IsDeviceAuthenticated() => CoreServices.Get<IAuthenticationService>()?.IsAuthenticated == true;

    private void ReportSource()
    {
        if (_location == _previousLocation) return;
        _previousLocation = _location;
        if (UserProperties is { } properties && s_locationMap.TryGetValue(_location, out var source))
            properties[SourceProperty + Key.ToUpper(CultureInfo.InvariantCulture)] = source;
    }
}

/// <summary>Receives user properties, which are sent with all telemetry.</summary>
public interface IUserProperties
{
    string this[string key] { set; }
}

/// <summary>A component whose configuration is set by other code.</summary>
public interface IConfigurable<in T>
{
    T Configuration { set; }
}

/// <summary>Marks configurations for which development tools must not create a JSON file.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class IgnoreJsonCreationAttribute : Attribute;
