using Kestry.Debugging;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.Configurations;

/// <summary>A configuration that can have different values for certain dates, regions, save data or devices.</summary>
/// <remarks>
/// The block "Filters" of the JSON document contains values that replace the normal ones under certain conditions.
/// </remarks>
public abstract class FilterableConfiguration : DynamicConfiguration
{
    public const string RootJsonKey = "Filters", PriorityKey = "Priority", ContentKey = "Content";
    private const string LogTag = "FilterConfiguration";

    // The names of the filters come from a server, which must not be able to create objects of any other type.
    private static readonly Dictionary<string, Func<IFilter>> s_filters = new()
    {
        [typeof(DateTimeFilter).FullName!] = static () => new DateTimeFilter(),
        [typeof(OSVersionFilter).FullName!] = static () => new OSVersionFilter(),
        [typeof(RegionFilter).FullName!] = static () => new RegionFilter(),
        [typeof(SaveManagerFilter).FullName!] = static () => new SaveManagerFilter(),
        [typeof(InternalDeviceFilter).FullName!] = static () => new InternalDeviceFilter()
    };

    private readonly Hashtable _overrides = [];
    /// <summary>The JSON document as it was before the filters changed it.</summary>
    /// <remarks>Null if the document contains no filters.</remarks>
    private JsonFile? _unfiltered;

    protected override void OnEnabled()
    {
        base.OnEnabled();
        FilterStatusHandler.RegisterCallback(ReloadOverrides);
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        FilterStatusHandler.DeregisterCallback(ReloadOverrides);
    }

    private protected override string[] Blocks => [.. base.Blocks, RootJsonKey];

    protected override void Preprocess(JsonFile document)
    {
        _overrides.Clear();
        ProcessFilters(document, this);
        ApplyOverrides(document, _overrides);
    }

    public override bool Reload(JsonFile? document)
    {
        if (document is not { Values.Count: > 0 }) return true;
        var unfiltered = document.ContainsKey(RootJsonKey) ? document.Clone() : null;
        if (!base.Reload(document)) return false;
        _unfiltered = unfiltered;
        return true;
    }

    /// <summary>
    /// Checks again which filters of this configuration apply, such as those for a country, and reads all values again.
    /// </summary>
    public virtual void ReloadOverrides() => Reload(_unfiltered?.Clone());

    protected virtual void ApplyOverrides(JsonFile document, Hashtable overrides)
    {
        foreach (DictionaryEntry entry in overrides) document.Values[entry.Key] = entry.Value;
    }

    public void SetOverrides(Hashtable overrides)
    {
        foreach (DictionaryEntry entry in overrides) _overrides[entry.Key] = entry.Value;
    }

    /// <summary>If several filters set the same value, the one with the highest priority takes precedence.</summary>
    public static void ProcessFilters(JsonFile? document, FilterableConfiguration configuration)
    {
        if (document is null || GetRootObject<Hashtable>(document, RootJsonKey) is not { } filters) return;
        foreach (var name in ByPriority(filters, document.FileKey).Values)
        {
            var data = filters[name];
            if (data is Hashtable table && (data = table[ContentKey] as ArrayList) is null)
                Tracewell.LogErrorFormat(LogTag, "Incorrect format of filter 'Content' detected within JSON: {0}. Filter overrides will not be applied.", document.FileKey);
            else if (CreateInstance<IFilter>(name, typeof(FilterableConfiguration).Namespace) is { } filter)
                filter.Process(configuration, data);
            else
                Tracewell.LogErrorFormat(LogTag,
                    "The Filter Type '{0}' could not be found. This filter was requested by the json file '{1}'. You might have a spelling mistake in the filter name or an out of date module.", name, document.FileKey);
        }
    }

    /// <summary>Returns a value from the top level of a JSON document.</summary>
    /// <remarks>Null if the key does not exist, or if the value has another type.</remarks>
    public static T? GetRootObject<T>(JsonFile? document, string key) where T : class =>
        document is null ? null : document.Values.GetValue<T>(key);

    /// <summary>Creates a filter. If there is no such type, logs an error and returns null.</summary>
    public static T? CreateInstance<T>(string? typeName, string? typeNamespace) where T : class, IFilter
    {
        if (string.IsNullOrEmpty(typeName)) return null;
        var name = string.IsNullOrEmpty(typeNamespace) ? typeName : $"{typeNamespace}.{typeName}";
        if (s_filters.TryGetValue(name, out var create) && create() is T filter) return filter;
        Tracewell.LogExceptionFormat(LogTag, "Invalid filter type: \"{0}\".", name);
        return null;
    }

    // Sorts the names of the filters by priority, from the lowest number to the highest. Filters with higher numbers
    // take precedence.
    private static SortedList<int, string> ByPriority(Hashtable filters, string fileKey)
    {
        var ordered = new SortedList<int, string>();
        foreach (DictionaryEntry entry in filters)
        {
            if (entry is not { Key: string { Length: > 0 } name, Value: { } value }) continue;
            int priority = 0;
            if (value is Hashtable table) priority = table.GetValue(PriorityKey, 0);
            else
                Tracewell.LogWarningFormat(LogTag,
                    "Old format of filter detected for JSON: {0}. This may still work but filter priorities or content could be wrong when dealing with multiple filters.", fileKey);
            // If several filters have the same priority, the first one keeps it. Each of the others gets the next lower
            // priority that is still free.
            while (ordered.ContainsKey(priority)) priority--;
            ordered[priority] = name;
        }
        return ordered;
    }
}

/// <summary>Makes all configurations evaluate their filters again.</summary>
public static class FilterStatusHandler
{
    private static Action? s_onFiltersReloadRequired;

    static FilterStatusHandler() => Statics.Resetting += static () => s_onFiltersReloadRequired = null;

    public static void RegisterCallback(Action callback) =>
        s_onFiltersReloadRequired = s_onFiltersReloadRequired - callback + callback;
    public static void DeregisterCallback(Action callback) => s_onFiltersReloadRequired -= callback;
    public static void UpdateFilterStatuses() => Guard.Raise(s_onFiltersReloadRequired);
}
