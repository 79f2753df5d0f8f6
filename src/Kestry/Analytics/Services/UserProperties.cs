using System.Globalization;

namespace Kestry.Analytics;

/// <summary>
/// Stores user properties as strings, or as callbacks that return the value whenever the properties are sent. A string
/// takes precedence.
/// </summary>
public sealed class UserProperties
{
    public const string Null = "null";

    private readonly Dictionary<string, Func<string?>> _dynamicProperties = [];
    private readonly Dictionary<string, string> _staticProperties = [];

    public Dictionary<string, string> KeyValuePairs => GetUserProperties();

    public void Set(string? key, Func<string?>? callback)
    {
        if (!string.IsNullOrEmpty(key)) _dynamicProperties[key] = callback ?? (static () => Null);
    }

    public void Set(string? key, string? text)
    {
        if (!string.IsNullOrEmpty(key)) _staticProperties[key] = text ?? Null;
    }

    public string? Get(string? key)
    {
        if (string.IsNullOrEmpty(key)) return null;
        if (_staticProperties.TryGetValue(key, out var text)) return text;
        return _dynamicProperties.TryGetValue(key, out var callback) ? Evaluate(key, callback) : null;
    }

    public void Remove(string? key)
    {
        if (string.IsNullOrEmpty(key)) return;
        _dynamicProperties.Remove(key);
        _staticProperties.Remove(key);
    }

    public Dictionary<string, string> GetUserProperties()
    {
        var all = new Dictionary<string, string>();
        foreach (var (key, callback) in _dynamicProperties.ToArray()) all[key] = Evaluate(key, callback) ?? Null;
        foreach (var (key, text) in _staticProperties) all[key] = text;
        return all;
    }

    /// <summary>Calls the callback of a user property.</summary>
    /// <remarks>An exception is only logged, so that it does not stop callers from sending other telemetry.</remarks>
    internal static string? Evaluate(string key, Func<string?> callback)
    {
        try
        {
            return callback();
        }
        catch (Exception e)
        {
            Log.WarnOnce($"The value of user property \"{key}\" could not be determined: {e.Message}");
            return Null;
        }
    }

    public void ClearAll()
    {
        ClearDynamic();
        ClearStatic();
    }

    public void ClearDynamic() => _dynamicProperties.Clear();
    public void ClearStatic() => _staticProperties.Clear();

    public override string ToString() =>
        $"{nameof(UserProperties)} {{m_Properties=\"{ToString(GetUserProperties())}\"}}";
    public static string ToString(Dictionary<string, string> properties) =>
        string.Concat(properties.Select(static pair => $"{pair.Key}: '{pair.Value}', ")).Trim(',', ' ');

    internal static string TextOf(object value) => Convert.ToString(value, CultureInfo.InvariantCulture) ?? "";
}
