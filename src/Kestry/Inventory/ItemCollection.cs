using Kestry.Collections;
using Kestry.Inventory.Storage;

namespace Kestry.Inventory;

/// <summary>
/// Items in the order in which they came. Each lies there once and counts its units; one whose last unit is taken stays, so that it finds its place
/// again. Whoever changes a collection saves it.
/// </summary>
public sealed class ItemCollection : ICollection<IItem>
{
    private const string Ending = ".bin";

    private readonly GenericKeyedCollection<(string, string), IItem> _items = new(KeyOf);
    private readonly string _id;

    public event Action<ItemCollection, IItem>? ItemAdded;
    public event Action<ItemCollection, IItem>? ItemRemoved;
    /// <summary>The number of its units has changed.</summary>
    public event Action<ItemCollection, IItem>? ItemUpdated;

    public ItemCollection(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        _id = id;
    }

    public string ID => _id;
    public int Count => _items.Count;
    /// <summary>Whether each change is refused.</summary>
    public bool IsReadOnly { get; set; }
    /// <summary>They lie in its file, and nowhere else.</summary>
    internal List<UnknownItem> UnknownItems { get; } = [];

    // ---- Giving and taking ----

    /// <summary>
    /// One more unit of what is here already, however many the given item has; else the item itself. Several come by
    /// <see cref="IInventoryService.Redeem"/>, or by <see cref="TransferFrom"/>.
    /// </summary>
    public void Add(IItem item)
    {
        EnsureWritable();
        ArgumentNullException.ThrowIfNull(item);
        if (Held(item) is { } held)
        {
            if (held != item && item.Quantity > 1) Log.WarnOnce($"\"{_id}\" has a \"{item.ID}\" already, and gets one more of the {item.Quantity} that were added: a pack gives them all");
            held.Quantity++;
            Guard.Raise(ItemUpdated, this, item);
        }
        else if (!_items.Contains(item)) Append(item);
    }

    /// <summary>Takes one unit. False when there is none.</summary>
    public bool Remove(IItem item)
    {
        EnsureWritable();
        ArgumentNullException.ThrowIfNull(item);
        if (Held(item) is not { Quantity: >= 1 } held) return false;
        held.Quantity--;
        Guard.Raise(ItemUpdated, this, item);
        return true;
    }

    /// <param name="purge">The whole item, with all of its units.</param>
    public bool Remove(IItem item, bool purge)
    {
        if (!purge) return Remove(item);
        EnsureWritable();
        ArgumentNullException.ThrowIfNull(item);
        if (Held(item) is not { } held) return false;
        _items.Remove(held);
        Guard.Raise(ItemRemoved, this, held);
        return true;
    }

    public void Clear()
    {
        EnsureWritable();
        _items.Clear();
        UnknownItems.Clear();
    }

    /// <summary>All items of an id.</summary>
    public void Clear(string id)
    {
        EnsureWritable();
        foreach (var item in Enumerable.Reverse(GetAll(id)))
            if (_items.Remove(item)) Guard.Raise(ItemRemoved, this, item);
    }

    /// <summary>Hands over units of an item that lies here; nothing when it does not.</summary>
    public void TransferTo(ItemCollection other, IItem item, int count)
    {
        ArgumentNullException.ThrowIfNull(other);
        ArgumentNullException.ThrowIfNull(item);
        ArgumentOutOfRangeException.ThrowIfNegative(count);
        EnsureWritable();
        other.EnsureWritable();                             // before anything is taken out that could not be put there
        if (!_items.Contains(item)) return;
        var given = item;
        if (count < item.Quantity)
        {
            given = item.Clone();
            given.Quantity = count;
            for (int i = 0; i < count; i++) Remove(item);
        }
        else Remove(item, purge: true);
        other.Receive(given);
    }

    public void TransferFrom(ItemCollection other, IItem item, int count)
    {
        ArgumentNullException.ThrowIfNull(other);
        other.TransferTo(this, item, count);
    }

