using Newtonsoft.Json;

namespace Kestry.Serialization.Json;

/// <summary>Writes a dictionary as a list of key-value pairs.</summary>
/// <remarks>Used if the keys cannot be converted to text, which JSON requires for member names.</remarks>
internal sealed class PairsConverter<TKey, TValue> : JsonConverter where TKey : notnull
{
    public override bool CanConvert(Type objectType) => true;

    public override void WriteJson(JsonWriter writer, object? value, Newtonsoft.Json.JsonSerializer serializer) =>
        serializer.Serialize(writer, ((IEnumerable<KeyValuePair<TKey, TValue>>)value!).ToArray());

    public override object? ReadJson(
        JsonReader reader, Type objectType, object? existingValue, Newtonsoft.Json.JsonSerializer serializer)
    {
        if (serializer.Deserialize<KeyValuePair<TKey, TValue>[]>(reader) is not { } pairs) return null;
        var dictionary = objectType.IsInterface
            ? new Dictionary<TKey, TValue>()
            : (ICollection<KeyValuePair<TKey, TValue>>)Activator.CreateInstance(objectType)!;
        foreach (var pair in pairs) dictionary.Add(pair);
        return dictionary;
    }
}

internal static class PairsConverter
{
    public static JsonConverter For(Type key, Type value) =>
        (JsonConverter)Activator.CreateInstance(typeof(PairsConverter<,>).MakeGenericType(key, value))!;
}
