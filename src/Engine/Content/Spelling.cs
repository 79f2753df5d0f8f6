namespace Engine;

/// <summary>Suggests the right name for a misspelt one.</summary>
/// <remarks>In a packaged program, which players cannot correct, there are no suggestions.</remarks>
public static class Spelling
{
    /// <summary>Returns a text to append to an error message, which suggests the most similar known name.</summary>
    /// <remarks>Empty if no known name is similar.</remarks>
    public static string Hint(string written, IEnumerable<string> known)
    {
        if (Files.ArePacked) return "";
        string? nearest = null;
        int smallestDistance = int.MaxValue;
        var end = "/" + written;
        foreach (var name in known)
        {
            if (name == written) return "";                 // the name is not misspelt, so the error has another cause
            int start = StartOfDifference(written, name), maxDistance = Math.Max(1, (written.Length - start) / 4);
            // Also suggest paths that end in the written name, such as "Models/Hut" for "Hut".
            bool isEnd = name.EndsWith(end, StringComparison.OrdinalIgnoreCase);
            int distance = isEnd ? 0 : EditDistance(written[start..], name[start..], maxDistance);
            if (distance <= maxDistance && distance < smallestDistance && !HasOtherNumber(written, name))
                (nearest, smallestDistance) = (name, distance);
        }
        return nearest is null ? "" : $" (is \"{nearest}\" meant?)";
    }

    /// <summary>
    /// Logs names from a content file that have no effect, because the program does not read values with these names.
    /// Suggests the names that may have been meant.
    /// </summary>
    /// <param name="where">
    /// Describes the file, and the part of it that contains <paramref name="names"/>. The log messages begin with this
    /// text.
    /// </param>
    public static void WarnAboutUnread(string where, IEnumerable<string> names, IReadOnlySet<string> read)
    {
        if (Files.ArePacked) return;
        string[] unread = [.. names.Where(name => !read.Contains(name))];
        if (unread.Length == 0) return;
        var hints = Array.ConvertAll(unread, name => Hint(name, read));
        // A misspelt name can be the reason why other names next to it have no effect. So if there are misspelt names,
        // log only those.
        bool isMisspelt = Array.Exists(hints, static hint => hint.Length > 0);
        var known = read.Count is > 0 and < 7 ? $"; known names: {string.Join(", ", read)}" : "";
        for (int i = 0; i < unread.Length; i++)
            if (hints[i].Length > 0 == isMisspelt)
                Log.WarnOnce($"{where}: \"{unread[i]}\" has no effect{(isMisspelt ? hints[i] : known)}");
    }

    /// <summary>
    /// Returns the index at which two names begin to differ, after the folders and words that they have in common.
    /// </summary>
    /// <remarks>
    /// Names are only compared from this index on. Otherwise "Pairs_Cat" would be similar to "Pairs_Cow", for example.
    /// </remarks>
    private static int StartOfDifference(string written, string name) =>
        written.AsSpan(0, written.AsSpan().CommonPrefixLength(name)).LastIndexOfAny('/', '_') + 1;

    /// <summary>Returns whether the names have different numbers: "Level3" is not a misspelt "Level2".</summary>
    private static bool HasOtherNumber(string written, string name)
    {
        string number = NumberIn(written), otherNumber = NumberIn(name);
        return number.Length > 0 && otherNumber.Length > 0 && number != otherNumber;

        static string NumberIn(string text) => string.Concat(text.Where(char.IsAsciiDigit));
    }

    /// <summary>Counts the letters that are wrong, missing, added or swapped. Ignores upper and lower case.</summary>
    private static int EditDistance(string written, string name, int maxDistance)
    {
        if (Math.Abs(written.Length - name.Length) > maxDistance) return int.MaxValue;
        int length = name.Length + 1;
        Span<int> row = new int[length], last = new int[length], lastButOne = new int[length];
        for (int i = 0, previousSmallest = 0; i <= written.Length; i++)
        {
            int smallest = int.MaxValue;
            for (int j = 0; j <= name.Length; j++)
            {
                if (i == 0 || j == 0) row[j] = i + j;
                else
                {
                    int missingOrAdded = Math.Min(last[j], row[j - 1]) + 1;
                    int wrong = last[j - 1] + (IsSame(i, j) ? 0 : 1);
                    row[j] = Math.Min(missingOrAdded, wrong);
                }
                bool isSwapped = i > 1 && j > 1 && IsSame(i, j - 1) && IsSame(i - 1, j);
                if (isSwapped) row[j] = Math.Min(row[j], lastButOne[j - 2] + 1);
                smallest = Math.Min(smallest, row[j]);
            }
            // From here on, the names differ in more letters than allowed. Ending here saves most of the time, since
            // thousands of names are compared.
            if (smallest > maxDistance && previousSmallest > maxDistance) return int.MaxValue;
            previousSmallest = smallest;
            var spare = lastButOne;
            lastButOne = last;
            last = row;
            row = spare;
        }
        return last[name.Length];

        bool IsSame(int i, int j) => char.ToUpperInvariant(written[i - 1]) == char.ToUpperInvariant(name[j - 1]);
    }
}
