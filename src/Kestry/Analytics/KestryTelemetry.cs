/*
 * Passes telemetry calls on along two routes: to the analytics services through
 * TelemetryServiceManager, and then to the handler sets kept here. Initialize has to run once to
 * register the event service, set the standard user properties, load the saved event names and log
 * the install referrer. Ordinary events reach only the active services, each of which queues the
 * event or checks it against its own lists. Contexts form a separate stack, and ending one logs
 * the events it has gathered. All state is static and is emptied when Statics.Resetting is raised.
 */
using System.Text;
using Kestry.Analytics.Services;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Localization;
using Kestry.Metadata;
using Kestry.Networking;
using Kestry.Saving;
using Kestry.Serialization.Json;

namespace Kestry.Analytics;

/// <summary>
/// Logs events and user properties for all parts of the app. Sends them to the registered analytics services, if there
/// are any, and to handlers on this device.
/// </summary>
public static class KestryTelemetry
{
    private static readonly HashSet<IEventHandler> s_eventHandlers = [];
    private static readonly HashSet<ISavedEventHandler> s_savedEventHandlers = [];
    private static readonly HashSet<ITimedEventHandler> s_timedEventHandlers = [];
    private static readonly HashSet<IUserPropertyHandler> s_userPropertyHandlers = [];
    /// <summary>
    /// The top of the stack is the innermost context.
    /// </summary>
    private static readonly Stack<TelemetryContext> s_contexts = [];
    /// <summary>
    /// Null until Configuration is first read. Collect tests this field and not the property, so
    /// collecting a name does not cause the configuration to be loaded.
    /// </summary>
    private static KestryTelemetryWrapperConfiguration? s_configuration;
    private static Action<string>? s_attributionTokenReceived;
    private static bool s_isInitialized;

    /// <summary>
    /// A static constructor runs only once, so the reset is subscribed a single time. After a
    /// reset, the next Initialize does the full setup again, and the next read of Configuration
    /// creates and loads a new object.
    /// </summary>
    static KestryTelemetry() => Statics.Resetting += static () =>
    {
        s_eventHandlers.Clear();
        s_savedEventHandlers.Clear();
        s_timedEventHandlers.Clear();
        s_userPropertyHandlers.Clear();
        s_contexts.Clear();
        TelemetryEventNames = [];
        s_configuration = null;
        s_attributionTokenReceived = null;
        s_isInitialized = false;
    };

    /// <summary>The names of events that were logged while names were being collected.</summary>
    /// <remarks>The value is 1 if the event ignores whitelists, otherwise 0.</remarks>
    public static Hashtable TelemetryEventNames { get; private set; } = [];

    /// <summary>Raised on platforms that report which search ad led to the installation.</summary>
    /// <remarks>Subscribing twice has no effect.</remarks>
    public static event Action<string> OnAttributionTokenReceived
    {
        // Removes the delegate before adding it, so a repeated subscription is called once, but
        // moves to the end of the call order.
        add => s_attributionTokenReceived = s_attributionTokenReceived - value + value;
        remove => s_attributionTokenReceived -= value;
    }

    /// <summary>
    /// The token is not stored, so a subscriber that is added after this call does not receive it.
    /// </summary>
    public static void AttributionTokenReceived(string token) => Guard.Raise(s_attributionTokenReceived, token);

    // ---- Configuration ----

    public static KestryTelemetryWrapperConfiguration Configuration
    {
        get
        {
            if (s_configuration is not null) return s_configuration;
            // Assigned before Load, so code that reads Configuration during the loading gets this
            // object and does not start a second load.
            s_configuration = DynamicConfiguration.Create<KestryTelemetryWrapperConfiguration>();
            s_configuration.Load();
            return s_configuration;
        }
    }

    /// <summary>
    /// Null if no localization service is registered.
    /// </summary>
    public static string? AppName =>
        CoreServices.Get<ILocalizationService>()?.GetText(Configuration.AppNameLocalizationKey, null);
    public static string EmailRecipient => Configuration.EmailRecipient;
    public static bool IsConsoleEnabled => Configuration.IsConsoleEnabled;
    public static bool IsSearchAdAttributesEnabled => Configuration.IsSearchAdAttributesEnabled;
    /// <summary>In seconds. Timed events that took longer are discarded.</summary>
    public static int TimerCutoffThreshold => Configuration.TimerCutoff;

