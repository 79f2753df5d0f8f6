using System.Globalization;
using Kestry.Serialization;
using Kestry.Serialization.Json;

namespace Kestry.Saving.Experimental;

/// <summary>Records as one line of text, for stores that hold only plain values.</summary>
public static class SavingHelper
{
    private static readonly ISerializer s_serializer = new JsonSerializer();

    public static bool IsValueTypeOrString(Type type) => type.IsValueType || type == typeof(string);
    public static string Serialize<T>(T value) => Convert.ToBase64String(s_serializer.ToBytes(value));
    public static T? Deserialize<T>(string value) => s_serializer.FromBytes<T>(Convert.FromBase64String(value));

    /// <summary>What a store keeps for a value that is no number, truth or text.</summary>
    internal static string ToText<T>(T value) => IsValueTypeOrString(typeof(T)) ? string.Create(CultureInfo.CurrentCulture, $"{value}") : Serialize(value);

    internal static T? FromText<T>(string text) =>
        typeof(T).IsEnum ? (T)Enum.Parse(typeof(T), text) : IsValueTypeOrString(typeof(T)) ? (T)Convert.ChangeType(text, typeof(T), CultureInfo.CurrentCulture) : Deserialize<T>(text);
}
