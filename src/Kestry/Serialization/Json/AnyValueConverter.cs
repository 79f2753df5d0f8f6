using System.Globalization;
using Newtonsoft.Json;
using Newtonsoft.Json.Serialization;

namespace Kestry.Serialization.Json;

/// <summary>
/// Where anything may stand, a value says what it is, unless its text does: whole numbers are taken for long ones, others for double ones, and a text that
/// looks like a day for a day.
/// </summary>
internal sealed class AnyValueConverter : JsonConverter
{
    public static readonly AnyValueConverter Instance = new();

    private const string Day = "yyyy-MM-dd'T'HH:mm:ss.FFFFFFFK";

    public override bool CanConvert(Type objectType) => true;

    public override void WriteJson(JsonWriter writer, object? value, Newtonsoft.Json.JsonSerializer serializer)
    {
        if (value is null || SaysWhatItIs(value) || RecordContracts.Instance.ResolveContract(value.GetType()) is not JsonPrimitiveContract)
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

    public override object? ReadJson(JsonReader reader, Type objectType, object? existingValue, Newtonsoft.Json.JsonSerializer serializer) =>
        reader.Value is string text && FindDay(text) is { } day ? day : serializer.Deserialize(reader, typeof(object));

    private static bool SaysWhatItIs(object value) => value switch
    {
        bool or long or DateTime or byte[] => true,
        double number => double.IsFinite(number),
        string text => FindDay(text) is null,
        _ => false
    };

    private static DateTime? FindDay(string text) =>
        DateTime.TryParseExact(text, Day, CultureInfo.InvariantCulture, DateTimeStyles.RoundtripKind, out var day) ? day : null;
}