    // ---- Initialization ----

    /// <summary>Initializes the telemetry.</summary>
    /// <remarks>When called again, only updates the user properties that contain the versions of the modules.</remarks>
    public static void Initialize()
    {
        if (!s_isInitialized)
        {
            // Set before the other steps, so a nested call skips this block and cannot subscribe
            // to the events below a second time.
            s_isInitialized = true;
            CoreServices.Set<IEventService>(new EventService());
            DataServerClient.LocaleUpdated += OnDataServerLocaleUpdated;
            // Sends the locale that is already known, without waiting for the next update.
            OnDataServerLocaleUpdated(DataServerClient.Locale);
            // A change of language sends all properties again, so those that are computed by a
            // function get fresh values.
            if (CoreServices.Get<ILocalizationService>() is { } localization)
                localization.LocaleUpdated += static _ => TelemetryServiceManager.UpdateUserProperties();
            // The flag is already set when this runs, so an update of the configuration only
            // repeats the loop over the modules below.
            Configuration.Updated += static _ => Initialize();
            // Has to come before the install referrer: if the referrer was saved by an earlier
            // launch, the next line logs its event immediately, and collecting that name would
            // overwrite the file before it was read.
            LoadEventNames();
            new GooglePlayTelemetry().LogInstallReferrerDetails();
            // Without a save manager the property is "False".
            bool isCloudEnabled = !SaveManager.IsInstanceNull && SaveManager.Instance.IsCloudEnabled;
            SetUserProperty("ICLOUD_ENABLED", isCloudEnabled.ToString());
        }
        foreach (var id in Configuration.PackagesUserProperties)
        {
            // Skips empty IDs and modules without metadata, so the list may name modules that this
            // app does not contain.
            if (id.Length == 0 || ProjectMetadata.Instance?.GetModuleMetadata(id) is not { } module) continue;
            if (module is not { Name: { Length: > 0 } name, Version: { } version }) continue;
            var text = Version(module.SdkVersion, version);
            if (text.Length > 0) SetUserProperty("PACKAGE_" + name, text);
        }

        // Puts the version of the wrapped SDK first, if there is one: SDK "2.1.0" and module
        // "3.4.5" give "2.1.0_3.4.5", and without an SDK the result is "3.4.5".
        static string Version(SerializableVersion? sdk, SerializableVersion own) =>
            sdk is { Value.Length: > 0 } ? $"{sdk.Value}_{own.Value}" : own.Value;
    }

    private static void OnDataServerLocaleUpdated(DataServerClientLocale locale)
    {
        ArgumentNullException.ThrowIfNull(locale);
        SetUserProperty("DATA_SERVER_COUNTRY", locale.CountryCode);
        SetUserProperty("DATA_SERVER_REGION", locale.RegionCode);
    }

    // ---- Events ----

    public static void LogEvent(TelemetryEvent telemetryEvent, bool ignoreWhitelist = false) =>
        LogEvent(telemetryEvent.EventName, telemetryEvent.GetParameters(), ignoreWhitelist);

    /// <summary>Logs an event. Each analytics service decides by its own lists whether to send it.</summary>
    /// <param name="ignoreWhitelist">
    /// Does not change whether the event is sent: the value is only recorded in <see cref="TelemetryEventNames"/>.
    /// </param>
    public static void LogEvent(
        string eventName, Dictionary<string, string>? parameters = null, bool ignoreWhitelist = false)
    {
        // Records the name as the caller wrote it, before empty parts are replaced below.
        Collect(eventName, ignoreWhitelist);
        if (eventName.Contains("..", StringComparison.Ordinal))
        {
            // Fills the empty parts of a dotted name: "Shop..Buy" splits into "Shop", "" and "Buy"
            // and becomes "Shop.UNKNOWN.Buy". A name with just a leading or trailing dot, such as
            // ".Buy", does not get here and stays unchanged.
            var parts = eventName.Split('.').Select(static part => part.Length == 0 ? "UNKNOWN" : part);
            eventName = string.Join('.', parts);
        }
        Guard.CallEach(TelemetryServiceManager.ListOfServices, service =>
        {
            // "&&" binds more tightly than "||". A disabled service gets the event through its
            // queue, as does one that is not ready while the device is online. A service that is
            // ready, or not ready while offline, checks its lists and logs directly. QueueEvent
            // drops the event if the queue is full or has already been flushed.
            if (!service.IsEnabled || service.CanQueueEvents() && KestryInternetReachability.IsInternetReachable)
                service.QueueEvent(eventName, parameters);
            else
                service.LogIfAllowed(eventName, parameters);
        });
        // Handlers get the event even if no service accepted it.
        Guard.CallEach(s_eventHandlers, handler => handler.OnEventLogged(eventName, parameters, true));
    }

