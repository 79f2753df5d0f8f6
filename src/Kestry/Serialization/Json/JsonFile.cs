using System.Globalization;
using System.Text;
using Kestry.Debugging;
using Kestry.Metadata;

namespace Kestry.Serialization.Json;

/// <summary>
/// One configuration document, read key by key with a default for what is absent. A key that is there with another kind of value is an error
/// of the document's maker, and raised.
/// </summary>
public class JsonFile : SettingsAsset
{
    private const string ResourceFolder = "Configs/", HashKey = ":hash", LogTag = "JsonFile";

    private string _dataFilePath = "";
    private string _fileKey = "";
    private Hashtable? _values;

    public Hashtable Values { get => _values ??= []; set => _values = value; }
    public string FileKey { get => _fileKey; set => _fileKey = value; }

    /// <summary>It came with the program.</summary>
    internal bool IsPackaged => _dataFilePath.StartsWith(ResourceFolder, StringComparison.Ordinal);

    // ---- Reading the text ----

    /// <summary>A path below "Configs/" is packaged with the program, any other one a file on the disk.</summary>
    public void Initialize(string? filePath)
    {
        if (string.IsNullOrEmpty(filePath)) return;
        _dataFilePath = filePath;
        _fileKey = Path.GetFileNameWithoutExtension(filePath).Split('_')[0];
        if (IsPackaged)
        {
            var parts = new List<Hashtable>();
            foreach (var file in Files.At(filePath))
                if (Resources.Load(file) is TextAsset document) parts.Add(Parse(document.Text, file.ToString()));
            if (parts.Count > 0) _values = parts.Aggregate(Join);
            else Tracewell.Log(LogTag, "Could not Load json Data File From Resources: " + filePath);
        }
        else if (File.Exists(filePath)) ParseData(SafeFile.RetryIfLocked(() => File.ReadAllText(filePath)));
        else Log.Info("Could not Load json Data File: " + filePath);
    }

    public void ParseFromString(string? jsonString)
    {
        if (!string.IsNullOrEmpty(jsonString)) ParseData(jsonString);
    }

    /// <summary>Where the packaged document of a key lies: the store's own before the common one; null for none.</summary>
    public static string? DefaultPathWithKey(string key, bool appendPlatform)
    {
        var identifier = UniqueProjectIdentifier.GlobalIdentifier;
        var ofStore = $"{ResourceFolder}{key}_GooglePlay{(identifier.Length == 0 ? "" : "_" + identifier)}";
        if (appendPlatform && CheckResourcesFileExists(ofStore)) return ofStore;
        if (appendPlatform) TellMisspelt(key, ofStore);
        return CheckResourcesFileExists(ResourceFolder + key) ? ResourceFolder + key : null;
    }

    /// <summary>Where the store's own has nearly the right name, the common one would count without a word.</summary>
    private static void TellMisspelt(string key, string ofStore)
    {
        foreach (var file in Files.Below(ResourceFolder))
            if (file.Path[ResourceFolder.Length..].Split('_') is [var itsKey, _, ..] && IsMeant(itsKey) && Spelling.Hint(file.Path, [ofStore]) is { Length: > 0 } hint)
                Log.WarnOnce($"{file}: nobody reads it{hint}");

        bool IsMeant(string itsKey) => itsKey == key || Spelling.Hint(itsKey, [key]).Length > 0 && !CheckResourcesFileExists(ResourceFolder + itsKey);
    }

    public static bool CheckResourcesFileExists(string path) => Resources.Exists(path);

    private void ParseData(string text) => _values = Parse(text, _dataFilePath.Length > 0 ? _dataFilePath : _fileKey);
    private Hashtable Parse(string text, string name) => DecodeChars(text).HashtableFromJson(name);

    /// <summary>Each room may add to a document: in its tables, and at the end of its lists.</summary>
    private Hashtable Join(Hashtable whole, Hashtable more)
    {
        foreach (DictionaryEntry entry in more)
            switch (whole[entry.Key], entry.Value)
            {
                case (Hashtable table, Hashtable added): Join(table, added); break;
                case (ArrayList list, ArrayList added): list.AddRange(added); break;
                case (null, _): whole[entry.Key] = entry.Value; break;
                default: Log.WarnOnce($"\"{_dataFilePath}\": two rooms say what \"{entry.Key}\" is; the first one counts"); break;
            }
        return whole;
    }

    // ---- Values of the top level ----

