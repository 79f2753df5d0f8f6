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

    /// <summary>A value of the top level. One of another kind becomes it where that makes sense; else it is named in the log, and the default counts.</summary>
    public static T? Read<T>(this JsonFile document, string key, T? defaultValue)
    {
        if (!document.ContainsKey(key)) return defaultValue;
        var given = document.Values[key];
        if (IDictionaryExtensions.TryConvert(given, out T? value))
        {
            if (IsRounded(given, typeof(T))) Tell($"{Mistake<T>(given)}; it is rounded");
            return value;
        }
        Tell(DescribeMismatch(given, defaultValue));
        return defaultValue;

        void Tell(string mistake) => Log.WarnOnce($"document \"{document.FileKey}\": \"{key}\" {mistake}");
    }

    /// <summary>By value, at every depth but for the hashes that the server adds.</summary>
    public static bool IsEqualByValue(this JsonFile? a, JsonFile? b)
    {
        using var comparing = new ReadKeyTracker();                 // what it asks for has not been read
        return ReferenceEquals(a, b) || a is not null && b is not null && AreEqual(a.Values, b.Values);
    }

    public static JsonFile Clone(this JsonFile document)
    {
        ArgumentNullException.ThrowIfNull(document);
        var copy = Resources.Create<JsonFile>();
        copy.FileKey = document.FileKey;
        copy.Values = (Hashtable)CopyOf(document.Values)!;
        return copy;
    }

    /// <summary>For people to read.</summary>
    public static void WriteFile(this JsonFile document, string path)
    {
        ArgumentNullException.ThrowIfNull(document);
        ArgumentNullException.ThrowIfNull(path);
        if (path.Length == 0 || document.Values.Count == 0) return;
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        File.WriteAllText(path, KestryJson.JSONEncode(document.Values, humanReadable: true));
    }

    /// <summary>For a message, behind the name of a value that does not fit.</summary>
    internal static string DescribeMismatch<T>(object? value, T? kept) =>
        $"{Mistake<T>(value)}; it stays {(kept is null or ICollection ? "as it was" : KestryJson.JSONEncode(kept) ?? kept.ToString())}";

    private static string Mistake<T>(object? value) => $"is {KestryJson.JSONEncode(value)} and should be {KindOf(typeof(T))}";

    private static string KindOf(Type type) => Type.GetTypeCode(Nullable.GetUnderlyingType(type) ?? type) switch
    {
        _ when type.IsEnum => $"one of {string.Join(", ", Enum.GetNames(type))}",
        TypeCode.Boolean => "true or false",
        TypeCode.Single or TypeCode.Double or TypeCode.Decimal => "a number",
        >= TypeCode.SByte and <= TypeCode.UInt64 => "a whole number",
        TypeCode.String => "a text",
        _ when !type.IsAssignableTo(typeof(IEnumerable)) => type.Name,
        _ => (type.IsAssignableTo(typeof(IDictionary)) ? "a table" : "a list") + (ElementOf(type) is { } each ? $", each {KindOf(each)}" : "")
    };

    private static Type? ElementOf(Type type) => type.GetElementType() ?? type.GetGenericArguments().LastOrDefault();

    /// <summary>It has digits behind the point where a whole number is wanted.</summary>
    private static bool IsRounded(object? value, Type type) => value switch
    {
        double number => number % 1 != 0 && Type.GetTypeCode(Nullable.GetUnderlyingType(type) ?? type) is >= TypeCode.SByte and <= TypeCode.UInt64,
        ArrayList list => ElementOf(type) is { } each && list.Cast<object?>().Any(one => IsRounded(one, each)),
        _ => false
    };

    private static bool AreEqual(object? a, object? b) => (a, b) switch
    {
        (Hashtable x, Hashtable y) => AreEqual(x, y),
        (ArrayList x, ArrayList y) => x.Count == y.Count && Enumerable.Range(0, x.Count).All(i => AreEqual(x[i], y[i])),
        _ => Equals(a, b)
    };

    private static bool AreEqual(Hashtable a, Hashtable b) => ReferenceEquals(a, b) || Has(a, b) && Has(b, a) && Members(a).All(key => AreEqual(a[key], b[key]));

    private static bool Has(Hashtable all, Hashtable of) => Members(of).All(all.ContainsKey);
    private static IEnumerable<object> Members(Hashtable table) => table.Keys.Cast<object>().Where(static key => key is not DataServerClient.HashKey);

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
