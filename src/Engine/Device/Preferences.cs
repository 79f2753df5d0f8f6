using System.Text.Json;

namespace Engine;

/// <summary>
/// Small settings that last: whole numbers, numbers and texts by key. They are written soon after a change.
/// </summary>
public static class Preferences
{
    private static Dictionary<string, object>? values;
    private static bool isRefused;

    internal sealed record Stored(Dictionary<string, int> Whole, Dictionary<string, float> Numbers, Dictionary<string, string> Texts);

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
        Scribe.Write(File, JsonSerializer.SerializeToUtf8Bytes(new Stored(Of<int>(), Of<float>(), Of<string>()), JsonTables.Default.Stored), SafeFile.WriteTwice);

        static Dictionary<string, T> Of<T>() => Values.Where(entry => entry.Value is T).OrderBy(entry => entry.Key, StringComparer.Ordinal).ToDictionary(entry => entry.Key, entry => (T)entry.Value);
    }

    /// <summary>They will be read anew.</summary>
    internal static void Forget() => (values, HaveChanged, isRefused) = (null, false, false);

    private static string File => Path.Combine(App.PersistentFolder, "Preferences.json");

    private static Dictionary<string, object> Values => values ??= Read();

    private static Dictionary<string, object> Read()
    {
        try
        {
            return SafeFile.ReadEither(File, Parse) ?? [];
        }
        catch (IOException e)
        {
            Log.Error($"{e.Message}; the preferences begin anew and are not saved until the next start");
            isRefused = true;
            return [];
        }
    }

    private static Dictionary<string, object>? Parse(byte[] bytes)
    {
        try
        {
            var stored = JsonSerializer.Deserialize(bytes, JsonTables.Default.Stored)!;
            var read = new Dictionary<string, object>();
            foreach (var (key, value) in stored.Whole) read[key] = value;
            foreach (var (key, value) in stored.Numbers) read[key] = value;
            foreach (var (key, value) in stored.Texts) read[key] = value;
            return read;
        }
        catch (Exception e) when (e is JsonException or NullReferenceException)
        {
            return null;
        }
    }
}
