using Kestry.Collections;
using Kestry.Inventory.Configurations;

namespace Kestry.Inventory;

public sealed class InventoryService : IInventoryService
{
    private readonly GenericKeyedCollection<string, ItemCollection> _collections =
        new(static collection => collection.ID, StringComparer.OrdinalIgnoreCase);
    private readonly GenericKeyedCollection<string, IItemDefinition> _definitions =
        new(static definition => definition.ID!, StringComparer.OrdinalIgnoreCase);
    private readonly InventoryConfiguration _configuration;
    private readonly IItemCatalogue? _catalogue;

    /// <param name="catalogue">Defines the items that have no definition class of their own.</param>
    public InventoryService(
        IEnumerable<IItemDefinition?> definitions,
        InventoryConfiguration configuration,
        IItemCatalogue? catalogue = null)
    {
        ArgumentNullException.ThrowIfNull(definitions);
        ArgumentNullException.ThrowIfNull(configuration);
        (_configuration, _catalogue) = (configuration, catalogue);
        foreach (var definition in definitions)
            if (definition is not null) _definitions.Add(definition);
        _configuration.ItemDefinitionsUpdated += ApplyParameters;
        _configuration.Load();
        ApplyParameters(_configuration);
        _configuration.ResponsesReceived += CheckNames;
        CheckNames();
    }

    private void ApplyParameters(InventoryConfiguration configuration)
    {
        foreach (var id in configuration.ItemIds)
            if (GetDefinition(id) is null) Guard.Run(Define, id);
        foreach (var definition in _definitions) configuration.ApplyTo(definition);
    }

    private void Define(string id)
    {
        if (_catalogue?.Define(id) is not { } definition) return;
        if (id.Equals(definition.ID, StringComparison.OrdinalIgnoreCase))
            _definitions.Add(definition);
        else
            Log.WarnOnce($"{_catalogue.GetType().Name} defines \"{id}\" with the ID \"{definition.ID}\"; the definition is ignored");
    }

    /// <summary>
    /// Warns about undefined items as soon as the configuration is loaded, not only when the player should receive
    /// them.
    /// </summary>
    private void CheckNames()
    {
        foreach (var id in _configuration.ItemIds.Except(_definitions.Select(static definition => definition.ID!)))
            _definitions.WarnAboutMissing(id, "document \"ItemDefinitions\"");
        foreach (var pack in Packs) Check(pack.Items, $"pack \"{pack.ID}\"");
        foreach (var exchange in _configuration.Exchanges)
        {
            Check(exchange.Gain, $"exchange \"{exchange.ID}\"");
            Check(exchange.Loss, $"exchange \"{exchange.ID}\"");
        }
    }

    private void Check(IDictionary<string, int>? items, string where)
    {
        foreach (var id in items?.Keys ?? [])
            if (GetDefinition(id) is null && GetPack(id) is null) _definitions.WarnAboutMissing(id, where);
    }

    // ---- Items, packs and exchanges ----

    public IItemDefinition? GetDefinition(string id) =>
        _definitions.TryGetValue(id, out var definition) ? definition : null;
    public IItemPack? GetPack(string id) => _configuration.GetPack(id);
    public IEnumerable<IItemPack> Packs => _configuration.Packs;

    public IItemExchange? GetExchange(string id)
    {
        var exchange = _configuration.GetExchange(id);
        exchange?.IsOffered = CanGive(exchange);
        // Callers may ask for an item exchange that does not exist, so only warn if its name is probably misspelled.
        if (exchange is null)
        {
            var hint = Spelling.Hint(id, _configuration.Exchanges.Select(static existing => existing.ID!));
            if (hint.Length > 0) Log.WarnOnce($"there is no exchange \"{id}\"{hint}");
        }
        return exchange;
    }

