using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.Inventory.Configurations;

/// <summary>
/// Base class for the remote configurations of an inventory. Their keys can be changed, so that each inventory can have
/// its own configurations.
/// </summary>
public abstract class ItemDocument(string key) : FilterableConfiguration
{
    private string _key = key;

    public override string Key => _key;

    public void SetKey(string key)
    {
        ArgumentNullException.ThrowIfNull(key);
        _key = key;
    }

    /// <summary>Returns all objects in a list that have an ID, and logs a warning for all other entries.</summary>
    protected IEnumerable<Hashtable> TablesOf(JsonFile document, string list)
    {
        foreach (var entry in document.Values.GetValue<IList>(list) ?? Array.Empty<object>())
            if (entry is Hashtable table && table.GetValue<string>("ID") is { Length: > 0 }) yield return table;
            else LogSkipped($"an entry of \"{list}\" without an \"ID\"");
    }

    /// <summary>Reads the quantity of each item, and logs a warning for each invalid one.</summary>
    protected Dictionary<string, int>? CountsOf(Hashtable table, string name)
    {
        if (table.GetValue<Hashtable>(name) is not { } json) return null;
        var counts = new Dictionary<string, int>(json.Count);
        foreach (DictionaryEntry entry in json)
            if (json.GetValue(entry.Key, 0) is >= 1 and var count) counts[(string)entry.Key] = count;
            else LogSkipped($"the quantity {entry.Value ?? "null"} of \"{entry.Key}\" in \"{table["ID"]}\"");
        return counts;
    }

    protected void LogSkipped(string what) => Log.WarnOnce($"document \"{Key}\": {what} is ignored");
}

/// <summary>Remote configuration with the parameters that are passed to each item definition.</summary>
public sealed class ItemDefinitionsConfiguration() : ItemDocument("ItemDefinitions")
{
    private Data? _data;

    public IEnumerable<string> Ids => _data?.Parameters?.Keys ?? [];

    /// <summary>
    /// Passes the parameters of an item to its definition, and logs a warning for each parameter that the definition
    /// does not read.
    /// </summary>
    public void ApplyTo(IItemDefinition definition)
    {
        if (GetParameters(definition.ID!) is not Hashtable parameters) return;
        using var tracker = new ReadKeyTracker();
        Guard.Run(definition.SetParameters, parameters);
        var names = parameters.Keys.Cast<string>();
        Spelling.WarnAboutUnread($"document \"{Key}\": {definition.ID}", names, tracker.KeysReadFrom(parameters));
    }

    public IDictionary? GetParameters(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _data?.Parameters?.TryGetValue(id, out var parameters) == true ? parameters : null;
    }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        var parameters = document.Values.GetValue<Hashtable>(nameof(Data.Parameters));
        _data = new()
        {
            Parameters = parameters?.ToDictionary<string, Hashtable>(static entry => entry as Hashtable ?? [])
        };
    }

    [Known]
    public sealed class Data
    {
        /// <summary>The keys are item IDs. Each value contains the parameters of the item by name.</summary>
        public IDictionary<string, Hashtable>? Parameters { get; set; }
    }
}

public sealed class ItemExchangesConfiguration() : ItemDocument("ItemExchanges")
{
    private Data? _data;

    public IEnumerable<ItemExchange> All => _data?.Exchanges ?? [];

    public ItemExchange? GetExchange(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        var exchanges = _data?.Exchanges ?? [];
        return Array.Find(exchanges, exchange => string.Equals(exchange.ID, id, StringComparison.OrdinalIgnoreCase));
    }

    protected override void LoadFromJsonFile(JsonFile document) => _data = new()
    {
        Exchanges = [.. TablesOf(document, nameof(Data.Exchanges)).Select(Read).OfType<ItemExchange>()]
    };

    /// <summary>Returns null if any part is invalid.</summary>
    /// <remarks>With an incomplete exchange, players could pay for nothing, or get items without paying.</remarks>
    private ItemExchange? Read(Hashtable table)
    {
        var exchange = new ItemExchange
        {
            ID = table.GetValue<string>("ID"),
            Gain = CountsOf(table, "Gain"),
            Loss = CountsOf(table, "Loss")
        };
        // If both exist, another table can't be a misspelled "Gain" or "Loss".
        bool hasBoth = exchange is { Gain: not null, Loss: not null };
        // Keys that are never read are reported as misspelled. The loop below reads every key, so its reads are
        // recorded in a separate tracker and ignored.
        using var discardingTracker = new ReadKeyTracker();
        foreach (DictionaryEntry entry in table)
        {
            bool isValid = entry.Key switch
            {
                "Gain" => IsComplete(exchange.Gain, entry.Value),
                "Loss" => IsComplete(exchange.Loss, entry.Value),
                _ => hasBoth || entry.Value is not Hashtable
            };
            if (isValid) continue;
            LogSkipped($"exchange \"{exchange.ID}\" (invalid \"{entry.Key}\")");
            return null;
        }
        return exchange;

        static bool IsComplete(IDictionary<string, int>? read, object? json) =>
            json is null || json is Hashtable table && read?.Count == table.Count;
    }

    [Known]
    public sealed class Data
    {
        public ItemExchange[]? Exchanges { get; set; }
    }
}

public sealed class ItemPacksConfiguration() : ItemDocument("ItemPacks")
{
    private readonly OrderedDictionary<string, ItemPack> _packsByID = [];

    /// <summary>All packs in the order of the configuration.</summary>
    public IEnumerable<IItemPack> All => _packsByID.Values;

    public IItemPack? GetPack(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _packsByID.GetValueOrDefault(id);
    }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        _packsByID.Clear();
        foreach (var table in TablesOf(document, nameof(Data.Packs)))
        {
            var pack = new ItemPack { ID = table.GetValue<string>("ID"), Items = CountsOf(table, "Items") };
            if (!_packsByID.TryAdd(pack.ID!, pack)) LogSkipped($"a second pack \"{pack.ID}\"");
        }
    }

    [Known]
    public sealed class Data
    {
        public ItemPack[]? Packs { get; set; }
    }
}