    /// <summary>Logs a "DEBUG" event about a situation that should not occur.</summary>
    public static void LogDebug(string typeName, Dictionary<string, string>? parameters = null)
    {
        parameters ??= [];
        // Keeps a "TYPE" that the caller has already set. Otherwise the entry is added to the
        // caller's own dictionary, which is visible to the caller afterwards.
        parameters.TryAdd("TYPE", typeName);
        LogEvent("DEBUG", parameters, true);
    }

    /// <summary>
    /// Unlike LogEvent, reaches inactive services too, does not use their queues and leaves empty
    /// parts in the name as they are.
    /// </summary>
    public static void StartTimedEvent(
        string name, Dictionary<string, string>? parameters = null, bool ignoreWhitelist = false)
    {
        Collect(name, ignoreWhitelist);
        TelemetryServiceManager.StartTimedEvent(name, parameters);
        Guard.CallEach(s_timedEventHandlers, handler => handler.OnTimedEventStarted(name, parameters, true));
    }

    /// <summary>
    /// The name is passed on unchanged, so it has to be spelled as it was in StartTimedEvent.
    /// </summary>
    public static void EndTimedEvent(
        string name, Dictionary<string, string>? parameters = null, bool ignoreWhitelist = false)
    {
        Collect(name, ignoreWhitelist);
        TelemetryServiceManager.EndTimedEvent(name, parameters);
        Guard.CallEach(s_timedEventHandlers, handler => handler.OnTimedEventEnded(name, parameters, true));
    }

    /// <summary>Always true, because only the analytics services have whitelists.</summary>
    public static bool IsEventWhitelisted(string name, bool ignoreWhitelist) => true;

    // ---- Event names ----

    public static int GetTotalEventCounts() => TelemetryEventNames.Count;
    public static string GetTelemetryEventsFilePath() => Path.Combine(App.PersistentFolder, "TelemetryEvents.json");

    /// <summary>
    /// Encodes the whole table and writes the whole file for each event, so the cost grows with the
    /// number of names. This happens only while a developer tool has switched the collection on.
    /// </summary>
    private static void Collect(string name, bool ignoreWhitelist)
    {
        if (s_configuration is not { IsEventNameCollectionEnabled: true }) return;
        // The last call decides: a name logged first with true and then with false is stored as 0.
        TelemetryEventNames[name] = ignoreWhitelist ? 1 : 0;
        var json = KestryJson.JSONEncode(TelemetryEventNames, humanReadable: true)!;
        Scribe.Write(GetTelemetryEventsFilePath(), Encoding.UTF8.GetBytes(json), SafeFile.Write);
    }

    private static void LoadEventNames()
    {
        var path = GetTelemetryEventsFilePath();
        if (!File.Exists(path)) return;
        var json = SafeFile.RetryIfLocked(() => File.ReadAllText(path));
        // If the file does not contain a JSON object, the current table is kept.
        if (KestryJson.JSONDecode(json) is Hashtable names) TelemetryEventNames = names;
        // Accepts double as well as int, because a number read from JSON need not have the type
        // that Collect stored. Entries with other values are not reported.
        foreach (DictionaryEntry entry in TelemetryEventNames)
            if (entry.Value is double or int)
                Guard.CallEach(s_savedEventHandlers, handler => handler.OnEventLoaded((string)entry.Key, null, true));
    }

    // ---- User properties ----

