using global::MessagePack;
using global::MessagePack.Formatters;

namespace Kestry.Serialization.MessagePack.Resolvers;

/// <summary>Stores engine types as arrays of their components.</summary>
/// <remarks>When reading, missing components are 0, and additional ones are skipped.</remarks>
internal sealed class EngineTypesResolver : IFormatterResolver
{
    public static readonly EngineTypesResolver Instance = new();

    private static readonly Dictionary<Type, object> s_formatters = new object[]
    {
        new Floats<Vector2>(2, (v, to) => v.CopyTo(to), f => new(f[0], f[1])),
        new Floats<Vector3>(3, (v, to) => v.CopyTo(to), f => new(f[0], f[1], f[2])),
        new Floats<Vector4>(4, (v, to) => v.CopyTo(to), f => new(f[0], f[1], f[2], f[3])),
        new Floats<Quaternion>(4, (q, to) => new Vector4(q.X, q.Y, q.Z, q.W).CopyTo(to), f => new(f[0], f[1], f[2], f[3])),
        new Floats<Color>(4, (c, to) => c.AsVector.CopyTo(to), f => new(f[0], f[1], f[2], f[3])),
        new Floats<Rect>(4, (r, to) => new Vector4(r.X, r.Y, r.Width, r.Height).CopyTo(to), f => new(f[0], f[1], f[2], f[3])),
        new Floats<CurveKey>(4, (k, to) => new Vector4(k.Time, k.Value, k.InTangent, k.OutTangent).CopyTo(to), f => new(f[0], f[1], f[2], f[3])),
        new Floats<AlphaKey>(2, (k, to) => new Vector2(k.Alpha, k.Time).CopyTo(to), f => new(f[0], f[1])),
        new Integers<Vector2Int>(2, (v, to) => (to[0], to[1]) = (v.X, v.Y), n => new(n[0], n[1])),
        new Integers<LayerMask>(1, (mask, to) => to[0] = mask.Bits, n => new(n[0])),
        new Integers<Vector3Int>(3, (v, to) => (to[0], to[1], to[2]) = (v.X, v.Y, v.Z), n => new(n[0], n[1], n[2])),
        new Integers<Color32>(4, (c, to) => (to[0], to[1], to[2], to[3]) = (c.R, c.G, c.B, c.A), n => checked(new((byte)n[0], (byte)n[1], (byte)n[2], (byte)n[3]))),
        new Pair<Box, Vector3, Vector3>(box => (box.Center, box.Size), (center, size) => new(center, size)),
        new Pair<ColorKey, Color, float>(key => (key.Color, key.Time), (color, time) => new(color, time))
    }.ToDictionary(formatter => formatter.GetType().GetGenericArguments()[0]);

    public IMessagePackFormatter<T>? GetFormatter<T>() =>
        s_formatters.GetValueOrDefault(typeof(T)) as IMessagePackFormatter<T>;

    internal delegate void Split<T, TPart>(T value, Span<TPart> into);
    internal delegate T Join<T, TPart>(ReadOnlySpan<TPart> from);

    internal abstract class Parts<T, TPart>(int size, Split<T, TPart> split, Join<T, TPart> join)
        : IMessagePackFormatter<T> where TPart : unmanaged
    {
        public void Serialize(ref MessagePackWriter writer, T value, MessagePackSerializerOptions options)
        {
            Span<TPart> parts = stackalloc TPart[4];
            split(value, parts);
            writer.WriteArrayHeader(size);
            for (int i = 0; i < size; i++) Write(ref writer, parts[i]);
        }

        public T Deserialize(ref MessagePackReader reader, MessagePackSerializerOptions options)
        {
            Span<TPart> parts = stackalloc TPart[4];
            parts.Clear();
            int count = ReadSize<T>(ref reader);
            for (int i = 0; i < count; i++)
                if (i < size) parts[i] = Read(ref reader);
                else reader.Skip();
            return join(parts);
        }

        protected abstract void Write(ref MessagePackWriter writer, TPart part);
        protected abstract TPart Read(ref MessagePackReader reader);
    }

    internal sealed class Floats<T>(int size, Split<T, float> split, Join<T, float> join)
        : Parts<T, float>(size, split, join)
    {
        protected override void Write(ref MessagePackWriter writer, float part) => writer.Write(part);
        protected override float Read(ref MessagePackReader reader) => reader.ReadSingle();
    }

    internal sealed class Integers<T>(int size, Split<T, int> split, Join<T, int> join)
        : Parts<T, int>(size, split, join)
    {
        protected override void Write(ref MessagePackWriter writer, int part) => writer.Write(part);
        protected override int Read(ref MessagePackReader reader) => reader.ReadInt32();
    }

    internal sealed class Pair<T, TFirst, TSecond>(Func<T, (TFirst, TSecond)> split, Func<TFirst, TSecond, T> join)
        : IMessagePackFormatter<T> where TFirst : struct where TSecond : struct
    {
        public void Serialize(ref MessagePackWriter writer, T value, MessagePackSerializerOptions options)
        {
            var (first, second) = split(value);
            writer.WriteArrayHeader(2);
            options.Resolver.GetFormatterWithVerify<TFirst>().Serialize(ref writer, first, options);
            options.Resolver.GetFormatterWithVerify<TSecond>().Serialize(ref writer, second, options);
        }

        public T Deserialize(ref MessagePackReader reader, MessagePackSerializerOptions options)
        {
            TFirst first = default;
            TSecond second = default;
            int count = ReadSize<T>(ref reader);
            for (int i = 0; i < count; i++)
                if (i == 0)
                    first = options.Resolver.GetFormatterWithVerify<TFirst>().Deserialize(ref reader, options);
                else if (i == 1)
                    second = options.Resolver.GetFormatterWithVerify<TSecond>().Deserialize(ref reader, options);
                else
                    reader.Skip();
            return join(first, second);
        }
    }

    private static int ReadSize<T>(ref MessagePackReader reader) =>
        reader.IsNil ? throw new InvalidOperationException($"A {typeof(T).Name} was expected, but the value is nil.") : reader.ReadArrayHeader();
}
