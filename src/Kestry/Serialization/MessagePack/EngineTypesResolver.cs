using global::MessagePack;
using global::MessagePack.Formatters;

namespace Kestry.Serialization.MessagePack.Resolvers;

/// <summary>The engine's values, as arrays of their parts. A shorter array leaves the missing parts 0, a longer one is cut.</summary>
internal sealed class EngineTypesResolver : IFormatterResolver
{
    public static readonly EngineTypesResolver Instance = new();

    private static readonly Dictionary<Type, object> formatters = new object[]
    {
        new Floats<Vector2>(2, (v, to) => v.CopyTo(to), f => new(f[0], f[1])),
        new Floats<Vector3>(3, (v, to) => v.CopyTo(to), f => new(f[0], f[1], f[2])),
        new Floats<Vector4>(4, (v, to) => v.CopyTo(to), f => new(f[0], f[1], f[2], f[3])),
        new Floats<Quaternion>(4, (q, to) => new Vector4(q.X, q.Y, q.Z, q.W).CopyTo(to), f => new(f[0], f[1], f[2], f[3])),
        new Floats<Color>(4, (c, to) => c.AsVector.CopyTo(to), f => new(f[0], f[1], f[2], f[3])),
        new Floats<Rect>(4, (r, to) => new Vector4(r.X, r.Y, r.Width, r.Height).CopyTo(to), f => new(f[0], f[1], f[2], f[3])),
        new BoxFormatter()
    }.ToDictionary(formatter => formatter.GetType() is { IsGenericType: true } generic ? generic.GetGenericArguments()[0] : typeof(Box));

    public IMessagePackFormatter<T>? GetFormatter<T>() => formatters.GetValueOrDefault(typeof(T)) as IMessagePackFormatter<T>;

    internal delegate void Split<T>(T value, Span<float> into);
    internal delegate T Join<T>(ReadOnlySpan<float> from);

    internal sealed class Floats<T>(int size, Split<T> split, Join<T> join) : IMessagePackFormatter<T>
    {
        public void Serialize(ref MessagePackWriter writer, T value, MessagePackSerializerOptions options)
        {
            Span<float> parts = stackalloc float[4];
            split(value, parts);
            writer.WriteArrayHeader(size);
            for (int i = 0; i < size; i++) writer.Write(parts[i]);
        }

        public T Deserialize(ref MessagePackReader reader, MessagePackSerializerOptions options)
        {
            if (reader.IsNil) throw new InvalidOperationException($"there is nil where a {typeof(T).Name} is expected");
            Span<float> parts = stackalloc float[4];
            parts.Clear();
            int count = reader.ReadArrayHeader();
            for (int i = 0; i < count; i++)
                if (i < size) parts[i] = reader.ReadSingle();
                else reader.Skip();
            return join(parts);
        }
    }

    internal sealed class BoxFormatter : IMessagePackFormatter<Box>
    {
        public void Serialize(ref MessagePackWriter writer, Box value, MessagePackSerializerOptions options)
        {
            var vectors = options.Resolver.GetFormatterWithVerify<Vector3>();
            writer.WriteArrayHeader(2);
            vectors.Serialize(ref writer, value.Center, options);
            vectors.Serialize(ref writer, value.Size, options);
        }

        public Box Deserialize(ref MessagePackReader reader, MessagePackSerializerOptions options)
        {
            if (reader.IsNil) throw new InvalidOperationException("there is nil where a Box is expected");
            var vectors = options.Resolver.GetFormatterWithVerify<Vector3>();
            Box box = default;
            int count = reader.ReadArrayHeader();
            for (int i = 0; i < count; i++)
                if (i == 0) box.Center = vectors.Deserialize(ref reader, options);
                else if (i == 1) box.Size = vectors.Deserialize(ref reader, options);
                else reader.Skip();
            return box;
        }
    }
}
