using Kestry.Collections;
using Kestry.Inventory.Storage;

namespace Kestry.Inventory;

/// <summary>
/// A list of items with their quantities, in the order in which they were added. An item keeps its position even if its
/// quantity drops to 0. Changes are only saved by <see cref="Save"/>.
/// </summary>
public sealed class ItemCollection : ICollection<IItem>
{
    private const string FileExtension = ".bin";

    private readonly GenericKeyedCollection<(string, string), IItem> _items = new(KeyOf);
    private readonly string _id;

    public ItemCollection(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        _id = id;
    }

    public event Action<ItemCollection, IItem>? ItemAdded;
    public event Action<ItemCollection, IItem>? ItemRemoved;
    /// <summary>Raised when the quantity of an item has changed, even if it is 0 now.</summary>
    /// <remarks>
    /// After Add and Remove, the event contains the item that was passed to them. The item in the collection can have a
    /// different quantity.
    /// </remarks>
    public event Action<ItemCollection, IItem>? ItemUpdated;

    public string ID => _id;
    public int Count => _items.Count;
    /// <summary>If true, each change throws an exception.</summary>
    public bool IsReadOnly { get; set; }
    /// <summary>Items that this version of the app cannot read.</summary>
    /// <remarks>They are not part of the collection, and only kept in its file.</remarks>
    internal List<UnknownItem> UnknownItems { get; } = [];

    // ---- Adding and removing ----

    /// <summary>
    /// Adds an item. If the collection already contains it, the existing item's quantity increases by one.
    /// </summary>
    /// <remarks>
    /// The quantity of the new item is then ignored. To add several units, use <see cref="IInventoryService.Redeem"/>
    /// or <see cref="TransferFrom"/>.
    /// </remarks>
    public void Add(IItem item)
    {
        EnsureWritable();
        ArgumentNullException.ThrowIfNull(item);
        if (Find(item) is { } existing)
        {
            if (existing != item && item.Quantity > 1)
                Log.WarnOnce($"\"{_id}\" already contains \"{item.ID}\", and gets only one of the {item.Quantity} added units; use a pack to add all of them");
            existing.Quantity++;
            Guard.Raise(ItemUpdated, this, item);
        }
        else if (!_items.Contains(item)) Append(item);
    }

    /// <summary>Removes one unit. Returns false if there is none.</summary>
    public bool Remove(IItem item)
    {
        EnsureWritable();
        ArgumentNullException.ThrowIfNull(item);
        if (Find(item) is not { Quantity: >= 1 } existing) return false;
        existing.Quantity--;
        Guard.Raise(ItemUpdated, this, item);
        return true;
    }

    /// <param name="purge">True to remove the item completely, false to reduce its quantity by 1.</param>
    public bool Remove(IItem item, bool purge)
    {
        if (!purge) return Remove(item);
        EnsureWritable();
        ArgumentNullException.ThrowIfNull(item);
        if (Find(item) is not { } existing) return false;
        _items.Remove(existing);
        Guard.Raise(ItemRemoved, this, existing);
        return true;
    }

    public void Clear()
    {
        EnsureWritable();
        _items.Clear();
        UnknownItems.Clear();
    }

    /// <summary>Removes all items with this ID, and raises <see cref="ItemRemoved"/> for each of them.</summary>
    public void Clear(string id)
    {
        EnsureWritable();
        foreach (var item in Enumerable.Reverse(GetAll(id)))
            if (_items.Remove(item)) Guard.Raise(ItemRemoved, this, item);
    }

    /// <summary>Moves units of an item to another collection.</summary>
    /// <remarks>Does nothing if this collection does not contain the item.</remarks>
    public void TransferTo(ItemCollection other, IItem item, int count)
    {
        ArgumentNullException.ThrowIfNull(other);
        ArgumentNullException.ThrowIfNull(item);
        ArgumentOutOfRangeException.ThrowIfNegative(count);
        EnsureWritable();
        // If this throws an exception, nothing has been removed from this collection yet.
        other.EnsureWritable();
        if (!_items.Contains(item)) return;
        var moved = item;
        if (count < item.Quantity)
        {
            moved = item.Clone();
            moved.Quantity = count;
            for (int i = 0; i < count; i++) Remove(item);
        }
        else Remove(item, purge: true);
        other.Receive(moved);
    }

