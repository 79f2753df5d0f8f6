using System.Globalization;

namespace Kestry.Saving.Cloud;

/// <summary>The type of a key's value. The account service uses these names in capital letters.</summary>
/// <remarks>Not used by this app.</remarks>
public enum KeyValueType { Int = 0, Float = 1, String = 2 }

/// <summary>
/// A key of the save data that is synchronized with the cloud, and its last known value. The account service uses the
/// same property names in its JSON.
/// </summary>
[Known]
public sealed class KeyValue
{
    public const string Int = "INT", Float = "FLOAT", String = "STRING", Unknown = "UNKNOWN";

    [Authored] public string KeyName { get; set; } = "";
    /// <summary>
    /// "INT", "FLOAT" or "STRING". Content files may contain these names in lower case. The account service may also
    /// send "UNKNOWN".
    /// </summary>
    [Authored] public string Type { get; set => field = value?.ToUpperInvariant()!; } = Int;
    public object? Value { get; set; }
    [Authored] public bool IsEncrypted { get; set; }
    /// <summary>Uploads the next value that is saved, even if it seems unchanged.</summary>
    [Authored] public bool ForceSend { get; set; }
    /// <summary>
    /// If true, a value that changes before the initial download replaces the one in the cloud. If false, the higher
    /// number survives, so set this to false for counters, and for flags that the app saves by itself. A text replaces
    /// the one in the cloud either way.
    /// </summary>
    [Authored] public bool CancelRead { get; set; } = true;
    /// <summary>Only the account service uses this property.</summary>
    /// <remarks>This app sets it to false for each value that it uploads, and never reads it.</remarks>
    public bool Undeclared { get; set; } = true;
    /// <summary>True if the name is a pattern, such as "Stage*".</summary>
    [Authored] public bool IsWildcard { get => field || TableKey.IsWildcard(KeyName); set; }
    [Authored] public bool CanBeUploaded { get; set; } = true;

    public KeyValue Copy() => (KeyValue)MemberwiseClone();

    /// <summary>False if the type is misspelt. The value can't be synchronized then.</summary>
    internal bool IsOfKnownType => Type is Int or Float or String;

    internal void WarnAboutMismatch() =>
        Log.WarnOnce($"\"{KeyName}\" is not synchronized with other devices: its value is not of type {Type}. Check the type in \"CloudSaving/CloudSaveKeys\": INT (the default), FLOAT or STRING");

    /// <summary>
    /// Converts a value to text, so that values from this device and from the cloud can be compared and saved. Null if
    /// the value is not of the given type.
    /// </summary>
    public static string? TextOf(string type, object? value)
    {
        var text = Convert.ToString(value, CultureInfo.InvariantCulture);
        return type switch
        {
            Int => TextOfInt(text),
            Float => TextOfFloat(text),
            String => text,
            // The name of the type is unknown, probably misspelt, so other devices could not read the value.
            _ => null
        };
    }

    private static string? TextOfInt(string? text)
    {
        bool isInt = int.TryParse(text, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out int number);
        return isInt ? number.ToString(CultureInfo.InvariantCulture) : null;
    }

    private static string? TextOfFloat(string? text)
    {
        // Earlier versions saved numbers with the decimal separator of the device's language, such as "1,5".
        var digits = text?.Replace(',', '.');
        bool isFloat = float.TryParse(digits, NumberStyles.Float, CultureInfo.InvariantCulture, out float number);
        return isFloat ? number.ToString(CultureInfo.InvariantCulture) : null;
    }

    public override string ToString() => $"{KeyName} ({Type}{(IsEncrypted ? ", encrypted" : "")})";
}

/// <summary>A table of the account service.</summary>
/// <remarks>Contains either all keys that are synchronized, or only those in a single upload or download.</remarks>
[Known]
public sealed class TableKey
{
    private const char Wildcard = '*';

    [Authored] public string TableName { get; set; } = "";
    [Authored] public List<KeyValue> SaveKeys { get; set; } = [];

    public KeyValue? GetKeyValue(string keyName) => SaveKeys.Find(key => key.KeyName == keyName);
    public bool ContainsKey(string key) => GetKeyValue(key) is not null;
    public KeyValue? GetWildcardKeyValue(string keyName) =>
        SaveKeys.Find(key => key.IsWildcard && IsKeyWildcardValid(key.KeyName, keyName));

    public static bool IsWildcard(string keyName) => keyName.Contains(Wildcard);

    /// <summary>Whether the name matches the pattern. An asterisk only works at the beginning or at the end.</summary>
    public static bool IsKeyWildcardValid(string wildcard, string keyName)
    {
        var text = wildcard.Replace("*", "");
        if (wildcard.EndsWith(Wildcard) && keyName.StartsWith(text, StringComparison.Ordinal)) return true;
        return wildcard.StartsWith(Wildcard) && keyName.EndsWith(text, StringComparison.Ordinal);
    }

    public TableKey Copy() => new() { TableName = TableName, SaveKeys = [.. SaveKeys.Select(key => key.Copy())] };

    public override string ToString() => $"{TableName}: {string.Join(", ", SaveKeys)}";
}
