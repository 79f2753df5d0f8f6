namespace Kestry.Extensions;

public static class StringExtensions
{
    /// <summary>
    /// Converts the first letter and each letter after a delimiter to upper case, and all others to lower case. Returns
    /// null for an empty string.
    /// </summary>
    public static string? ToTitleCaseInvariant(this string self, char delimiter)
    {
        ArgumentNullException.ThrowIfNull(self);
        if (self.Length == 0) return null;
        return string.Create(self.Length, (self, delimiter), static (letters, from) =>
        {
            letters[0] = char.ToUpperInvariant(from.self[0]);
            for (int i = 1; i < letters.Length; i++)
            {
                char letter = from.self[i];
                bool isAfterDelimiter = letters[i - 1] == from.delimiter && letter != from.delimiter;
                if (!char.IsLetter(letter)) letters[i] = letter;
                else letters[i] = isAfterDelimiter ? char.ToUpperInvariant(letter) : char.ToLowerInvariant(letter);
            }
        });
    }

    public static string TrimPrefix(this string self, string prefix)
    {
        ArgumentNullException.ThrowIfNull(self);
        return self.StartsWith(prefix, StringComparison.Ordinal) ? self[prefix.Length..] : self;
    }

    public static bool TryParse<TEnum>(this string self, bool ignoreCase, out TEnum result) where TEnum : struct
    {
        ArgumentNullException.ThrowIfNull(self);
        if (!typeof(TEnum).IsEnum) throw new ArgumentException("@TEnum is not an enumeration type.");
        return Enum.TryParse(self, ignoreCase, out result);
    }
}
