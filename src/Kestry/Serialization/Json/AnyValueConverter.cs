using System.Globalization;
using Newtonsoft.Json;
using Newtonsoft.Json.Serialization;

namespace Kestry.Serialization.Json;

/// <summary>
/// Converts the values of members and elements that are declared as <c>object</c>. Writes the type together with the
/// value.
/// </summary>
/// <remarks>
/// The type is omitted for values that are read correctly without it, such as long, double and DateTime.
/// </remarks>
internal sealed class AnyValueConverter : JsonConverter
{
    private const string DateFormat = "yyyy-MM-dd'T'HH:mm:ss.FFFFFFFK";
    public static readonly AnyValueConverter Instance = new();

    public override bool CanConvert(Type objectType) => true;

    public override void WriteJson(JsonWriter writer, object? value, Newtonsoft.Json.JsonSerializer serializer)
    {
        if (value is null || IsTypeImplied(value) || !IsPrimitive(value.GetType()))
        {
            serializer.Serialize(writer, value, typeof(object));
            return;
        }
        writer.WriteStartObject();
        writer.WritePropertyName("$type");
        writer.WriteValue(RecordTypes.NameOf(value.GetType()));
        writer.WritePropertyName("$value");
        serializer.Serialize(writer, value);
        writer.WriteEndObject();
    }

    public override object? ReadJson(
        JsonReader reader, Type objectType, object? existingValue, Newtonsoft.Json.JsonSerializer serializer)
    {
        if (reader.Value is string text && ParseDate(text) is { } date) return date;
        return serializer.Deserialize(reader, typeof(object));
    }

    private static bool IsPrimitive(Type type) =>
        RecordContracts.Instance.ResolveContract(type) is JsonPrimitiveContract;

    private static bool IsTypeImplied(object value) => value switch
    {
        bool or long or DateTime or byte[] => true,
        double number => double.IsFinite(number),
        string text => ParseDate(text) is null,
        _ => false
    };

    private static DateTime? ParseDate(string text)
    {
        const DateTimeStyles styles = DateTimeStyles.RoundtripKind;
        bool isDate = DateTime.TryParseExact(text, DateFormat, CultureInfo.InvariantCulture, styles, out var date);
        return isDate ? date : null;
    }
}
