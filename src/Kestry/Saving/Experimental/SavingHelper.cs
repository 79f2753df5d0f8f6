using System.ComponentModel;
using System.Globalization;
using Kestry.Serialization;
using Kestry.Serialization.Json;

namespace Kestry.Saving.Experimental;

/// <summary>Converts values for storages that can only save simple types.</summary>
/// <remarks>
/// Numbers, dates and the like are saved as text without losing precision. Objects are serialized as JSON and encoded
/// in Base64.
/// </remarks>
public static class SavingHelper
{
    private static readonly ISerializer s_serializer = new JsonSerializer();

    public static bool IsValueTypeOrString(Type type) => type.IsValueType || type == typeof(string);

    public static string Serialize<T>(T value)
    {
        var text = Convert.ToBase64String(s_serializer.ToBytes(value));
        // Checks that the value can be loaded again: this throws if its type is not [Known].
        if (typeof(T) == typeof(object)) Deserialize<T>(text);
        return text;
    }

    public static T? Deserialize<T>(string value) => s_serializer.FromBytes<T>(Convert.FromBase64String(value));

    /// <param name="isSupported">Returns true if the store can save the value without conversion.</param>
    internal static object ToStored<T>(T value, Predicate<object> isSupported)
    {
        if (!IsSimple(StoredTypeOf<T>())) return Serialize(value);
        if (isSupported(value!)) return value!;
        if (value is DateTime date) return date.ToString("O", CultureInfo.InvariantCulture);
        return string.Create(CultureInfo.InvariantCulture, $"{value}");
    }

    /// <summary>Parses the text of a stored value.</summary>
    /// <remarks>Empty text means that there is no value, unless <typeparamref name="T"/> is string.</remarks>
    internal static T? ParseStored<T>(string text)
    {
        var type = StoredTypeOf<T>();
        if (text.Length == 0 && type != typeof(string)) return default;
        return IsSimple(type) ? (T?)ParseStored(type, text) : Deserialize<T>(text);
    }

    /// <summary>
    /// Also parses numbers and booleans that were saved as another type, because an earlier version of the app may have
    /// used that type.
    /// </summary>
    private static object? ParseStored(Type type, string text) => Type.GetTypeCode(type) switch
    {
        TypeCode.DateTime => DateTime.Parse(text, CultureInfo.InvariantCulture, DateTimeStyles.RoundtripKind),
        TypeCode.Boolean when !bool.TryParse(text, out _) => double.Parse(text, CultureInfo.InvariantCulture) != 0,
        >= TypeCode.SByte and <= TypeCode.UInt64 when !type.IsEnum =>
            Convert.ChangeType(ParseNumber(text), type, CultureInfo.InvariantCulture),
        _ => TypeDescriptor.GetConverter(type).ConvertFromInvariantString(text)
    };

    private static object ParseNumber(string text)
    {
        if (bool.TryParse(text, out bool flag)) return flag;
        return decimal.Parse(text, NumberStyles.Float, CultureInfo.InvariantCulture);
    }

    /// <summary>
    /// Returns the fallback and logs a warning if the saved value cannot be read, for example because an update has
    /// changed its type.
    /// </summary>
    /// <remarks>The unreadable value is not deleted.</remarks>
    internal static T? ReadIfPossible<T>(string key, Func<T?> read, T? fallback)
    {
        try
        {
            return read() ?? fallback;
        }
        catch (Exception e)                                 // corrupt data can cause any type of exception
        {
            Log.WarnOnce($"the saved value of \"{key}\" cannot be read and is ignored: {e.GetBaseException().Message}");
            return fallback;
        }
    }

    /// <summary>Nullable values are stored like values of the underlying type.</summary>
    private static Type StoredTypeOf<T>() => Nullable.GetUnderlyingType(typeof(T)) ?? typeof(T);

    private static bool IsSimple(Type type) =>
        Type.GetTypeCode(type) != TypeCode.Object || type == typeof(Guid) || type == typeof(TimeSpan);
}
