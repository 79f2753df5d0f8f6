using System.Globalization;
using System.Text;
using Kestry.Debugging;
using Kestry.Metadata;

namespace Kestry.Serialization.Json;

/// <summary>
/// A JSON configuration. Its values are read by key, with a default for missing keys. If a key exists, but its value
/// has another type than requested, an exception is thrown.
/// </summary>
public class JsonFile : SettingsAsset
{
    private const string ResourceFolder = "Configs/", HashKey = ":hash", LogTag = "JsonFile";

    private string _dataFilePath = "";
    private string _fileKey = "";
    private Hashtable? _values;

    public Hashtable Values { get => _values ??= []; set => _values = value; }
    /// <summary>Name of the configuration, such as "Audio" for the file "Configs/Audio_GooglePlay".</summary>
    public string FileKey { get => _fileKey; set => _fileKey = value; }

    /// <summary>True if the file belongs to the app's content.</summary>
    internal bool IsPackaged { get; set; }

    // ---- Reading the text ----

    /// <summary>Loads the file. Paths in "Configs/" refer to the app's content, all others to files on disk.</summary>
    public void Initialize(string? filePath)
    {
        if (string.IsNullOrEmpty(filePath)) return;
        _dataFilePath = filePath;
        _fileKey = Path.GetFileNameWithoutExtension(filePath).Split('_')[0];
        IsPackaged = filePath.StartsWith(ResourceFolder, StringComparison.Ordinal);
        if (IsPackaged)
        {
            var parts = new List<(ContentFile, object?)>();
            foreach (var file in Files.At(filePath))
                if (Resources.Load(file) is TextAsset document)
                    parts.Add((file, Parse(document.Text, file.ToString())));
            if (parts.Count > 0) _values = (Hashtable?)Merge(parts);
            else Tracewell.Log(LogTag, "Could not Load json Data File From Resources: " + filePath);
        }
        else if (File.Exists(filePath)) ParseData(SafeFile.RetryIfLocked(() => File.ReadAllText(filePath)));
        else Log.Info("Could not Load json Data File: " + filePath);
    }

    public void ParseFromString(string? jsonString)
    {
        if (!string.IsNullOrEmpty(jsonString)) ParseData(jsonString);
    }

    /// <summary>Returns the path of a configuration file in the app's content, or null if there is none.</summary>
    /// <param name="appendPlatform">
    /// If true, a special file for the app store is used instead of the general one, provided that it exists.
    /// </param>
    public static string? DefaultPathWithKey(string key, bool appendPlatform)
    {
        var identifier = UniqueProjectIdentifier.GlobalIdentifier;
        var storePath = $"{ResourceFolder}{key}_GooglePlay{(identifier.Length == 0 ? "" : "_" + identifier)}";
        if (appendPlatform && CheckResourcesFileExists(storePath)) return storePath;
        if (appendPlatform) WarnAboutMisspelledFiles(key, storePath);
        return CheckResourcesFileExists(ResourceFolder + key) ? ResourceFolder + key : null;
    }

    /// <summary>Warns if the name of a special file for an app store is probably misspelled.</summary>
    /// <remarks>
    /// A misspelled name is hard to notice, because the general file of the configuration is then used instead of the
    /// special one.
    /// </remarks>
    private static void WarnAboutMisspelledFiles(string key, string storePath)
    {
        foreach (var file in Files.Below(ResourceFolder))
        {
            var name = file.Path[ResourceFolder.Length..];
            if (name.Split('_') is not [var fileKey, _, ..] || !IsSimilar(fileKey)) continue;
            var hint = Spelling.Hint(file.Path, [storePath]);
            if (hint.Length > 0) Log.WarnOnce($"{file} is not used{hint}");
        }

        bool IsSimilar(string fileKey)
        {
            if (fileKey == key) return true;
            return Spelling.Hint(fileKey, [key]).Length > 0 && !CheckResourcesFileExists(ResourceFolder + fileKey);
        }
    }

    public static bool CheckResourcesFileExists(string path) => Resources.Exists(path);

    private void ParseData(string text) => _values = Parse(text, _dataFilePath.Length > 0 ? _dataFilePath : _fileKey);
    private Hashtable Parse(string text, string name) => DecodeChars(text).HashtableFromJson(name);

    /// <summary>Merges values from several content folders: the keys of tables, and the elements of lists.</summary>
    /// <remarks>Of other values, the first one is used.</remarks>
    /// <param name="path">The keys that lead to the values, such as "Prices.Hat". Empty for whole files.</param>
    private static object? Merge(IEnumerable<(ContentFile File, object? Value)> parts, string path = "")
    {
        (ContentFile File, object? Value)[] values = [.. parts.Where(static part => part.Value is not null)];
        if (values.Length < 2) return values.FirstOrDefault().Value;
        var first = values[0];
        foreach (var other in values[1..])
            if ((first.Value, other.Value) is not ((Hashtable, Hashtable) or (ArrayList, ArrayList)))
                Log.WarnOnce($"\"{path}\" is in both {first.File} and {other.File}; the value in {first.File} is used");
        if (first.Value is ArrayList)
        {
            var lists = values.Select(static part => part.Value).OfType<ArrayList>();
            return new ArrayList(lists.SelectMany(static list => list.Cast<object?>()).ToArray());
        }
        if (first.Value is not Hashtable) return first.Value;
        var merged = new OrderedTable();
        var tables = values.Where(static part => part.Value is Hashtable)
            .Select(static part => (part.File, Table: (Hashtable)part.Value!)).ToArray();
        foreach (var key in tables.SelectMany(static part => part.Table.Keys.Cast<string>()).Distinct())
        {
            var keyPath = path.Length == 0 ? key : $"{path}.{key}";
            merged[key] = Merge(tables.Select(part => (part.File, part.Table[key])), keyPath);
        }
        return merged;
    }

