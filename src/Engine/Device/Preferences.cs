using System.Globalization;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Small settings that last: whole numbers, numbers and texts by key. They are written soon after a change.
/// </summary>
public static class Preferences
{
    private static readonly (string Name, Type Type, Func<JsonElement, object> Understand)[] parts =
    [
        ("Whole", typeof(int), static value => value.GetInt32()),
        ("Numbers", typeof(float), static value => value.ValueKind == JsonValueKind.String ? float.Parse(value.GetString()!, CultureInfo.InvariantCulture) : value.GetSingle()),       // "NaN"
        ("Texts", typeof(string), static value => value.GetString()!)
    ];
    private static Dictionary<string, object>? values;
    private static bool isRefused;

    /// <summary>The default also when the entry is of another type.</summary>
    public static int GetInt(string key, int otherwise = 0) => Values.GetValueOrDefault(key) is int value ? value : otherwise;
    public static float GetFloat(string key, float otherwise = 0) => Values.GetValueOrDefault(key) is float value ? value : otherwise;
    public static string GetText(string key, string otherwise = "") => Values.GetValueOrDefault(key) as string ?? otherwise;

    public static bool Has(string key) => Values.ContainsKey(key);
    /// <summary>Of whatever type it is; null when there is none.</summary>
    public static object? Get(string key) => Values.GetValueOrDefault(key);

    public static void Set(string key, object value)
    {
        if (value is not (int or float or string)) throw new ArgumentException($"\"{key}\": a preference is an int, a float or a text, not a {value.GetType().Name}");
        if (Values.TryGetValue(key, out var old) && old.Equals(value)) return;
        Values[key] = value;
        HaveChanged = true;
    }

    public static void Delete(string key)
    {
        HaveChanged |= Values.Remove(key);
    }

    public static void DeleteAll()
    {
        Values.Clear();
        HaveChanged = true;
    }

    internal static bool HaveChanged { get; private set; }

    /// <summary>Before whatever the <see cref="Scribe"/> is told after this.</summary>
    public static void Save()
    {
        if (!HaveChanged || isRefused) return;
        HaveChanged = false;
        using var written = new MemoryStream();
        using (var json = new Utf8JsonWriter(written, new() { Indented = true }))
        {
            json.WriteStartObject();
            foreach (var (name, type, _) in parts)
            {
                json.WriteStartObject(name);
                foreach (var (key, value) in Values.Where(entry => type.IsInstanceOfType(entry.Value)).OrderBy(static entry => entry.Key, StringComparer.Ordinal))
                    if (value is int whole) json.WriteNumber(key, whole);
                    else if (value is float number && float.IsFinite(number)) json.WriteNumber(key, number);
                    else json.WriteString(key, Convert.ToString(value, CultureInfo.InvariantCulture));
                json.WriteEndObject();
            }
            json.WriteEndObject();
        }
        Scribe.Write(File, written.ToArray(), SafeFile.WriteWithBackup);
    }

    /// <summary>They will be read anew.</summary>
    internal static void Forget() => (values, HaveChanged, isRefused) = (null, false, false);

    private static string File => Path.Combine(App.PersistentFolder, "Preferences.json");

    private static Dictionary<string, object> Values => values ??= Read();

    private static Dictionary<string, object> Read()
    {
        try
        {
            return SafeFile.ReadWithBackup(File, Parse) ?? [];
        }
        catch (IOException e)
        {
            Log.Error($"{e.Message}; the preferences begin anew and are not saved until the next start");
            isRefused = true;
            return [];
        }
    }

    /// <remarks>The very first pictures need them, and a serializer takes longer to begin than all of this.</remarks>
    private static Dictionary<string, object>? Parse(byte[] bytes)
    {
        try
        {
            using var document = JsonDocument.Parse(bytes, Blueprint.Options);
            var read = new Dictionary<string, object>();
            foreach (var (name, _, understand) in parts)
                foreach (var entry in document.RootElement.GetProperty(name).EnumerateObject()) read[entry.Name] = understand(entry.Value);
            return read;
        }
        catch (Exception e) when (e is JsonException or KeyNotFoundException or InvalidOperationException or FormatException)
        {
            return null;
        }
    }
}