    public static void SetUserProperty(string key, string? value)
    {
        // The services get the key in upper case, but the handlers get it as the caller wrote it.
        TelemetryServiceManager.SetUserProperty(key, value);
        Guard.CallEach(s_userPropertyHandlers, handler => handler.OnUserPropertyUpdated(key, value));
    }

    /// <summary>Sets a user property whose value is requested each time the properties are sent.</summary>
    public static void SetUserProperty(string key, Func<string?>? value)
    {
        // A null function is replaced by one that returns the marker for a null value, so the
        // property is still set.
        value ??= static () => UserProperties.Null;
        TelemetryServiceManager.SetUserProperty(key, value);
        // Evaluates the function once more for the handlers. It can run several times per call, so
        // it should be cheap and have no side effects.
        var current = UserProperties.Evaluate(key, value);
        Guard.CallEach(s_userPropertyHandlers, handler => handler.OnUserPropertyUpdated(key, current));
    }

    public static void AddUserProperty(string key, Dictionary<string, string>? parameters)
    {
        TelemetryServiceManager.AddUserProperty(key, parameters);
        Guard.CallEach(s_userPropertyHandlers, handler => handler.OnUserPropertyUpdated(key, parameters));
    }

    public static void AppendUserProperty(string key, Dictionary<string, string>? parameters)
    {
        TelemetryServiceManager.AppendUserProperty(key, parameters);
        Guard.CallEach(s_userPropertyHandlers, handler => handler.OnUserPropertyUpdated(key, parameters));
    }

    public static void SetUserProperties(IDictionary properties)
    {
        TelemetryServiceManager.SetUserProperties(properties);
        // Mirrors the loop in TelemetryServiceManager, which also skips null values, so handlers
        // hear only of properties that were really set.
        foreach (DictionaryEntry entry in properties)
        {
            if (entry.Value is null) continue;
            var (name, text) = (UserProperties.TextOf(entry.Key), UserProperties.TextOf(entry.Value));
            Guard.CallEach(s_userPropertyHandlers, handler => handler.OnUserPropertyUpdated(name, text));
        }
    }

    public static void UpdateUserProperties() => TelemetryServiceManager.UpdateUserProperties();

    // ---- Contexts ----

    /// <summary>Called when the player enters a part of the app, such as a view.</summary>
    public static void StartContext(TelemetryContext context) => s_contexts.Push(context);

    /// <summary>Ends the innermost context and logs the events that were added to it.</summary>
    public static void EndContext()
    {
        if (!s_contexts.TryPeek(out var context)) return;
        // The context is removed only afterwards, so it still counts as the current one, and is
        // part of GetFullContext, while its events are logged.
        context.LogEvents();
        s_contexts.Pop();
    }

    /// <summary>
    /// Drops the contexts without logging their events.
    /// </summary>
    public static void ClearContext() => s_contexts.Clear();

    /// <summary>
    /// An empty stack is reported as an error here, whereas EndContext ignores it.
    /// </summary>
    public static TelemetryContext? GetCurrentContext()
    {
        if (s_contexts.TryPeek(out var context)) return context;
        Log.Error("There is no context on the stack");
        return null;
    }

    /// <summary>The names of all contexts, from the outermost to the innermost, each followed by a dot.</summary>
    public static string GetFullContext() =>
        string.Concat(s_contexts.Reverse().Select(static context => context.ContextName + "."));

    // ---- Handlers ----

    public static void AddEventHandler(IEventHandler handler) => Add(s_eventHandlers, handler);
    public static void AddSavedEventHandler(ISavedEventHandler handler) => Add(s_savedEventHandlers, handler);
    public static void AddTimedEventHandler(ITimedEventHandler handler) => Add(s_timedEventHandlers, handler);
    public static void AddUserPropertyHandler(IUserPropertyHandler handler) => Add(s_userPropertyHandlers, handler);

    /// <summary>
    /// The sets ignore duplicates, so a handler that is added twice is called once.
    /// </summary>
    private static void Add<T>(HashSet<T> handlers, T handler) where T : class
    {
        ArgumentNullException.ThrowIfNull(handler);
        handlers.Add(handler);
    }
}
