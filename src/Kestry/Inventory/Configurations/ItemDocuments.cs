using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.Inventory.Configurations;

/// <summary>A document about items, under a key that can be chosen.</summary>
public abstract class ItemDocument(string key) : FilterableConfiguration
{
    private string _key = key;

    public override string Key => _key;

    public void SetKey(string key)
    {
        ArgumentNullException.ThrowIfNull(key);
        _key = key;
    }

    /// <summary>The tables of a list, and a word on what else is in it.</summary>
    protected IEnumerable<Hashtable> TablesOf(JsonFile document, string list)
    {
        foreach (var entry in document.Values.GetValue<IList>(list) ?? Array.Empty<object>())
            if (entry is Hashtable table && table.GetValue<string>("ID") is { Length: > 0 }) yield return table;
            else LogSkipped($"an entry of \"{list}\" without an \"ID\"");
    }

    /// <summary>How many of each item.</summary>
    protected Dictionary<string, int>? CountsOf(Hashtable table, string name)
    {
        if (table.GetValue<Hashtable>(name) is not { } written) return null;
        var counts = new Dictionary<string, int>(written.Count);
        foreach (DictionaryEntry entry in written)
            if (written.GetValue(entry.Key, 0) is >= 1 and var count) counts[(string)entry.Key] = count;
            else LogSkipped($"{entry.Value ?? "no number"} of \"{entry.Key}\" in \"{table["ID"]}\"");
        return counts;
    }

    protected void LogSkipped(string what) => Log.WarnOnce($"document \"{Key}\": {what} is passed over");
}

/// <summary>What can be tuned about each item.</summary>
public sealed class ItemDefinitionsConfiguration() : ItemDocument("ItemDefinitions")
{
    private Data? _data;

    public IEnumerable<string> Ids => _data?.Parameters?.Keys ?? [];

    /// <summary>Hands an item what the document says of it, and tells what that has not asked for.</summary>
    public void ApplyTo(IItemDefinition definition)
    {
        if (GetParameters(definition.ID!) is not Hashtable parameters) return;
        using var reading = new ReadKeyTracker();
        Guard.Run(definition.SetParameters, parameters);
        Spelling.WarnAboutUnread($"document \"{Key}\": {definition.ID}", parameters.Keys.Cast<string>(), reading.KeysReadFrom(parameters));
    }

    public IDictionary? GetParameters(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _data?.Parameters?.TryGetValue(id, out var parameters) == true ? parameters : null;
    }

    protected override void LoadFromJsonFile(JsonFile document) =>
        _data = new() { Parameters = document.Values.GetValue<Hashtable>(nameof(Data.Parameters))?.ToDictionary<string, Hashtable>(static entry => entry as Hashtable ?? []) };

    [Known]
    public sealed class Data
    {
        /// <summary>By the id of the item.</summary>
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
        return Array.Find(_data?.Exchanges ?? [], exchange => string.Equals(exchange.ID, id, StringComparison.OrdinalIgnoreCase));
    }

    protected override void LoadFromJsonFile(JsonFile document) => _data = new()
    {
        Exchanges = [.. TablesOf(document, nameof(Data.Exchanges)).Select(Read).OfType<ItemExchange>()]
    };

    /// <summary>Null for one that is understood in part only: somebody would pay for nothing, or not at all.</summary>
    private ItemExchange? Read(Hashtable table)
    {
        var exchange = new ItemExchange { ID = table.GetValue<string>("ID"), Gain = CountsOf(table, "Gain"), Loss = CountsOf(table, "Loss") };
        bool hasBoth = exchange is { Gain: not null, Loss: not null };                // another table beside them is not one of them written wrong
        using var looking = new ReadKeyTracker();                   // what stands there under another name has not been read
        foreach (DictionaryEntry entry in table)
        {
            bool isClear = entry.Key switch
            {
                "Gain" => IsWhole(exchange.Gain, entry.Value),
                "Loss" => IsWhole(exchange.Loss, entry.Value),
                _ => hasBoth || entry.Value is not Hashtable
            };
            if (isClear) continue;
            LogSkipped($"\"{exchange.ID}\", whose \"{entry.Key}\" is not understood,");
            return null;
        }
        return exchange;

        static bool IsWhole(IDictionary<string, int>? read, object? written) => written is null || written is Hashtable table && read?.Count == table.Count;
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

    /// <summary>As they stand in the document.</summary>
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
