using System.Buffers;
using System.Runtime.CompilerServices;
using System.Text;
using global::MessagePack;
using global::MessagePack.Formatters;

namespace Kestry.Serialization.MessagePack;

/// <summary>Writes an object as a map that contains all keys in a fixed order. Reads keys in any order.</summary>
/// <remarks>
/// When reading, skips unknown keys. If a key is missing, its member keeps the value that the constructor has set.
/// </remarks>
public abstract class RecordFormatter<T> : IMessagePackFormatter<T?> where T : class, new()
{
    private readonly byte[][] _keys;
    private readonly Member[] _members;

    protected RecordFormatter(params Member[] members)
    {
        _members = members;
        _keys = [.. members.Select(member => Encoding.UTF8.GetBytes(member.Key))];
    }

    public void Serialize(ref MessagePackWriter writer, T? value, MessagePackSerializerOptions options)
    {
        if (value is null)
        {
            writer.WriteNil();
            return;
        }
        if (value.GetType() != typeof(T))
            throw new InvalidDataException($"{value.GetType()} would be read back as its base type {typeof(T)}.");
        if (!RuntimeHelpers.TryEnsureSufficientExecutionStack())
            throw new InvalidDataException($"{typeof(T)} contains itself, or is nested too deeply.");
        writer.WriteMapHeader(_members.Length);
        for (int i = 0; i < _members.Length; i++)
        {
            writer.WriteString(_keys[i]);
            _members[i].Write(ref writer, value, options);
        }
    }

    public T? Deserialize(ref MessagePackReader reader, MessagePackSerializerOptions options)
    {
        if (reader.TryReadNil()) return null;
        options.Security.DepthStep(ref reader);
        int count = reader.ReadMapHeader();
        var record = new T();
        for (int i = 0; i < count; i++)
        {
            if (FindKey(ref reader) is { } member) member.Read(ref reader, record, options);
            else reader.Skip();
        }
        reader.Depth--;
        return record;
    }

    private Member? FindKey(ref MessagePackReader reader)
    {
        if (reader.ReadStringSequence() is not { } stored) return null;
        // Large files are read in segments, which can end within a key.
        var key = stored.IsSingleSegment ? stored.FirstSpan : stored.ToArray();
        for (int i = 0; i < _keys.Length; i++)
            if (key.SequenceEqual(_keys[i])) return _members[i];
        return null;
    }

    protected abstract class Member(string key)
    {
        public string Key { get; } = key;
        public abstract void Write(ref MessagePackWriter writer, T record, MessagePackSerializerOptions options);
        public abstract void Read(ref MessagePackReader reader, T record, MessagePackSerializerOptions options);
    }

    protected sealed class Member<TValue>(string key, Func<T, TValue> get, Action<T, TValue> set) : Member(key)
    {
        public override void Write(ref MessagePackWriter writer, T record, MessagePackSerializerOptions options) =>
            options.Resolver.GetFormatterWithVerify<TValue>().Serialize(ref writer, get(record), options);
        public override void Read(ref MessagePackReader reader, T record, MessagePackSerializerOptions options) =>
            set(record, options.Resolver.GetFormatterWithVerify<TValue>().Deserialize(ref reader, options));
    }
}

/// <summary>
/// Formats objects that cannot be changed after construction: reads all values first, then creates the object from
/// them.
/// </summary>
public abstract class ImmutableRecordFormatter<TRecord, TValues>(RecordFormatter<TValues> values)
    : IMessagePackFormatter<TRecord?> where TRecord : class where TValues : class, new()
{
    public void Serialize(ref MessagePackWriter writer, TRecord? value, MessagePackSerializerOptions options) =>
        values.Serialize(ref writer, value is null ? null : GetValues(value), options);

    public TRecord? Deserialize(ref MessagePackReader reader, MessagePackSerializerOptions options) =>
        values.Deserialize(ref reader, options) is { } read ? Build(read) : null;

    protected abstract TValues GetValues(TRecord record);
    protected abstract TRecord Build(TValues values);
}
