namespace Engine;

/// <summary>Knows what somebody may have meant who has written a name wrong. In a family's program it does not look for that.</summary>
public static class Spelling
{
    /// <summary>
    /// For a message, behind the name that nobody knows: the nearest known one, or nothing when none is near. Of a path, its end will do.
    /// </summary>
    public static string Hint(string written, IEnumerable<string> known)
    {
        if (Files.ArePacked) return "";
        string? nearest = null;
        int fewest = int.MaxValue;
        var end = "/" + written;
        foreach (var name in known)
        {
            if (name == written) return "";                 // it is there, and something else is wrong with it
            int begin = BeginOfDifference(written, name), most = Math.Max(1, (written.Length - begin) / 4);
            bool isEnd = name.EndsWith(end, StringComparison.OrdinalIgnoreCase);
            int slips = isEnd ? 0 : Slips(written[begin..], name[begin..], most);
            if (slips <= most && slips < fewest && !IsNextInRow(written, name)) (nearest, fewest) = (name, slips);
        }
        return nearest is null ? "" : $" (is \"{nearest}\" meant?)";
    }

    /// <summary>What somebody has written and nobody has asked for does nothing: the log names it, and what may have been meant.</summary>
    /// <param name="where">For the message: the file, and what in it.</param>
    public static void WarnAboutUnread(string where, IEnumerable<string> given, IReadOnlySet<string> asked)
    {
        if (Files.ArePacked) return;
        string[] unread = [.. given.Where(name => !asked.Contains(name))];
        if (unread.Length == 0) return;
        var hints = Array.ConvertAll(unread, name => Hint(name, asked));
        bool isMisspelt = Array.Exists(hints, static hint => hint.Length > 0);           // for want of that one, others may not have been asked for
        var known = asked.Count is > 0 and < 7 ? $"; it knows {string.Join(", ", asked)}" : "";
        for (int i = 0; i < unread.Length; i++)
            if (hints[i].Length > 0 == isMisspelt) Log.WarnOnce($"{where}: nobody reads \"{unread[i]}\"{(isMisspelt ? hints[i] : known)}");
    }

    /// <summary>Behind the folders and words that both begin with: a long way there makes "Dot" no likelier to mean "Icon", nor "Pairs_Cat" "Pairs_Cow".</summary>
    private static int BeginOfDifference(string written, string name) => written.AsSpan(0, written.AsSpan().CommonPrefixLength(name)).LastIndexOfAny('/', '_') + 1;

    /// <summary>"Level3" is not "Level2" written wrong.</summary>
    private static bool IsNextInRow(string written, string name)
    {
        string one = NumberIn(written), other = NumberIn(name);
        return one.Length > 0 && other.Length > 0 && one != other;

        static string NumberIn(string text) => string.Concat(text.Where(char.IsAsciiDigit));
    }

    /// <summary>Letters that are wrong, missing, too many or in each other's place. Capitals count as small ones.</summary>
    private static int Slips(string written, string name, int most)
    {
        if (Math.Abs(written.Length - name.Length) > most) return int.MaxValue;
        Span<int> row = new int[name.Length + 1], last = new int[name.Length + 1], lastButOne = new int[name.Length + 1];
        for (int i = 0, fewestBefore = 0; i <= written.Length; i++)
        {
            int fewest = int.MaxValue;
            for (int j = 0; j <= name.Length; j++)
            {
                row[j] = i == 0 || j == 0 ? i + j : Math.Min(Math.Min(last[j], row[j - 1]) + 1, last[j - 1] + (IsSame(i, j) ? 0 : 1));
                if (i > 1 && j > 1 && IsSame(i, j - 1) && IsSame(i - 1, j)) row[j] = Math.Min(row[j], lastButOne[j - 2] + 1);
                fewest = Math.Min(fewest, row[j]);
            }
            if (fewest > most && fewestBefore > most) return int.MaxValue;     // as with nearly all, of thousands: it gets no better
            fewestBefore = fewest;
            var spare = lastButOne;
            lastButOne = last;
            last = row;
            row = spare;
        }
        return last[name.Length];

        bool IsSame(int i, int j) => char.ToUpperInvariant(written[i - 1]) == char.ToUpperInvariant(name[j - 1]);
    }
}