    private void Receive(IItem given)
    {
        if (Held(given) is not { } held)
        {
            Append(given);
            return;
        }
        held.Quantity += given.Quantity;
        Guard.Raise(ItemUpdated, this, held);
    }

    private void Append(IItem item)
    {
        _items.Add(item);
        Guard.Raise(ItemAdded, this, item);
    }

    // ---- Looking ----

    public IItem? Get(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        foreach (var item in _items)
            if (IsOf(item, id)) return item;
        return null;
    }

    public IItem? Get(string itemID, string? instanceID)
    {
        ArgumentNullException.ThrowIfNull(itemID);
        return GetWhere(item => IsOf(item, itemID) && string.Equals(item.InstanceID, instanceID, StringComparison.OrdinalIgnoreCase));
    }

    public List<IItem> GetAll(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return GetAllWhere(item => IsOf(item, id));
    }

    public IItem? GetWhere(Predicate<IItem> predicate)
    {
        ArgumentNullException.ThrowIfNull(predicate);
        foreach (var item in _items)
            if (predicate(item)) return item;
        return null;
    }

    public List<IItem> GetAllWhere(Predicate<IItem> predicate)
    {
        ArgumentNullException.ThrowIfNull(predicate);
        return [.. _items.Where(item => predicate(item))];
    }

    public List<IItem> GetNewItems() => GetAllWhere(static item => item.IsNew);

    /// <summary>All units of an id.</summary>
    public int GetQuantity(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _items.Sum(item => IsOf(item, id) ? item.Quantity : 0);
    }

    /// <summary>Whether this very object lies here.</summary>
    public bool Contains(IItem item) => _items.Contains(item);

    public void CopyTo(IItem[] array, int arrayIndex)
    {
        ArgumentNullException.ThrowIfNull(array);
        ArgumentOutOfRangeException.ThrowIfNegative(arrayIndex);
        if (array.Length - arrayIndex < _items.Count) throw new ArgumentException("there is too little room", nameof(arrayIndex));
        _items.CopyTo(array, arrayIndex);
    }

    public IEnumerator<IItem> GetEnumerator() => _items.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    private IItem? Held(IItem item) => _items.TryGetValue(KeyOf(item), out var held) ? held : null;
    private static (string, string) KeyOf(IItem item) => (item.ID ?? "", item.InstanceID ?? "");
    private static bool IsOf(IItem item, string id) => string.Equals(item.ID, id, StringComparison.OrdinalIgnoreCase);

    private void EnsureWritable()
    {
        if (IsReadOnly) throw new NotSupportedException($"collection \"{_id}\" cannot be changed");
    }

    // ---- Its file ----

    /// <summary>Null when it was never saved, or nothing of it can be read.</summary>
    public static ItemCollection? Load(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return GetFilePath(id) is { Length: > 0 } path && SafeFile.Exists(path) ? ItemCollectionReader.ReadFromFile(path) : null;
    }

    public static void Save(ItemCollection collection)
    {
        ArgumentNullException.ThrowIfNull(collection);
        if (GetFilePath(collection.ID) is { Length: > 0 } path) ItemCollectionWriter.WriteToFile(path, collection);
        else if (collection.ID.Length > 0) Log.WarnOnce($"\"{collection.ID}\" is no name for a collection: it is not saved");
    }

    public static void Delete(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (GetFilePath(id) is { Length: > 0 } path) Scribe.Delete(path);
    }

    /// <summary>Ids come from documents, too: one that is no plain name has no file, so that none lies outside its folder.</summary>
    public static string GetFilePath(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return id.Length > 0 && id.All(static c => char.IsLetterOrDigit(c) || c is '_' or '-' or ' ') ? Path.Combine(Folder, id + Ending) : "";
    }

    public static IEnumerable<string> StoredIds() => Directory.Exists(Folder) ? Directory.GetFiles(Folder, "*" + Ending).Select(static file => Path.GetFileNameWithoutExtension(file)) : [];

    private static string Folder => Path.Combine(App.PersistentFolder, "Inventory");
}
