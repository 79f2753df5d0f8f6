namespace Kestry.Localization;

/// <summary>
/// Finds a value of an enum of codes, such as country codes, by its name in upper or lower case. "None" is not a valid
/// name.
/// </summary>
internal static class Codes<T> where T : struct, Enum
{
    private static readonly Dictionary<string, T> s_byName =
        Enum.GetValues<T>().Skip(1).ToDictionary(code => code.ToString(), StringComparer.OrdinalIgnoreCase);

    public static bool TryFind(string? name, out T code)
    {
        code = default;
        return name is not null && s_byName.TryGetValue(name, out code);
    }

    public static T Find(string? name) => TryFind(name, out var code) ? code : default;
}
