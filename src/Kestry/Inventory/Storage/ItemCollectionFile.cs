using global::MessagePack;
using Kestry.Serialization;
using Kestry.Serialization.MessagePack;
using MessagePackSerializer = Kestry.Serialization.MessagePack.MessagePackSerializer;

namespace Kestry.Inventory.Storage;

// A file contains the ID of the collection, then the class name and the data of each item.

/// <summary>
/// An item that this version of the app cannot read, because its class was removed or its data has changed.
/// </summary>
/// <remarks>
/// An unknown item is not added to the collection, but stays at the end of the file, so that a later version can read
/// it.
/// </remarks>
internal sealed record UnknownItem(string Class, StoredValue Record);

/// <summary>Writes a collection to a stream. The caller has to close the stream.</summary>
public sealed class ItemCollectionWriter : IDisposable
{
    private readonly ISerializer _serializer;
    private readonly Stream _stream;

    public ItemCollectionWriter(Stream stream) : this(stream, new MessagePackSerializer()) { }

    public ItemCollectionWriter(Stream stream, ISerializer serializer)
    {
        ArgumentNullException.ThrowIfNull(stream);
        ArgumentNullException.ThrowIfNull(serializer);
        (_stream, _serializer) = (stream, serializer);
    }

    public void Write(ItemCollection collection)
    {
        ArgumentNullException.ThrowIfNull(collection);
        if (!_stream.CanWrite) throw new InvalidOperationException("The stream cannot be written.");
        _serializer.WriteObject(_stream, collection.ID);
        foreach (var item in collection) Write(item);
        foreach (var item in collection.UnknownItems) Write(item);
    }

    private void Write(IItem item)
    {
        _serializer.WriteObject(_stream, RecordTypes.NameOf(item.GetType()));
        item.Write(_serializer, _stream);
    }

    private void Write(UnknownItem item)
    {
        _serializer.WriteObject(_stream, item.Class);
        _serializer.WriteObject(_stream, item.Record);
    }

    public void Dispose() { }

    /// <summary>Writes a collection on another thread.</summary>
    /// <remarks>The collection can be changed immediately afterwards, because its data is copied first.</remarks>
    public static void WriteToFile(string path, ItemCollection collection)
    {
        ArgumentNullException.ThrowIfNull(path);
        ArgumentNullException.ThrowIfNull(collection);
        var file = new MemoryStream();
        using var writer = new ItemCollectionWriter(file);
        writer._serializer.WriteObject(file, collection.ID);
        foreach (var item in collection) Append(item, file);
        foreach (var item in collection.UnknownItems) writer.Write(item);
        Scribe.Write(path, file.ToArray(), SafeFile.WriteWithBackup);
    }

    // Adds an item to the file. As a test, the written data is read back first: if this fails, the item is left out. If
    // data was lost, an error is logged.
    private static void Append(IItem item, Stream file)
    {
        var buffer = new MemoryStream();
        bool isReadable = false;
        Guard.Run(() =>
        {
            new ItemCollectionWriter(buffer, new MessagePackSerializer { ChecksRoundTrip = false }).Write(item);
            RoundTripCheck.Check(item, () =>
            {
                var read = ItemCollectionReader.ReadItem(buffer);
                isReadable = true;
                return read;
            });
            if (!ItemCollectionReader.IsOneRecord(buffer))
                throw new InvalidDataException($"{item.GetType()} writes more than one record. If this class is removed, the items after it cannot be read, because the end of its data is unknown.");
        });
        if (isReadable) buffer.WriteTo(file);
    }
}

public sealed class ItemCollectionReader : IDisposable
{
    private readonly ISerializer _serializer;
    private readonly Stream _stream;

    public ItemCollectionReader(Stream stream) : this(stream, new MessagePackSerializer()) { }

    public ItemCollectionReader(Stream stream, ISerializer serializer)
    {
        ArgumentNullException.ThrowIfNull(stream);
        ArgumentNullException.ThrowIfNull(serializer);
        (_stream, _serializer) = (stream, serializer);
    }

    public ItemCollection Read()
    {
        if (!_stream.CanRead) throw new InvalidOperationException("The stream cannot be read.");
        var id = _serializer.ReadObject<string>(_stream);
        var collection = new ItemCollection(id ?? throw new InvalidDataException("The collection has no ID."));
        while (_stream.Position < _stream.Length)
            if (_serializer.ReadObject<string>(_stream) is { } name) ReadItem(name, collection);
        return collection;
    }

    private void ReadItem(string name, ItemCollection collection)
    {
        long start = _stream.Position;
        try
        {
            collection.Add(ReadItem(name));
        }
        catch (Exception e)                                 // the class of the item can throw any type of exception
        {
            _stream.Position = start;
            collection.UnknownItems.Add(new(name, _serializer.ReadObject<StoredValue>(_stream)!));
            Log.WarnOnce($"\"{collection.ID}\" contains items that cannot be read ({name}: {e.GetBaseException().Message}); they are only kept in the file");
        }
    }

    private IItem ReadItem(string name)
    {
        if (RecordTypes.Find(name) is not { } type || !type.IsAssignableTo(typeof(IItem)))
            throw new InvalidDataException("unknown item class");
        var item = (IItem)Activator.CreateInstance(type)!;
        item.Read(_serializer, _stream);
        return item;
    }

    /// <summary>Throws an exception if the buffer contains more data than the item reads.</summary>
    internal static IItem ReadItem(MemoryStream buffer)
    {
        buffer.Position = 0;
        var reader = new ItemCollectionReader(buffer);
        var item = reader.ReadItem(reader._serializer.ReadObject<string>(buffer)!);
        return buffer.Position == buffer.Length ? item : throw new InvalidDataException("The item reads less data than it writes.");
    }

    /// <summary>Returns whether the item consists of its class name and exactly one record.</summary>
    /// <remarks>
    /// A version of the app without the item's class skips exactly one record. If there were more, the rest of the file
    /// would be misread.
    /// </remarks>
    internal static bool IsOneRecord(MemoryStream buffer)
    {
        var reader = new MessagePackReader(new(buffer.GetBuffer(), 0, (int)buffer.Length));
        reader.Skip();
        reader.Skip();
        return reader.End;
    }

    public void Dispose() { }

    /// <summary>Returns null if both the file and its backup are damaged.</summary>
    /// <remarks>Damaged files are renamed, not deleted.</remarks>
    public static ItemCollection? ReadFromFile(string path)
    {
        ArgumentNullException.ThrowIfNull(path);
        if (!SafeFile.Exists(path)) throw new FileNotFoundException($"The file {path} does not exist.", path);
        var id = Path.GetFileNameWithoutExtension(path);
        // Items can be unknown because their class was removed, or because the file is damaged. In the second case, the
        // backup contains all items and is used.
        return SafeFile.ReadWithBackup(path, ReadCollection, isWhole: static read => read.UnknownItems.Count == 0);

        ItemCollection? ReadCollection(byte[] bytes)
        {
            var collection = TryRead(bytes);
            return collection?.ID.Equals(id, StringComparison.OrdinalIgnoreCase) == true ? collection : null;
        }
    }

    private static ItemCollection? TryRead(byte[] bytes)
    {
        try
        {
            // The buffer must be publicly visible: otherwise, MessagePack copies the whole stream for each value.
            var stream = new MemoryStream(bytes, 0, bytes.Length, writable: false, publiclyVisible: true);
            using var reader = new ItemCollectionReader(stream);
            return reader.Read();
        }
        catch (Exception e)
            when (e is MessagePackSerializationException or InvalidDataException or EndOfStreamException)
        {
            return null;
        }
    }
}
