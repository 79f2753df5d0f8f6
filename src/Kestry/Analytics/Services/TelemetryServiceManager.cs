/*
 * Keeps every added service under its full type name, and beside that a list of the active ones,
 * chosen by the configuration through UpdateActiveServices. Add and UpdateActiveServices may come
 * in either order, because the chosen names are remembered and matched again for each new service.
 * User properties that are set are stored centrally and sent again to all services at each change,
 * while added or appended values go straight to the active services and are not stored.
 */
using System.Globalization;
using Kestry.Analytics.Services;

namespace Kestry.Analytics;

/// <summary>
/// Manages the analytics services. All of them receive user properties and timed events, but only the active ones
/// receive other events.
/// </summary>
public static class TelemetryServiceManager
{
    private const string ServiceNameSuffix = "TelemetryService", SaveManagerKey = "KestryTelemetryWrapper";

    private static readonly OrderedDictionary<string, TelemetryService> s_services = [];
    private static readonly List<TelemetryService> s_activeServices = [];
    /// <summary>
    /// Full type names if all services are used, otherwise the ends of type names from the
    /// configuration.
    /// </summary>
    private static readonly List<string> s_activeServiceNames = [];
    private static readonly UserProperties s_userProperties = new();
    /// <summary>
    /// True until a configuration is applied, so services that are added earlier are active at
    /// first.
    /// </summary>
    private static bool s_useAllServices = true;

    static TelemetryServiceManager() => Statics.Resetting += static () =>
    {
        s_services.Clear();
        s_activeServices.Clear();
        s_activeServiceNames.Clear();
        s_userProperties.ClearAll();
        s_useAllServices = true;
        ServiceAdded = null;
    };

    public static event Action<TelemetryService>? ServiceAdded;

    /// <summary>Only the active services.</summary>
    public static IReadOnlyList<TelemetryService> ListOfServices => s_activeServices;
    /// <summary>
    /// Hides the class of the same name within this type, which is why its static helpers are
    /// called through "Analytics.UserProperties".
    /// </summary>
    public static Dictionary<string, string> UserProperties => s_userProperties.GetUserProperties();

    // ---- Services ----

    public static void Add<T>(T service) where T : TelemetryService
    {
        service.Initialize(SaveManagerKey);
        // Uses the type argument and not the runtime type. GetService and DestroyService build the
        // same key, so they need the same T as this call.
        var key = typeof(T).FullName!;
        s_services[key] = service;
        if (s_useAllServices) s_activeServiceNames.Add(key);
        bool isActive = s_activeServiceNames.Exists(name => key.EndsWith(name, StringComparison.Ordinal));
        if (isActive && !s_activeServices.Contains(service)) s_activeServices.Add(service);
        // Gives a late service the properties that were set before it was added. This comes before
        // ServiceAdded, so subscribers find the service registered and supplied.
        SendProperties(service);
        Guard.Raise(ServiceAdded, service);
    }

    public static void DestroyService<T>() where T : TelemetryService => s_services.Remove(typeof(T).FullName!);
    /// <summary>
    /// Null if no service was added under exactly this type: asking for a base class does not find
    /// a derived service.
    /// </summary>
    public static T? GetService<T>() where T : TelemetryService =>
        s_services.GetValueOrDefault(typeof(T).FullName!) as T;

    /// <param name="activeServices">
    /// Class names of the services to activate, such as "AmplitudeTelemetryService" or just "Amplitude". Also applies
    /// to services that are added later.
    /// </param>
    public static void UpdateActiveServices(IEnumerable activeServices, bool useAllServices)
    {
        s_activeServices.Clear();
        s_activeServiceNames.Clear();
        s_useAllServices = useAllServices;
        // The list is ignored in this case. An empty list without this flag leaves no service
        // active, so ordinary events then reach only the handlers.
        if (useAllServices)
        {
            s_activeServices.AddRange(s_services.Values);
            s_activeServiceNames.AddRange(s_services.Keys);
            return;
        }
        foreach (var entry in activeServices)
        {
            var name = Analytics.UserProperties.TextOf(entry);
            // "Amplitude" becomes "AmplitudeTelemetryService", which matches the end of the full
            // type name, so the configuration does not need the namespace.
            if (!name.EndsWith(ServiceNameSuffix, StringComparison.Ordinal)) name += ServiceNameSuffix;
            s_activeServiceNames.Add(name);
            // Two entries can match the same service, for example its short and its long name. The
            // check keeps it from receiving each event twice.
            foreach (var (key, service) in s_services)
                if (key.EndsWith(name, StringComparison.Ordinal) && !s_activeServices.Contains(service))
                    s_activeServices.Add(service);
        }
    }

    // ---- Timed events ----

    public static void StartTimedEvent(string name, Dictionary<string, string>? parameters)
    {
        Guard.CallEach(s_services.Values, service => service.StartTimedEvent(name, parameters));
    }

    public static void EndTimedEvent(string name, Dictionary<string, string>? parameters)
    {
        Guard.CallEach(s_services.Values, service => service.EndTimedEvent(name, parameters));
    }

    // ---- User properties ----

    public static void SetUserProperty(string key, string? value)
    {
        s_userProperties.Set(Upper(key), value);
        UpdateUserProperties();
    }

    public static void SetUserProperty(string key, Func<string?>? value)
    {
        s_userProperties.Set(Upper(key), value);
        UpdateUserProperties();
    }

    public static void SetUserProperties(IDictionary properties)
    {
        foreach (DictionaryEntry entry in properties)
        {
            if (entry.Value is null) continue;
            var key = Upper(Analytics.UserProperties.TextOf(entry.Key));
            s_userProperties.Set(key, Analytics.UserProperties.TextOf(entry.Value));
        }
        // Sends once after the loop, because every update passes all properties to all services.
        UpdateUserProperties();
    }

    /// <summary>
    /// The case of the key does not matter, as keys are stored in upper case.
    /// </summary>
    public static string? GetUserProperty(string key) => s_userProperties.Get(Upper(key));

    public static void RemoveUserProperty(string key)
    {
        s_userProperties.Remove(Upper(key));
        Guard.CallEach(s_services.Values, service => service.RemoveUserProperty(Upper(key)));
    }

    public static void UpdateUserProperties()
    {
        Guard.CallEach(s_services.Values, static service =>
        {
            // The service has to receive the values first, because its own UpdateUserProperties
            // sends what was set before. With 3 services and 10 properties, one change leads to 30
            // calls of SetUserProperty.
            SendProperties(service);
            service.UpdateUserProperties();
        });
    }

    /// <summary>
    /// The key is passed on as written, not in upper case. A service that is added later does not
    /// receive this value.
    /// </summary>
    public static void AddUserProperty(string key, Dictionary<string, string>? parameters)
    {
        Guard.CallEach(s_activeServices, service => service.AddUserProperty(key, parameters));
    }

    public static void AppendUserProperty(string key, Dictionary<string, string>? parameters)
    {
        Guard.CallEach(s_activeServices, service => service.AppendUserProperty(key, parameters));
    }

    private static void SendProperties(TelemetryService service)
    {
        foreach (var (key, value) in s_userProperties.GetUserProperties())
            Guard.Run(() => service.SetUserProperty(Upper(key), value), service);
    }

    /// <summary>
    /// The invariant culture keeps keys equal on all devices: Turkish rules would turn the "i" of
    /// "id" into a dotted capital letter.
    /// </summary>
    private static string Upper(string key) => key.ToUpper(CultureInfo.InvariantCulture);
}
