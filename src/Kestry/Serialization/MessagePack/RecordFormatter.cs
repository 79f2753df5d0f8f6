using System.Buffers;
using System.Runtime.CompilerServices;
using System.Text;
using global::MessagePack;
using global::MessagePack.Formatters;

namespace Kestry.Serialization.MessagePack;

/// <summary>
/// Writes a record as a map with all of its keys, always in the same order, and reads one in any order: unknown keys are passed over, absent
/// ones leave what the constructor set.
/// </summary>
public abstract class RecordFormatter<T> : IMessagePackFormatter<T?> where T : class, new()
{
    private readonly byte[][] stringByteKeys;
    private readonly Member[] members;

    protected RecordFormatter(params Member[] members)
    {
        this.members = members;
        stringByteKeys = [.. members.Select(member => Encoding.UTF8.GetBytes(member.Key))];
    }

    public void Serialize(ref MessagePackWriter writer, T? value, MessagePackSerializerOptions options)
    {
        if (value is null)
        {
            writer.WriteNil();
            return;
        }
        if (value.GetType() != typeof(T)) throw new InvalidDataException($"{value.GetType()} would come back as a mere {typeof(T)}");
        if (!RuntimeHelpers.TryEnsureSufficientExecutionStack()) throw new InvalidDataException($"one {typeof(T)} lies in the other without end");
        writer.WriteMapHeader(members.Length);
        for (int i = 0; i < members.Length; i++)
        {
            writer.WriteString(stringByteKeys[i]);
            members[i].Write(ref writer, value, options);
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
        // A large file comes in pieces, which may end within a key.
        var key = stored.IsSingleSegment ? stored.FirstSpan : stored.ToArray();
        for (int i = 0; i < stringByteKeys.Length; i++)
            if (key.SequenceEqual(stringByteKeys[i])) return members[i];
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

/// <summary>Records that are built from their values: these are collected first.</summary>
public abstract class BuiltRecordFormatter<TRecord, TValues>(RecordFormatter<TValues> values) : IMessagePackFormatter<TRecord?> where TRecord : class where TValues : class, new()
{
    public void Serialize(ref MessagePackWriter writer, TRecord? value, MessagePackSerializerOptions options) =>
        values.Serialize(ref writer, value is null ? null : TakeApart(value), options);

    public TRecord? Deserialize(ref MessagePackReader reader, MessagePackSerializerOptions options) =>
        values.Deserialize(ref reader, options) is { } read ? Build(read) : null;

    protected abstract TValues TakeApart(TRecord record);
    protected abstract TRecord Build(TValues values);
}
