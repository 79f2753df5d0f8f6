using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.Configurations;

/// <summary>Reads, compares and copies documents.</summary>
public static class JsonFileExtensions
{
    public static JsonFile ReadFile(string? path)
    {
        var document = Resources.Create<JsonFile>();
        document.Initialize(path);
        return document;
    }

    /// <summary>Reads a value of the top level, and converts it if possible.</summary>
    /// <remarks>Otherwise logs a warning and returns the default.</remarks>
    public static T? Read<T>(this JsonFile document, string key, T? defaultValue)
    {
        if (!document.ContainsKey(key)) return defaultValue;
        var rawValue = document.Values[key];
        if (IDictionaryExtensions.TryConvert(rawValue, out T? value))
        {
            if (IsRounded(rawValue, typeof(T))) Warn($"{DescribeExpectation<T>(rawValue)}; it is rounded");
            return value;
        }
        Warn(DescribeMismatch(rawValue, defaultValue));
        return defaultValue;

        void Warn(string problem) => Log.WarnOnce($"document \"{document.FileKey}\": \"{key}\" {problem}");
    }

    /// <summary>Compares all values on all levels, except for the hashes that the server adds.</summary>
    public static bool IsEqualByValue(this JsonFile? a, JsonFile? b)
    {
        // Keys that no code reads are reported as misspelt. The comparison reads all keys, so it uses its own tracker,
        // and they do not count as read.
        using var comparing = new ReadKeyTracker();
        return ReferenceEquals(a, b) || a is not null && b is not null && AreEqual(a.Values, b.Values);
    }

    public static JsonFile Clone(this JsonFile document)
    {
        ArgumentNullException.ThrowIfNull(document);
        var copy = Resources.Create<JsonFile>();
        copy.FileKey = document.FileKey;
        copy.IsPackaged = document.IsPackaged;
        copy.Values = (Hashtable)CopyOf(document.Values)!;
        return copy;
    }

    /// <summary>Writes the document with line breaks and indentation.</summary>
    public static void WriteFile(this JsonFile document, string path)
    {
        ArgumentNullException.ThrowIfNull(document);
        ArgumentNullException.ThrowIfNull(path);
        if (path.Length == 0 || document.Values.Count == 0) return;
        Directory.CreateDirectory(Path.GetDirectoryName(Path.GetFullPath(path))!);
        File.WriteAllText(path, KestryJson.JSONEncode(document.Values, humanReadable: true));
    }

    /// <summary>Returns the end of a log message about a value of the wrong type.</summary>
    /// <remarks>The caller puts the name of the value in front of it.</remarks>
    internal static string DescribeMismatch<T>(object? value, T? kept)
    {
        var keptText = kept is null or ICollection ? "as it was" : KestryJson.JSONEncode(kept) ?? kept.ToString();
        return $"{DescribeExpectation<T>(value)}; it stays {keptText}";
    }

    private static string DescribeExpectation<T>(object? value) =>
        $"is {KestryJson.JSONEncode(value)} and should be {DescribeType(typeof(T))}";

    private static string DescribeType(Type type) => Type.GetTypeCode(Nullable.GetUnderlyingType(type) ?? type) switch
    {
        _ when type.IsEnum => $"one of {string.Join(", ", Enum.GetNames(type))}",
        TypeCode.Boolean => "true or false",
        TypeCode.Single or TypeCode.Double or TypeCode.Decimal => "a number",
        >= TypeCode.SByte and <= TypeCode.UInt64 => "a whole number",
        TypeCode.String => "a text",
        _ when !type.IsAssignableTo(typeof(IEnumerable)) => type.Name,
        _ => (type.IsAssignableTo(typeof(IDictionary)) ? "a table" : "a list") + DescribeElements(type)
    };

    private static string DescribeElements(Type type) =>
        ElementTypeOf(type) is { } elementType ? $", each {DescribeType(elementType)}" : "";

    private static Type? ElementTypeOf(Type type) =>
        type.GetElementType() ?? type.GetGenericArguments().LastOrDefault();

    /// <summary>Whether a value has to be rounded because an integer is expected.</summary>
    /// <remarks>For a list, whether this applies to any of its elements.</remarks>
    private static bool IsRounded(object? value, Type type) => value switch
    {
        double number => number % 1 != 0 && IsInteger(Nullable.GetUnderlyingType(type) ?? type),
        ArrayList list => ElementTypeOf(type) is { } elementType
            && list.Cast<object?>().Any(element => IsRounded(element, elementType)),
        _ => false
    };

    private static bool IsInteger(Type type) =>
        Type.GetTypeCode(type) is >= TypeCode.SByte and <= TypeCode.UInt64;

    private static bool AreEqual(object? a, object? b) => (a, b) switch
    {
        (Hashtable x, Hashtable y) => AreEqual(x, y),
        (ArrayList x, ArrayList y) => x.Count == y.Count && Enumerable.Range(0, x.Count).All(i => AreEqual(x[i], y[i])),
        _ => Equals(a, b)
    };

    private static bool AreEqual(Hashtable a, Hashtable b)
    {
        if (ReferenceEquals(a, b)) return true;
        return HasAllKeys(a, b) && HasAllKeys(b, a) && KeysOf(a).All(key => AreEqual(a[key], b[key]));
    }

    private static bool HasAllKeys(Hashtable table, Hashtable other) => KeysOf(other).All(table.ContainsKey);
    private static IEnumerable<object> KeysOf(Hashtable table) =>
        table.Keys.Cast<object>().Where(static key => key is not DataServerClient.HashKey);

    private static object? CopyOf(object? value)
    {
        switch (value)
        {
            case Hashtable table:
                var copy = new OrderedTable();
                foreach (DictionaryEntry entry in table) copy[entry.Key] = CopyOf(entry.Value);
                return copy;
            case ArrayList list: return new ArrayList(list.Cast<object?>().Select(CopyOf).ToArray());
            default: return value;
        }
    }
}
