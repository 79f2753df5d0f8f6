using Kestry.Serialization.Json;

namespace Kestry.Configurations;

/// <summary>Changes values of a configuration if certain conditions are met, such as a date or a region.</summary>
public interface IFilter
{
    void Process(FilterableConfiguration configuration, object? data);
}

/// <summary>
/// A filter with a list of entries. If the conditions of an entry are met, its "Overrides" replace values of the
/// configuration.
/// </summary>
/// <remarks>If several entries override the same value, the last one takes precedence.</remarks>
public abstract class ConfigurationFilter : IFilter
{
    public class Keys
    {
        public virtual string Overrides => "Overrides";
    }

    private readonly Keys _filterKeys = new();

    public virtual Keys FilterKeys => _filterKeys;

    public virtual void Process(FilterableConfiguration configuration, object? data) =>
        configuration?.SetOverrides(GetOverrides(data as ArrayList));

    /// <summary>
    /// Has to read all conditions of the entry, even after one has failed: keys that are never read are reported as
    /// misspelt.
    /// </summary>
    protected abstract bool AreRequirementsMet(Hashtable entry);

    public virtual Hashtable GetOverrides(ArrayList? entries)
    {
        var overrides = new Hashtable();
        foreach (var entry in (entries ?? []).OfType<Hashtable>())
        {
            var values = entry[FilterKeys.Overrides] as Hashtable ?? [];
            if (!AreRequirementsMet(entry)) ReadKeyTracker.AddVariant(values);
            else foreach (DictionaryEntry pair in values)
                if (pair.Key is string { Length: > 0 }) overrides[pair.Key] = pair.Value;
        }
        return overrides;
    }
}

/// <summary>
/// A filter whose entries have two lists of conditions: one of the first list and all of the second must be met.
/// </summary>
/// <remarks>
/// If one of the lists is empty, only the other one counts. If both are empty, the entry has no effect.
/// </remarks>
public abstract class AnyAllFilter : ConfigurationFilter
{
    public abstract class AnyAllKeys : Keys
    {
        public abstract string AnyKey { get; }
        public abstract string AllKey { get; }
    }

    public abstract AnyAllKeys AnyAllFilterKeys { get; }
    public override Keys FilterKeys => AnyAllFilterKeys;

    protected abstract bool IsAnyValid(ArrayList array);
    protected abstract bool IsAllValid(ArrayList array);

    protected override bool AreRequirementsMet(Hashtable entry)
    {
        var any = entry[AnyAllFilterKeys.AnyKey] as ArrayList ?? [];
        var all = entry[AnyAllFilterKeys.AllKey] as ArrayList ?? [];
        return any.Count + all.Count > 0 && (any.Count == 0 || IsAnyValid(any)) && (all.Count == 0 || IsAllValid(all));
    }
}
