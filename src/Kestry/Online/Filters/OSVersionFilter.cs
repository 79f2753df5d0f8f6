using System.Globalization;
using Kestry.Debugging;

namespace Kestry.Configurations;

/// <summary>
/// Replaces values of a remote configuration on devices with certain versions of the operating system.
/// </summary>
public sealed class OSVersionFilter : ConfigurationFilter
{
    private const string AndroidPrefix = "Android OS ";
    private static readonly string[] s_applePrefixes = ["Mac OS X ", "iOS ", "iPhone OS "];

    // Uses & instead of &&, so that all conditions are read, as the base class requires.
    protected override bool AreRequirementsMet(Hashtable entry) =>
        (!entry.ContainsKey("AnyOSVersion") || IsAnyValid(entry["AnyOSVersion"] as ArrayList))
        & IsValid(entry, "GreaterThan", IsGreaterThanValid) & IsValid(entry, "GreaterThanOrEqual", IsGreaterThanOrEqualToValid)
        & IsValid(entry, "LessThan", IsLessThanValid) & IsValid(entry, "LessThanOrEqual", IsLessThanOrEqualToValid);

    /// <summary>Compares the versions as text: "11" does not match "11.0".</summary>
    public static bool IsAnyValid(ArrayList? array) =>
        array?.Cast<object?>().Any(static version => TextOf(version) == GetOSVersionNumber()) == true;

    public static bool IsGreaterThanValid(string target) => Compare(target) > 0;
    public static bool IsGreaterThanOrEqualToValid(string target) => Compare(target) >= 0;
    public static bool IsLessThanValid(string target) => Compare(target) < 0;
    public static bool IsLessThanOrEqualToValid(string target) => Compare(target) <= 0;

    /// <summary>For example "13", if the system's name is "Android OS 13 / API-33 (...)".</summary>
    public static string GetOSVersionNumber()
    {
        var system = Device.OperatingSystem;
        if (system.StartsWith(AndroidPrefix, StringComparison.Ordinal))
            return system[AndroidPrefix.Length..].Split(' ')[0];
        var applePrefix = Array.Find(s_applePrefixes, prefix => system.StartsWith(prefix, StringComparison.Ordinal));
        return applePrefix is null ? system : system[applePrefix.Length..];
    }

    public static Version? GetOSVersion() =>
        Parse(GetOSVersionNumber(), "Unable to parse Hardware Manager OS version: {0}");
    public static Version? ConvertTargetVersion(string text) => Parse(text, "Unable to parse target OS version: {0}");

    private static bool IsValid(Hashtable entry, string key, Func<string, bool> isValid) =>
        !entry.ContainsKey(key) || TextOf(entry[key]) is { Length: > 0 } target && isValid(target);

    // An invalid version is lower than all others.
    private static int Compare(string target) =>
        Comparer<Version?>.Default.Compare(GetOSVersion(), ConvertTargetVersion(target));

    private static Version? Parse(string text, string messageFormat)
    {
        if (Version.TryParse(text.Contains('.') ? text : text + ".0", out var version)) return version;
        Tracewell.LogErrorFormat(nameof(OSVersionFilter), messageFormat, text);
        return null;
    }

    private static string TextOf(object? value) => Convert.ToString(value, CultureInfo.InvariantCulture) ?? "";
}
