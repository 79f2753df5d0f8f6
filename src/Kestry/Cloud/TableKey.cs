using System.Globalization;

namespace Kestry.Saving.Cloud;

/// <summary>What a key can hold. In capitals, these are the names that travel.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public enum KeyValueType { Int = 0, Float = 1, String = 2 }

/// <summary>
/// A key of the saved game that the cloud knows, too, with its last known value. It is written to the account service as it stands here.
/// </summary>
[Known]
public sealed class KeyValue
{
    public const string Int = "INT", Float = "FLOAT", String = "STRING", Unknown = "UNKNOWN";

    [Authored] public string KeyName { get; set; } = "";
    /// <summary>"INT", "FLOAT" or "STRING", in content also in small letters; the service may send "UNKNOWN".</summary>
    [Authored] public string Type { get; set => field = value?.ToUpperInvariant()!; } = Int;
    public object? Value { get; set; }
    [Authored] public bool IsEncrypted { get; set; }
    /// <summary>It is sent even if nothing seems to have changed.</summary>
    [Authored] public bool ForceSend { get; set; }
    /// <summary>Who changes it before the first reading keeps what is on this device.</summary>
    [Authored] public bool CancelRead { get; set; } = true;
    /// <summary>It was not among what is saved.</summary>
    public bool Undeclared { get; set; } = true;
    /// <summary>Its name is a pattern, such as "Stage*".</summary>
    [Authored] public bool IsWildcard { get => field || TableKey.IsWildcard(KeyName); set; }
    [Authored] public bool CanBeUploaded { get; set; } = true;

    public KeyValue Copy() => (KeyValue)MemberwiseClone();

    /// <summary>Nothing can be a value of a misspelt type.</summary>
    internal bool IsOfKnownType => Type is Int or Float or String;

    internal void WarnAboutMismatch() =>
        Log.WarnOnce($"\"{KeyName}\" is not shared with other devices: it holds no {Type}. That is what \"CloudSaving/CloudSaveKeys\" says; it means INT where it names no type, and can say FLOAT or STRING");

    /// <summary>A value as the text that is kept and compared; null when it is none of this type.</summary>
    public static string? TextOf(string type, object? value)
    {
        var text = Convert.ToString(value, CultureInfo.InvariantCulture);
        return type switch
        {
            Int => int.TryParse(text, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out int whole) ? whole.ToString(CultureInfo.InvariantCulture) : null,
            // Earlier versions wrote "1,5" on devices that speak so.
            Float => float.TryParse(text?.Replace(',', '.'), NumberStyles.Float, CultureInfo.InvariantCulture, out float number) ? number.ToString(CultureInfo.InvariantCulture) : null,
            String => text,
            _ => null                                       // misspelt: another device would not know what to do with it
        };
    }

    public override string ToString() => $"{KeyName} ({Type}{(IsEncrypted ? ", encrypted" : "")})";
}

/// <summary>A table of the account service.</summary>
[Known]
public sealed class TableKey
{
    private const char Wildcard = '*';

    [Authored] public string TableName { get; set; } = "";
    [Authored] public List<KeyValue> SaveKeys { get; set; } = [];

    public KeyValue? GetKeyValue(string keyName) => SaveKeys.Find(key => key.KeyName == keyName);
    public bool ContainsKey(string key) => GetKeyValue(key) is not null;
    public KeyValue? GetWildcardKeyValue(string keyName) => SaveKeys.Find(key => key.IsWildcard && IsKeyWildcardValid(key.KeyName, keyName));

    public static bool IsWildcard(string keyName) => keyName.Contains(Wildcard);

    /// <summary>Only a star at the beginning or at the end counts.</summary>
    public static bool IsKeyWildcardValid(string wildcard, string keyName)
    {
        var rest = wildcard.Replace("*", "");
        return wildcard.EndsWith(Wildcard) && keyName.StartsWith(rest, StringComparison.Ordinal) || wildcard.StartsWith(Wildcard) && keyName.EndsWith(rest, StringComparison.Ordinal);
    }

    public TableKey Copy() => new() { TableName = TableName, SaveKeys = [.. SaveKeys.Select(key => key.Copy())] };

    public override string ToString() => $"{TableName}: {string.Join(", ", SaveKeys)}";
}