    public string? GetStringValue(string key, string? defaultValue) => Has(key) ? (string?)_values![key] : defaultValue;
    public int GetIntValue(string key, int defaultValue) => Has(key) ? (int)Math.Clamp(Math.Truncate((double)_values![key]!), int.MinValue, int.MaxValue) : defaultValue;
    public float GetFloatValue(string key, float defaultValue) => Has(key) ? (float)(double)_values![key]! : defaultValue;
    public double GetDoubleValue(string key, double defaultValue) => Has(key) ? (double)_values![key]! : defaultValue;
    public bool GetBoolValue(string key, bool defaultValue) => Has(key) ? (bool)_values![key]! : defaultValue;
    public object? GetObjectValue(string key, object? defaultValue) => Has(key) ? _values![key] : defaultValue;
    public bool ContainsKey(string key) => Has(key);

    public List<string> GetAllKeys() => [.. _values?.Keys.Cast<string>() ?? []];
    public string ToJson(bool sortKeysAlphabetically = false) => _values?.ToJson(sortKeysAlphabetically) ?? "";

    /// <summary>The content's hash, which the document carries itself.</summary>
    public string? GetHash() => GetStringValue(HashKey, "");

    protected override void OnDestroyed()
    {
        _values?.Clear();
        _values = null;
    }

    private bool Has(string key) => _values is not null && _values.ContainsKey(key);

    // ---- References such as "&#65;" ----

    public string DecodeChars(string source) => DecodeHtmlChars(DecodeHtmlChars(source, false), true);

    /// <summary>They are replaced in the raw text, before it is read as JSON. What is no number stays as it is.</summary>
    public static string DecodeHtmlChars(string source, bool hexadecimal)
    {
        var marker = hexadecimal ? "&#x" : "&#";
        int at = source.IndexOf(marker, StringComparison.Ordinal);
        if (at < 0) return source;
        var text = new StringBuilder(source.Length).Append(source, 0, at);
        while (at >= 0)
        {
            int begin = at + marker.Length, next = source.IndexOf(marker, begin, StringComparison.Ordinal);
            int end = next < 0 ? source.Length : next, semicolon = source.IndexOf(';', begin, end - begin);
            if (semicolon >= 0 && int.TryParse(source.AsSpan(begin, semicolon - begin), hexadecimal ? NumberStyles.HexNumber : NumberStyles.Integer, CultureInfo.InvariantCulture, out int code) && code is >= 0 and <= 0xFFFF)
                text.Append((char)code).Append(source, semicolon + 1, end - semicolon - 1);
            else text.Append(source, at, end - at);
            at = next;
        }
        return text.ToString();
    }

    // ---- Nested values ----

    /// <summary>
    /// Changes a value by a path such as "Shop.Items[2].Price". Only what is there is changed, and it keeps its kind.
    /// </summary>
    public static void SetNestedValue(string keyPath, Hashtable dictionary, object? value)
    {
        if (string.IsNullOrEmpty(keyPath)) return;
        int dot = keyPath.IndexOf('.');
        var key = dot < 0 ? keyPath : keyPath[..dot];
        int bracket = key.IndexOf('[');
        ArrayList? list = null;
        int index = -1;
        if (!dictionary.ContainsKey(key) && bracket > 0 && key.EndsWith(']') && int.TryParse(key.AsSpan(bracket + 1, key.Length - bracket - 2), out index))
            list = dictionary[key[..bracket]] as ArrayList;
        var target = list is not null ? index >= 0 && index < list.Count ? list[index] : null : dictionary[key];
        if (dot >= 0)
        {
            var rest = keyPath[(dot + 1)..];
            if (target is Hashtable table) SetNestedValue(rest, table, value);
            else if (target is ArrayList all)
                foreach (var item in all)
                    if (item is Hashtable each) SetNestedValue(rest, each, value);
            return;
        }
        switch (target)
        {
            case null: break;
            case ArrayList when list is null:
                if (value is string parts && !parts.Contains('[')) dictionary[key] = new ArrayList(parts.Split(','));
                break;
            case string or double or bool when list is not null: list[index] = Convert.ChangeType(value, target.GetType(), CultureInfo.InvariantCulture); break;
            case string or double or bool:
                try
                {
                    dictionary[key] = Convert.ChangeType(value, target.GetType(), CultureInfo.InvariantCulture);
                }
                catch (Exception e) when (e is FormatException or InvalidCastException or OverflowException)
                {
                    Tracewell.LogWarningFormat(LogTag, "Unable to convert \"{0}\" to \"{1}\". {2}", value, target.GetType(), e.Message);
                }
                break;
            default: Tracewell.LogWarning(LogTag, $"Unsupported type {target.GetType()}"); break;
        }
    }
}
