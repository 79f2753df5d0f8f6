using System.Globalization;
using Kestry.Authentication.Services;
using Kestry.Core;
using Kestry.Debugging;
using Kestry.Serialization.Json;

namespace Kestry.Configurations;

/// <summary>
/// Values that can be changed from afar. They begin as the code has them; the document of their <see cref="Key"/> changes them: first the copy on
/// this device, then what the data server sends.
/// </summary>
public abstract class DynamicConfiguration : SettingsAsset
{
    public enum Location { None = 0, Local = 1, DataServer = 2, AbTest = 8 }

    private const string LogTag = "DynamicConfiguration", SourceProperty = "CONFIG_";

    private static readonly Dictionary<Location, string> LocationMap = new() { [Location.Local] = "local", [Location.DataServer] = "dataServer", [Location.AbTest] = "abTest" };

    private readonly Metadata _metadata = new();
    private Location _location = Location.Local;
    private Location _previousLocation = Location.None;

    static DynamicConfiguration() => Statics.Resetting += static () => UserProperties = null;

    /// <summary>The fields have been read from another document.</summary>
    public event Action<DynamicConfiguration>? Updated;
    /// <summary>The server has sent a document, be it the same as before.</summary>
    public event Action<DynamicConfiguration>? ServerResponseReceived;
    /// <summary>It has sent none, or nobody could ask it.</summary>
    public event Action<DynamicConfiguration>? ErrorReceived;

    /// <summary>Who is told where the documents come from.</summary>
    public static IUserProperties? UserProperties { private get; set; }

    /// <summary>The name of its document.</summary>
    public abstract string Key { get; }

    /// <summary>Without it only the server's own answer counts.</summary>
    public virtual bool IsCacheEnabled => true;

    /// <summary>The document that was applied last.</summary>
    public JsonFile? Configuration { get; private set; }
    public bool IsGdprComplianceRequired { get; private set; } = true;
    public bool DidReceiveDataServerCallback { get; private set; }
    public bool DidReceiveDataFromServer { get; private set; }

    /// <summary>Nothing is loaded yet.</summary>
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

    // ---- Where the document comes from ----

    public virtual void Load() => Load(Key);

    public virtual void Load(string key)
    {
        if (!IsCacheEnabled) DataServerClient.DeleteFromCache(key);
        if (!DataServerClient.IsInstanceNull || !IsCacheEnabled || DataServerClient.GetLocalDocument(key) is not { } document) OnDataServerClientInitialized();
        else ReloadLocal(document);
    }

    private void OnDataServerClientInitialized()
    {
        IsGdprComplianceRequired = DataServerClient.IsGdprComplianceRequired(Key);
        var local = DataServerClient.GetJsonFileForKey(Key, OnDataServerResponse);
        if (IsCacheEnabled) ReloadLocal(local);
    }

