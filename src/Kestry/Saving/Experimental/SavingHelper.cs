using System.ComponentModel;
using System.Globalization;
using Kestry.Serialization;
using Kestry.Serialization.Json;

namespace Kestry.Saving.Experimental;

/// <summary>
/// For stores that hold only plain values: any other is kept as a text. Of a number, a day and the like that says all there is of it; a record becomes its
/// JSON in one line.
/// </summary>
public static class SavingHelper
{
    private static readonly ISerializer s_serializer = new JsonSerializer();

    public static bool IsValueTypeOrString(Type type) => type.IsValueType || type == typeof(string);

    public static string Serialize<T>(T value)
    {
        var text = Convert.ToBase64String(s_serializer.ToBytes(value));
        if (typeof(T) == typeof(object)) Deserialize<T>(text);           // it is asked for as a mere object, too: the text alone has to tell what it is
        return text;
    }

    public static T? Deserialize<T>(string value) => s_serializer.FromBytes<T>(Convert.FromBase64String(value));

    /// <param name="canHold">Whether the store takes it as it is.</param>
    internal static object ToStored<T>(T value, Predicate<object> canHold)
    {
        if (!IsPlain(KindOf<T>())) return Serialize(value);
        if (canHold(value!)) return value!;
        return value is DateTime day ? day.ToString("O", CultureInfo.InvariantCulture) : string.Create(CultureInfo.InvariantCulture, $"{value}");
    }

    internal static T? FromText<T>(string text)
    {
        var kind = KindOf<T>();
        if (!IsPlain(kind)) return Deserialize<T>(text);
        if (kind == typeof(DateTime)) return (T)(object)DateTime.Parse(text, CultureInfo.InvariantCulture, DateTimeStyles.RoundtripKind);
        return (T?)TypeDescriptor.GetConverter(kind).ConvertFromInvariantString(text);
    }

    /// <summary>A number that may be missing is kept as a number.</summary>
    internal static Type KindOf<T>() => Nullable.GetUnderlyingType(typeof(T)) ?? typeof(T);

    private static bool IsPlain(Type type) => Type.GetTypeCode(type) != TypeCode.Object || type == typeof(Guid) || type == typeof(TimeSpan);
}
