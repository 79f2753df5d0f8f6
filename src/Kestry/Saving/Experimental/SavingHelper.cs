using System.ComponentModel;
using System.Globalization;
using Kestry.Serialization;
using Kestry.Serialization.Json;

namespace Kestry.Saving.Experimental;

/// <summary>Records as one line of text, for stores that hold only plain values.</summary>
public static class SavingHelper
{
    private static readonly ISerializer s_serializer = new JsonSerializer();

    public static bool IsValueTypeOrString(Type type) => type.IsValueType || type == typeof(string);
    public static string Serialize<T>(T value)
    {
        var text = Convert.ToBase64String(s_serializer.ToBytes(value));
        if (typeof(T) == typeof(object)) Deserialize<T>(text);           // nobody will know better what it is
        return text;
    }

    public static T? Deserialize<T>(string value) => s_serializer.FromBytes<T>(Convert.FromBase64String(value));

    /// <summary>What a store keeps for a value: itself, if it is of a kind that the store can hold, or a text.</summary>
    internal static object ToStored<T>(T value, Predicate<object> canHold) =>
        !IsPlain(KindOf<T>()) ? Serialize(value)
        : canHold(value!) ? value!
        : value is DateTime time ? time.ToString("O", CultureInfo.InvariantCulture)
        : string.Create(CultureInfo.InvariantCulture, $"{value}");

    internal static T? FromText<T>(string text)
    {
        var kind = KindOf<T>();
        return !IsPlain(kind) ? Deserialize<T>(text)
            : (T?)(kind == typeof(DateTime) ? DateTime.Parse(text, CultureInfo.InvariantCulture, DateTimeStyles.RoundtripKind) : TypeDescriptor.GetConverter(kind).ConvertFromInvariantString(text));
    }

    /// <summary>A number that may be missing is kept as a number.</summary>
    internal static Type KindOf<T>() => Nullable.GetUnderlyingType(typeof(T)) ?? typeof(T);

    // All that such a value holds stands in its text. Any other is a record.
    private static bool IsPlain(Type type) => Type.GetTypeCode(type) != TypeCode.Object || type == typeof(Guid) || type == typeof(TimeSpan);
}
