using System.Globalization;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Persistent settings by key: integers, floats and strings. They are saved shortly after a change.
/// </summary>
public static class Preferences
{
    private static readonly (string Name, Type Type, Func<JsonElement, object> Parse)[] s_sections =
    [
        ("Whole", typeof(int), static value => value.GetInt32()),
        ("Numbers", typeof(float), static value => value.ValueKind == JsonValueKind.String ? float.Parse(value.GetString()!, CultureInfo.InvariantCulture) : value.GetSingle()),       // "NaN" and infinities are stored as strings
        ("Texts", typeof(string), static value => value.GetString()!)
    ];
    private static Dictionary<string, object>? s_values;
    private static bool s_isUnreadable;

    /// <summary>Returns the default value if the key has no entry, or if its entry has another type.</summary>
    public static int GetInt(string key, int defaultValue = 0) =>
        Values.GetValueOrDefault(key) is int value ? value : defaultValue;
    public static float GetFloat(string key, float defaultValue = 0) =>
        Values.GetValueOrDefault(key) is float value ? value : defaultValue;
    public static string GetText(string key, string defaultValue = "") =>
        Values.GetValueOrDefault(key) as string ?? defaultValue;

    public static bool Has(string key) => Values.ContainsKey(key);
    /// <summary>Returns the value of a key, which is an int, a float or a string.</summary>
    /// <remarks>Returns null if the key has no value.</remarks>
    public static object? Get(string key) => Values.GetValueOrDefault(key);

    public static void Set(string key, object value)
    {
        if (value is not (int or float or string))
            throw new ArgumentException($"Preference \"{key}\" must be an int, a float or a string, not a {value.GetType().Name}.");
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

    /// <summary>
    /// Passes changed preferences to the <see cref="Scribe"/>, which writes files in the order in which it receives
    /// them. So the preferences are written before any data that is saved later.
    /// </summary>
    public static void Save()
    {
        if (!HaveChanged || s_isUnreadable) return;
        HaveChanged = false;
        using var written = new MemoryStream();
        using (var json = new Utf8JsonWriter(written, new() { Indented = true }))
        {
            json.WriteStartObject();
            foreach (var (name, type, _) in s_sections)
            {
                json.WriteStartObject(name);
                var values = Values.Where(entry => type.IsInstanceOfType(entry.Value));
                foreach (var (key, value) in values.OrderBy(static entry => entry.Key, StringComparer.Ordinal))
                    if (value is int whole) json.WriteNumber(key, whole);
                    else if (value is float number && float.IsFinite(number)) json.WriteNumber(key, number);
                    else json.WriteString(key, Convert.ToString(value, CultureInfo.InvariantCulture));
                json.WriteEndObject();
            }
            json.WriteEndObject();
        }
        Scribe.Write(File, written.ToArray(), SafeFile.WriteWithBackup);
    }

    /// <summary>Discards the values in memory, so that the next access reads the file.</summary>
    internal static void Forget() => (s_values, HaveChanged, s_isUnreadable) = (null, false, false);

    private static string File => Path.Combine(App.PersistentFolder, "Preferences.json");

    private static Dictionary<string, object> Values => s_values ??= Read();

    private static Dictionary<string, object> Read()
    {
        try
        {
            return SafeFile.ReadWithBackup(File, Parse) ?? [];
        }
        catch (IOException e)
        {
            Log.Error($"{e.Message}; default preferences are used, and changes are not saved until the next start");
            s_isUnreadable = true;
            return [];
        }
    }

    /// <remarks>
    /// Does not use a serializer: the first frame has to wait for the preferences, and initializing a serializer would
    /// take longer than this whole method.
    /// </remarks>
    private static Dictionary<string, object>? Parse(byte[] bytes)
    {
        try
        {
            using var document = JsonDocument.Parse(bytes, Blueprint.Options);
            var read = new Dictionary<string, object>();
            foreach (var (name, _, parse) in s_sections)
                foreach (var entry in document.RootElement.GetProperty(name).EnumerateObject())
                    read[entry.Name] = parse(entry.Value);
            return read;
        }
        catch (Exception e)
            when (e is JsonException or KeyNotFoundException or InvalidOperationException or FormatException)
        {
            return null;
        }
    }
}