    /// <summary>What the server sent some day may be of no use today: then the one that came with the program counts.</summary>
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
            TellIfThereIsNone();
            OnServerResponseError(request);
            return;
        }
        _location = Location.DataServer;
        if (!LoadFromJsonString(request.Data)) request.SetError(DataServerRequestError.Invalid, "it cannot be applied");
        TellIfThereIsNone();
        DidReceiveDataFromServer = true;
        Guard.Raise(ServerResponseReceived, this);
    }

    /// <summary>The framework's own may do without, unless one is there by nearly that name: what they say then stands in the code.</summary>
    private void TellIfThereIsNone()
    {
        if (Configuration is not null || DataServerClient.GetResourcesFilePath(Key) is not null) return;
        const string folder = "Configs/";
        var hint = Spelling.Hint(Key, Files.Below(folder).Select(static file => file.Path[folder.Length..]));
        if (hint.Length > 0 || GetType().Assembly != typeof(DynamicConfiguration).Assembly)
            Log.WarnOnce($"{GetType().Name}: there is no document \"{folder}{Key}.json\", nor one from the servers{hint}; it keeps its values");
    }

    protected virtual void OnServerResponseError(DataServerRequest request) => Guard.Raise(ErrorReceived, this);

    /// <summary>What follows the first value of the text, such as a signature, does not count.</summary>
    public bool LoadFromJsonString(string? json)
    {
        if (string.IsNullOrEmpty(json)) return true;
        var document = Resources.Create<JsonFile>();
        document.FileKey = Key;
        document.ParseFromString(json);
        return Reload(document);
    }

    // ---- What it does with it ----

    /// <summary>False for a document that cannot be applied, such as one with a value that nobody knows: it is as if it had not come.</summary>
    public virtual bool Reload(JsonFile? document)
    {
        if (document is null || document.Values.Count == 0) return true;
        var reading = new ReadKeyTracker(document.Values, Blocks);
        try
        {
            Preprocess(document);
            LoadFromJsonFile(document);                      // also one that says the same: what it speaks of may have changed
        }
        catch (Exception e)
        {
            Log.WarnOnce($"document \"{Key}\" cannot be applied, and does not count: {e}");
            if (Configuration is { } last) LoadFromJsonFile(last);
            return false;
        }
        finally
        {
            reading.Dispose();
        }
        TellSource();
        if (document.IsEqualByValue(Configuration)) return true;
        Configuration = document;
        TellUnread(document, reading);
        _metadata.Load(document.Values);
        Tracewell.LogFormat(LogTag, "Updated configuration: \"{0}\".", Key);
        if (IsDeviceAuthenticated() && DataServerClient.GetDebugFilePath(Key) is { } path) Guard.Run(() => document.WriteFile(path), this);
        Guard.Raise(Updated, this);
        return true;
    }

    /// <summary>Of what came with the program, or from the servers of whoever tries things out: families have no use for it.</summary>
    private void TellUnread(JsonFile document, ReadKeyTracker reading)
    {
        if (document.IsPackaged || DataServerClient.IsOffline || DevelopmentServers.AreInUse)
            reading.WarnAboutUnread($"document \"{Key}\"", document.Values);
    }

    /// <summary>What else than its values stands in its document.</summary>
    private protected virtual string[] Blocks => [DataServerClient.HashKey, Metadata.BlockKey];

    /// <summary>Comes again with each document, also with the same one: lists and tables begin anew, or they would have all of it twice.</summary>
    protected abstract void LoadFromJsonFile(JsonFile document);

    /// <summary>Before the document is read and compared with the last one, which <see cref="Configuration"/> still is.</summary>
    protected virtual void Preprocess(JsonFile document) { }

    protected virtual void OnVersionChanged(Version previous, Version current) { }

    /// <summary>For tools that change fields directly.</summary>
    public virtual void OnFieldsModified() => Guard.Raise(Updated, this);

    protected void InvokeUpdatedEvent(DynamicConfiguration configuration) => Guard.Raise(Updated, configuration);

    /// <summary>Where the next document comes from.</summary>
    public void SetLocation(Location location) => _location = location;

    /// <summary>Whether this is a device of the staff.</summary>
    public static bool IsDeviceAuthenticated() => CoreServices.Get<IAuthenticationService>()?.IsAuthenticated == true;

    private void TellSource()
    {
        if (_location == _previousLocation) return;
        _previousLocation = _location;
        if (UserProperties is { } properties && LocationMap.TryGetValue(_location, out var source)) properties[SourceProperty + Key.ToUpper(CultureInfo.InvariantCulture)] = source;
    }
}

/// <summary>Takes facts about the user that go with all telemetry.</summary>
public interface IUserProperties
{
    string this[string key] { set; }
}

/// <summary>A component that is handed its configuration.</summary>
public interface IConfigurable<in T>
{
    T Configuration { set; }
}

/// <summary>Tools make no document from this class.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class IgnoreJsonCreationAttribute : Attribute;
