using System.Globalization;

namespace Kestry.Extensions;

public static class IDictionaryExtensions
{
    /// <summary>
    /// Reads a value from an untyped dictionary, such as parsed JSON. Returns the default if the value is missing or
    /// cannot be converted.
    /// </summary>
    /// <remarks>
    /// Numbers, booleans and strings are converted into each other where possible, also inside lists and dictionaries.
    /// </remarks>
    public static T? GetValue<T>(this IDictionary self, object key, T? defaultValue = default)
    {
        ArgumentNullException.ThrowIfNull(self);
        return self.Contains(key) && TryConvert(self[key], out T? value) ? value : defaultValue;
    }

    /// <summary>Returns false if the value cannot be converted.</summary>
    internal static bool TryConvert<T>(object? value, out T? converted)
    {
        try
        {
            converted = (T?)Convert(value, typeof(T));
            return true;
        }
        catch (Exception e) when (e is InvalidCastException or FormatException or OverflowException
            or ArgumentException or NullReferenceException or IndexOutOfRangeException)
        {
            converted = default;
            return false;
        }
    }

    public static T[]? GetArray<T>(this IDictionary self, object key, T[]? defaultValue = null)
    {
        ArgumentNullException.ThrowIfNull(self);
        return self.GetValue<IList>(key) is { } list ? [.. list.Cast<T>()] : defaultValue;
    }

    public static void AddRange<TKey, TValue>(
        this IDictionary<TKey, TValue> self,
        IEnumerable<KeyValuePair<TKey, TValue>> values,
        bool overwriteExisting)
    {
        ArgumentNullException.ThrowIfNull(self);
        ArgumentNullException.ThrowIfNull(values);
        foreach (var (key, value) in values)
        {
            if (key is null) continue;
            if (!overwriteExisting && self.ContainsKey(key))
                throw new ArgumentException($"An element with the same key already exists in the Dictionary<TKey, TValue>: {key}");
            self[key] = value;
        }
    }

    private static object? Convert(object? value, Type type)
    {
        if (type.IsEnum) return ToEnum(value, type);
        if (value is null)
        {
            bool allowsNull = !type.IsValueType || Nullable.GetUnderlyingType(type) is not null;
            return allowsNull ? null : throw new InvalidCastException();
        }
        if (type.IsInstanceOfType(value)) return value;
        if (value is ArrayList list) return ToList(list, type);
        if (value is Hashtable table) return ToTable(table, type);
        var valueType = Nullable.GetUnderlyingType(type) ?? type;
        var converted = System.Convert.ChangeType(value, valueType, CultureInfo.InvariantCulture);
        if (converted is float.PositiveInfinity or float.NegativeInfinity) throw new OverflowException();
        if (converted is double.PositiveInfinity or double.NegativeInfinity) throw new OverflowException();
        return converted;
    }

    private static IList ToList(ArrayList list, Type type)
    {
        var elementType = type.GetElementType() ?? type.GetGenericArguments()[0];
        var result = Array.CreateInstance(elementType, list.Count);
        for (int i = 0; i < result.Length; i++) result.SetValue(Convert(list[i], elementType), i);
        if (type.IsArray) return result;
        return (IList)Activator.CreateInstance(typeof(List<>).MakeGenericType(elementType), result)!;
    }

    private static IDictionary ToTable(Hashtable table, Type type)
    {
        var typeArguments = type.GetGenericArguments();
        var result = (IDictionary)Activator.CreateInstance(typeof(Dictionary<,>).MakeGenericType(typeArguments))!;
        foreach (DictionaryEntry entry in table)
            result[Convert(entry.Key, typeArguments[0])!] = Convert(entry.Value, typeArguments[1]);
        return result;
    }

    // A number is not the value of the enum member, but its index in Enum.GetValues, which sorts by value, with
    // negative values at the end.
    private static object ToEnum(object? value, Type type)
    {
        if (value is string name) return Enum.Parse(type, name);
        return Enum.GetValues(type).GetValue((int)Convert(value, typeof(int))!)!;
    }
}

public static class HashtableExtensions
{
    public static Dictionary<TKey, TValue> ToDictionary<TKey, TValue>(
        this IDictionary hashtable, Func<object?, TValue> valueConverter)
        where TKey : notnull
    {
        ArgumentNullException.ThrowIfNull(hashtable);
        var typed = new Dictionary<TKey, TValue>(hashtable.Count);
        foreach (DictionaryEntry entry in hashtable) typed.Add((TKey)entry.Key, valueConverter(entry.Value));
        return typed;
    }
}

public static class ArrayListExtensions
{
    public static List<T?> ToList<T>(this IList arrayList)
    {
        var typed = new List<T?>(arrayList.Count);
        foreach (var element in arrayList) typed.Add((T?)element);
        return typed;
    }
}
