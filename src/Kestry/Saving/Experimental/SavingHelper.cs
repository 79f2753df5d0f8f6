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

    /// <summary>Of whatever a store has; no text at all is no value.</summary>
    internal static T? FromText<T>(string text)
    {
        var kind = KindOf<T>();
        if (text.Length == 0 && kind != typeof(string)) return default;
        return IsPlain(kind) ? (T?)FromText(kind, text) : Deserialize<T>(text);
    }

    /// <summary>An earlier version of the app may have kept it as another kind of number.</summary>
    private static object? FromText(Type kind, string text) => Type.GetTypeCode(kind) switch
    {
        TypeCode.DateTime => DateTime.Parse(text, CultureInfo.InvariantCulture, DateTimeStyles.RoundtripKind),
        TypeCode.Boolean when !bool.TryParse(text, out _) => double.Parse(text, CultureInfo.InvariantCulture) != 0,
        >= TypeCode.SByte and <= TypeCode.UInt64 when !kind.IsEnum =>
            Convert.ChangeType(bool.TryParse(text, out bool truth) ? truth : decimal.Parse(text, NumberStyles.Float, CultureInfo.InvariantCulture), kind, CultureInfo.InvariantCulture),
        _ => TypeDescriptor.GetConverter(kind).ConvertFromInvariantString(text)
    };

    /// <summary>
    /// What nobody can read today, as after an update that has made something else of it, is told and does not count. It stays where it is until somebody saves.
    /// </summary>
    internal static T? ReadIfPossible<T>(string key, Func<T?> read, T? otherwise)
    {
        try
        {
            return read() ?? otherwise;
        }
        catch (Exception e)                                 // whatever it is that a reader stumbles over in there
        {
            Log.WarnOnce($"what is saved as \"{key}\" cannot be read: {e.GetBaseException().Message}; it does not count");
            return otherwise;
        }
    }

    /// <summary>A number that may be missing is kept as a number.</summary>
    private static Type KindOf<T>() => Nullable.GetUnderlyingType(typeof(T)) ?? typeof(T);

    private static bool IsPlain(Type type) => Type.GetTypeCode(type) != TypeCode.Object || type == typeof(Guid) || type == typeof(TimeSpan);
}