    public void TransferFrom(ItemCollection other, IItem item, int count)
    {
        ArgumentNullException.ThrowIfNull(other);
        other.TransferTo(this, item, count);
    }

    private void Receive(IItem moved)
    {
        if (Find(moved) is not { } existing)
        {
            Append(moved);
            return;
        }
        existing.Quantity += moved.Quantity;
        Guard.Raise(ItemUpdated, this, existing);
    }

    private void Append(IItem item)
    {
        _items.Add(item);
        Guard.Raise(ItemAdded, this, item);
    }

    // ---- Queries ----

    public IItem? Get(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        foreach (var item in _items)
            if (HasId(item, id)) return item;
        return null;
    }

    public IItem? Get(string itemID, string? instanceID)
    {
        ArgumentNullException.ThrowIfNull(itemID);
        return GetWhere(IsRequested);

        bool IsRequested(IItem item) =>
            HasId(item, itemID) && string.Equals(item.InstanceID, instanceID, StringComparison.OrdinalIgnoreCase);
    }

    public List<IItem> GetAll(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return GetAllWhere(item => HasId(item, id));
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

    /// <summary>Returns the total quantity of all items with this ID.</summary>
    public int GetQuantity(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _items.Sum(item => HasId(item, id) ? item.Quantity : 0);
    }

    /// <summary>Returns true only for the object that the collection contains, and not for an equal one.</summary>
    public bool Contains(IItem item) => _items.Contains(item);

    public void CopyTo(IItem[] array, int arrayIndex)
    {
        ArgumentNullException.ThrowIfNull(array);
        ArgumentOutOfRangeException.ThrowIfNegative(arrayIndex);
        if (array.Length - arrayIndex < _items.Count)
            throw new ArgumentException("The array is too small.", nameof(arrayIndex));
        _items.CopyTo(array, arrayIndex);
    }

    public IEnumerator<IItem> GetEnumerator() => _items.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    private IItem? Find(IItem item) => _items.TryGetValue(KeyOf(item), out var existing) ? existing : null;
    private static (string, string) KeyOf(IItem item) => (item.ID ?? "", item.InstanceID ?? "");
    private static bool HasId(IItem item, string id) => string.Equals(item.ID, id, StringComparison.OrdinalIgnoreCase);

    private void EnsureWritable()
    {
        if (IsReadOnly) throw new NotSupportedException($"The collection \"{_id}\" is read-only.");
    }

    // ---- Files ----

    /// <summary>Returns null if the collection was never saved, or if its file cannot be read.</summary>
    public static ItemCollection? Load(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        var path = GetFilePath(id);
        return path.Length > 0 && SafeFile.Exists(path) ? ItemCollectionReader.ReadFromFile(path) : null;
    }

    public static void Save(ItemCollection collection)
    {
        ArgumentNullException.ThrowIfNull(collection);
        if (GetFilePath(collection.ID) is { Length: > 0 } path)
            ItemCollectionWriter.WriteToFile(path, collection);
        else if (collection.ID.Length > 0)
            Log.WarnOnce($"collection \"{collection.ID}\" is not saved: its ID must consist of letters, digits, spaces, hyphens and underscores");
    }

    public static void Delete(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (GetFilePath(id) is { Length: > 0 } path) Scribe.Delete(path);
    }

    /// <summary>
    /// Returns an empty string if the ID contains anything but letters, digits, spaces, hyphens and underscores.
    /// </summary>
    /// <remarks>IDs can be defined by remote configurations, and must not lead to files outside the folder.</remarks>
    public static string GetFilePath(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        bool isValid = id.Length > 0 && id.All(static c => char.IsLetterOrDigit(c) || c is '_' or '-' or ' ');
        return isValid ? Path.Combine(Folder, id + FileExtension) : "";
    }

    public static IEnumerable<string> StoredIds()
    {
        if (!Directory.Exists(Folder)) return [];
        var files = Directory.GetFiles(Folder, "*" + FileExtension);
        return files.Select(static file => Path.GetFileNameWithoutExtension(file));
    }

    private static string Folder => Path.Combine(App.PersistentFolder, "Inventory");
}
