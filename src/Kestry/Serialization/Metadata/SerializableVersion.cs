using System.Globalization;

namespace Kestry.Metadata;

/// <summary>A version number, and a flag for builds of the main development branch.</summary>
public sealed class SerializableVersion
{
    private const string DevSuffix = "-dev";

    [Authored] private string _value = "";
    [Authored] private bool _isDev;

    public SerializableVersion() { }

    public SerializableVersion(Version version)
    {
        ArgumentNullException.ThrowIfNull(version);
        _value = version.ToString();
    }

    public string Value => _value;
    public bool IsDev { get => _isDev; set => _isDev = value; }

    public override string ToString() => _isDev ? _value + DevSuffix : _value;

    public static implicit operator SerializableVersion(Version version) => new(version);

    public static implicit operator Version?(SerializableVersion version)
    {
        ArgumentNullException.ThrowIfNull(version);
        return version._value.Length == 0 ? null : Version.Parse(version._value);
    }

    public static implicit operator string(SerializableVersion version)
    {
        ArgumentNullException.ThrowIfNull(version);
        return version.ToString();
    }

    /// <summary>Finds the version in a text such as "release_1.2.3-dev". Returns 0.0 if there is none.</summary>
    public static SerializableVersion Parse(string value)
    {
        ArgumentNullException.ThrowIfNull(value);
        var parts = value.Split('_', '-');
        var candidate = parts[0];
        if (parts.Length > 1)
            foreach (var part in parts)
            {
                // A version has at least two numbers, so the 5 in "release_5" is read as "5.00".
                bool isNumber = int.TryParse(part, CultureInfo.InvariantCulture, out int number);
                var text = isNumber ? ((float)number).ToString("F2", CultureInfo.InvariantCulture) : part;
                if (text.All(static c => char.IsDigit(c) || c == '.')) candidate = text;
            }
        if (!Version.TryParse(candidate, out var version)) version = new Version(0, 0);
        return new(version) { IsDev = value.EndsWith(DevSuffix, StringComparison.Ordinal) };
    }
}