    public IItem? CreateItem(string id, int quantity)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (quantity < 0) throw new ArgumentException("The quantity must not be negative.", nameof(quantity));
        if (GetDefinition(id)?.Create() is not { } item) return null;
        item.Quantity = quantity;
        return item;
    }

    public void Redeem(ItemCollection collection, IItemPack pack) => ForEachItem(collection, pack, Give);
    public void Revoke(ItemCollection collection, IItemPack pack) => ForEachItem(collection, pack, Take);

    public void Exchange(ItemCollection collection, IItemExchange exchange)
    {
        ArgumentNullException.ThrowIfNull(collection);
        ArgumentNullException.ThrowIfNull(exchange);
        if (!CanGive(exchange))
        {
            Log.WarnOnce($"exchange \"{exchange.ID}\" is not carried out, because it gives an unknown item");
            return;
        }
        foreach (var (id, count) in exchange.Gain ?? new Dictionary<string, int>()) Give(collection, id, count);
        foreach (var (id, count) in exchange.Loss ?? new Dictionary<string, int>()) Take(collection, id, count);
    }

    private bool CanGive(IItemExchange exchange)
    {
        var gain = new ItemPack { ID = exchange.ID, Items = exchange.Gain };
        return ItemsOf(gain, []).All(item => GetDefinition(item.Key) is not null);
    }

    private void ForEachItem(ItemCollection collection, IItemPack pack, Action<ItemCollection, string, int> action)
    {
        ArgumentNullException.ThrowIfNull(collection);
        ArgumentNullException.ThrowIfNull(pack);
        foreach (var (id, count) in ItemsOf(pack, [])) action(collection, id, count);
    }

    /// <summary>Returns the items of a pack, and of all packs in it.</summary>
    /// <remarks>If a pack contains itself, the inner one is skipped.</remarks>
    private IEnumerable<KeyValuePair<string, int>> ItemsOf(IItemPack pack, HashSet<IItemPack> outerPacks)
    {
        if (!outerPacks.Add(pack))
        {
            Log.WarnOnce($"pack \"{pack.ID}\" contains itself");
            yield break;
        }
        foreach (var item in pack.Items ?? new Dictionary<string, int>())
            foreach (var content in GetPack(item.Key) is { } inner ? ItemsOf(inner, outerPacks) : [item])
                yield return content;
        outerPacks.Remove(pack);
    }

    private void Give(ItemCollection collection, string id, int count)
    {
        ArgumentOutOfRangeException.ThrowIfLessThan(count, 1);
        if (GetPack(id) is { } pack) Redeem(collection, pack);
        else if (GetDefinition(id) is not { } definition) Log.WarnOnce($"item \"{id}\" is not defined and cannot be given");
        else if (definition.IsInstanced)
            for (int i = 0; i < count; i++) collection.Add(definition.Create()!);
        else if (collection.Get(id) is { } existing) existing.Quantity += count;
        else collection.Add(CreateItem(id, count)!);
    }

    private void Take(ItemCollection collection, string id, int count)
    {
        ArgumentOutOfRangeException.ThrowIfLessThan(count, 1);
        if (GetPack(id) is { } pack) Revoke(collection, pack);
        else if (GetDefinition(id) is { IsInstanced: true })
        {
            while (count-- > 0 && collection.GetAll(id).Find(static item => item.Quantity > 0) is { } item)
                collection.Remove(item);
        }
        else if (collection.Get(id) is { } existing) existing.Quantity -= count;
    }

    // ---- Collections ----

    public ItemCollection GetCollection(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (_collections.TryGetValue(id, out var existing)) return existing;
        // Ignore upper and lower case, because the name of the file may differ from the ID.
        var names = ItemCollection.StoredIds()
            .Where(name => name.Equals(id, StringComparison.OrdinalIgnoreCase))
            .Prepend(id);
        var stored = names.Select(ItemCollection.Load).FirstOrDefault(static loaded => loaded is not null);
        var collection = stored ?? new ItemCollection(id);
        _collections.Add(collection);
        return collection;
    }

    public void Add(ItemCollection collection)
    {
        ArgumentNullException.ThrowIfNull(collection);
        if (!_collections.Contains(collection)) _collections.Add(collection);
    }

    public void Remove(ItemCollection collection)
    {
        ArgumentNullException.ThrowIfNull(collection);
        _collections.Remove(collection);
    }

    // ---- Custom item data ----

    public void AppendCustomItemDataAsync<TConfiguration, T>(Action? completed)
        where TConfiguration : CustomItemDataConfiguration<T> where T : class, ICustomItemData =>
        CustomItemDataConfiguration<T>.AppendCustomItemDataAsync<TConfiguration>(_definitions, completed);

    public void DetachCustomItemData<T>() where T : class, ICustomItemData =>
        CustomItemDataConfiguration<T>.DetachCustomItemData(_definitions);
}
