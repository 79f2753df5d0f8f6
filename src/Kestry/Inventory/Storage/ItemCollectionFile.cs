using global::MessagePack;
using Kestry.Serialization;
using Kestry.Serialization.MessagePack;
using MessagePackSerializer = Kestry.Serialization.MessagePack.MessagePackSerializer;

namespace Kestry.Inventory.Storage;

// A collection's file is its id, then the class and the record of each item. One that this version of the app does not understand, as its class is gone or its
// record has become another one, is no item of the collection. It stays in the file, behind the others, for the day on which somebody understands it again.

/// <summary>An item that nobody understands, as it lies in the file.</summary>
internal sealed record UnknownItem(string Class, StoredValue Record);

/// <summary>Writes a collection to a stream that somebody else closes.</summary>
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
        if (!_stream.CanWrite) throw new InvalidOperationException("nothing can be written to the stream");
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

    /// <summary>
    /// As it is now; it may change while that is written. An item that would not come back whole is told, and one that nobody could read is left out.
    /// </summary>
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

    private static void Append(IItem item, Stream file)
    {
        var written = new MemoryStream();
        bool canBeRead = false;
        Guard.Run(() =>
        {
            new ItemCollectionWriter(written, new MessagePackSerializer { ReadsBack = false }).Write(item);
            RoundTripCheck.Check(item, () =>
            {
                var read = ItemCollectionReader.ReadItem(written);
                canBeRead = true;
                return read;
            });
            if (!ItemCollectionReader.IsOneRecord(written)) throw new InvalidDataException($"{item.GetType()} writes more than its record: without that class nobody could tell where it ends, and all behind it would be lost");
        });
        if (canBeRead) written.WriteTo(file);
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
        if (!_stream.CanRead) throw new InvalidOperationException("nothing can be read from the stream");
        var collection = new ItemCollection(_serializer.ReadObject<string>(_stream) ?? throw new InvalidDataException("a collection without an id"));
        while (_stream.Position < _stream.Length)
            if (_serializer.ReadObject<string>(_stream) is { } name) ReadItem(name, collection);
        return collection;
    }

    private void ReadItem(string name, ItemCollection into)
    {
        long start = _stream.Position;
        try
        {
            into.Add(ReadItem(name));
        }
        catch (Exception e)                                 // whatever it is that its class stumbles over
        {
            _stream.Position = start;
            into.UnknownItems.Add(new(name, _serializer.ReadObject<StoredValue>(_stream)!));
            Log.WarnOnce($"\"{into.ID}\" has items that nobody understands ({name}: {e.GetBaseException().Message}); they are kept in its file");
        }
    }

    private IItem ReadItem(string name)
    {
        if (RecordTypes.Find(name) is not { } type || !type.IsAssignableTo(typeof(IItem))) throw new InvalidDataException("no such item is known");
        var item = (IItem)Activator.CreateInstance(type)!;
        item.Read(_serializer, _stream);
        return item;
    }

    /// <summary>The only one that was written there.</summary>
    internal static IItem ReadItem(MemoryStream written)
    {
        written.Position = 0;
        var reader = new ItemCollectionReader(written);
        var item = reader.ReadItem(reader._serializer.ReadObject<string>(written)!);
        return written.Position == written.Length ? item : throw new InvalidDataException("it reads less than it writes");
    }

    /// <summary>Whether a single record follows the name of its class: whoever does not know the class passes over no more than that.</summary>
    internal static bool IsOneRecord(MemoryStream written)
    {
        var reader = new MessagePackReader(new(written.GetBuffer(), 0, (int)written.Length));
        reader.Skip();
        reader.Skip();
        return reader.End;
    }

    public void Dispose() { }

    /// <summary>Null when it is damaged, and its copy as well; both are kept aside.</summary>
    public static ItemCollection? ReadFromFile(string path)
    {
        ArgumentNullException.ThrowIfNull(path);
        if (!SafeFile.Exists(path)) throw new FileNotFoundException($"there is no file {path}", path);
        var id = Path.GetFileNameWithoutExtension(path);
        // Nobody understands an item whose class is gone, nor one that is spoilt: that one's copy is whole.
        return SafeFile.ReadWithBackup(path, bytes => Understand(bytes) is { } read && read.ID.Equals(id, StringComparison.OrdinalIgnoreCase) ? read : null, isWhole: static read => read.UnknownItems.Count == 0);
    }

    private static ItemCollection? Understand(byte[] bytes)
    {
        try
        {
            // A stream that shows its bytes is read value by value; any other one would be copied for each of them.
            using var reader = new ItemCollectionReader(new MemoryStream(bytes, 0, bytes.Length, writable: false, publiclyVisible: true));
            return reader.Read();
        }
        catch (Exception e) when (e is MessagePackSerializationException or InvalidDataException or EndOfStreamException)
        {
            return null;
        }
    }
}