    // ---- Values of the top level ----

    public string? GetStringValue(string key, string? defaultValue) => Has(key) ? (string?)_values![key] : defaultValue;
    public int GetIntValue(string key, int defaultValue) =>
        Has(key) ? (int)Math.Clamp(Math.Truncate((double)_values![key]!), int.MinValue, int.MaxValue) : defaultValue;
    public float GetFloatValue(string key, float defaultValue) =>
        Has(key) ? (float)(double)_values![key]! : defaultValue;
    public double GetDoubleValue(string key, double defaultValue) => Has(key) ? (double)_values![key]! : defaultValue;
    public bool GetBoolValue(string key, bool defaultValue) => Has(key) ? (bool)_values![key]! : defaultValue;
    public object? GetObjectValue(string key, object? defaultValue) => Has(key) ? _values![key] : defaultValue;
    public bool ContainsKey(string key) => Has(key);

    public List<string> GetAllKeys() => [.. _values?.Keys.Cast<string>() ?? []];
    public string ToJson(bool sortKeysAlphabetically = false) => _values?.ToJson(sortKeysAlphabetically) ?? "";

    /// <summary>
    /// Returns the hash that the data server has added to the file, or an empty string. With this hash, the server can
    /// check whether the file is up to date.
    /// </summary>
    public string? GetHash() => GetStringValue(HashKey, "");

    protected override void OnDestroyed()
    {
        _values?.Clear();
        _values = null;
    }

    private bool Has(string key) => _values is not null && _values.ContainsKey(key);

    // ---- Character references such as "&#65;" ----

    public string DecodeChars(string source) => DecodeHtmlChars(DecodeHtmlChars(source, false), true);

    /// <summary>Replaces character references in the raw text, before it is parsed as JSON.</summary>
    /// <remarks>References without a valid number stay unchanged.</remarks>
    public static string DecodeHtmlChars(string source, bool hexadecimal)
    {
        var marker = hexadecimal ? "&#x" : "&#";
        var style = hexadecimal ? NumberStyles.HexNumber : NumberStyles.Integer;
        int start = source.IndexOf(marker, StringComparison.Ordinal);
        if (start < 0) return source;
        var text = new StringBuilder(source.Length).Append(source, 0, start);
        while (start >= 0)
        {
            int digits = start + marker.Length, next = source.IndexOf(marker, digits, StringComparison.Ordinal);
            int end = next < 0 ? source.Length : next, semicolon = source.IndexOf(';', digits, end - digits);
            var number = semicolon < 0 ? default : source.AsSpan(digits, semicolon - digits);
            bool isNumber = int.TryParse(number, style, CultureInfo.InvariantCulture, out int code);
            if (isNumber && code is >= 0 and <= 0xFFFF)
                text.Append((char)code).Append(source, semicolon + 1, end - semicolon - 1);
            else text.Append(source, start, end - start);
            start = next;
        }
        return text.ToString();
    }

    // ---- Nested values ----

    /// <summary>
    /// Changes a value by its path, such as "Shop.Items[2].Price". Only existing values are changed, and they keep
    /// their types.
    /// </summary>
    /// <remarks>
    /// Without an index, as in "Shop.Items.Price", the value is changed in all elements. A comma-separated text can
    /// replace a whole list.
    /// </remarks>
    public static void SetNestedValue(string keyPath, Hashtable dictionary, object? value)
    {
        if (string.IsNullOrEmpty(keyPath)) return;
        int dot = keyPath.IndexOf('.');
        var key = dot < 0 ? keyPath : keyPath[..dot];
        int bracket = key.IndexOf('[');
        ArrayList? list = null;
        int index = -1;
        bool isElement = !dictionary.ContainsKey(key) && bracket > 0 && key.EndsWith(']');
        if (isElement && int.TryParse(key.AsSpan(bracket + 1, key.Length - bracket - 2), out index))
            list = dictionary[key[..bracket]] as ArrayList;
        var existing = list is not null ? index >= 0 && index < list.Count ? list[index] : null : dictionary[key];
        if (dot >= 0)
        {
            var rest = keyPath[(dot + 1)..];
            if (existing is Hashtable table) SetNestedValue(rest, table, value);
            else if (existing is ArrayList all)
                foreach (var item in all)
                    if (item is Hashtable each) SetNestedValue(rest, each, value);
            return;
        }
        switch (existing)
        {
            case null: break;
            case ArrayList when list is null:
                if (value is string parts && !parts.Contains('[')) dictionary[key] = new ArrayList(parts.Split(','));
                break;
            case string or double or bool when list is not null:
                list[index] = Convert.ChangeType(value, existing.GetType(), CultureInfo.InvariantCulture);
                break;
            case string or double or bool:
                try
                {
                    dictionary[key] = Convert.ChangeType(value, existing.GetType(), CultureInfo.InvariantCulture);
                }
                catch (Exception e) when (e is FormatException or InvalidCastException or OverflowException)
                {
                    Tracewell.LogWarningFormat(LogTag, "Unable to convert \"{0}\" to \"{1}\". {2}", value, existing.GetType(), e.Message);
                }
                break;
            default: Tracewell.LogWarning(LogTag, $"Unsupported type {existing.GetType()}"); break;
        }
    }
}
