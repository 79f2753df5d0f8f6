namespace Kestry.Saving.FileStorage;

/// <summary>
/// The order in which keys are signed. Existing files have it from the tables of languages that a system brings, which differ between systems;
/// so it stands here: signs, digits, letters, and of two words that differ only in capitals the small one first.
/// </summary>
internal static class SignatureKeyOrder
{
    private const string Order = " _-,;:!?.'\"()[]{}@*/\\&#%`^+<=>|~$0123456789aAbBcCdDeEfFgGhHiIjJkKlLmMnNoOpPqQrRsStTuUvVwWxXyYzZ";

    public static int Compare(string a, string b)
    {
        int shorter = Math.Min(a.Length, b.Length);
        for (int i = 0; i < shorter; i++)
            if (Rank(char.ToLowerInvariant(a[i])) - Rank(char.ToLowerInvariant(b[i])) is not 0 and var difference) return difference;
        if (a.Length != b.Length) return a.Length - b.Length;
        for (int i = 0; i < shorter; i++)
            if (Rank(a[i]) - Rank(b[i]) is not 0 and var difference) return difference;
        return 0;
    }

    private static int Rank(char letter) => Order.IndexOf(letter) is >= 0 and var place ? place : Order.Length + letter;
}
