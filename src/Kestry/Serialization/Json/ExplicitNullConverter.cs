using Newtonsoft.Json;

namespace Kestry.Serialization.Json;

/// <summary>Distinguishes between a saved null and a value that is missing in the file.</summary>
internal sealed class ExplicitNullConverter : JsonConverter
{
    public static readonly ExplicitNullConverter Instance = new();

    public static bool IsExplicitNull(object? read) => read == Instance;

    public override bool CanWrite => false;
    public override bool CanConvert(Type objectType) => true;

    public override object? ReadJson(
        JsonReader reader, Type objectType, object? existingValue, Newtonsoft.Json.JsonSerializer serializer) =>
        reader.TokenType == JsonToken.Null ? this : serializer.Deserialize(reader, objectType);

    public override void WriteJson(JsonWriter writer, object? value, Newtonsoft.Json.JsonSerializer serializer) =>
        throw new NotSupportedException();
}
