using Newtonsoft.Json;

namespace Kestry.Serialization.Json;

/// <summary>A table whose keys are records, as a list of pairs: names of members can't hold them.</summary>
internal sealed class PairsConverter<TKey, TValue> : JsonConverter where TKey : notnull
{
    public override bool CanConvert(Type objectType) => true;

    public override void WriteJson(JsonWriter writer, object? value, Newtonsoft.Json.JsonSerializer serializer) =>
        serializer.Serialize(writer, ((IEnumerable<KeyValuePair<TKey, TValue>>)value!).ToArray());

    public override object? ReadJson(JsonReader reader, Type objectType, object? existingValue, Newtonsoft.Json.JsonSerializer serializer)
    {
        if (serializer.Deserialize<KeyValuePair<TKey, TValue>[]>(reader) is not { } pairs) return null;
        var table = objectType.IsInterface ? new Dictionary<TKey, TValue>() : (ICollection<KeyValuePair<TKey, TValue>>)Activator.CreateInstance(objectType)!;
        foreach (var pair in pairs) table.Add(pair);
        return table;
    }
}

internal static class PairsConverter
{
    public static JsonConverter For(Type key, Type value) => (JsonConverter)Activator.CreateInstance(typeof(PairsConverter<,>).MakeGenericType(key, value))!;
}
