namespace Kestry.Saving.FileStorage;

/// <summary>
/// Defines the order in which keys are signed: punctuation, digits, letters. If two keys only differ in case, the
/// lower-case one is first.
/// </summary>
/// <remarks>
/// The signatures of existing files depend on this order. It is fixed here, because the sorting rules of operating
/// systems differ.
/// </remarks>
internal static class SignatureKeyOrder
{
    private const string Order = " _-,;:!?.'\"()[]{}@*/\\&#%`^+<=>|~$0123456789aAbBcCdDeEfFgGhHiIjJkKlLmMnNoOpPqQrRsStTuUvVwWxXyYzZ";

    public static int Compare(string a, string b)
    {
        int shorter = Math.Min(a.Length, b.Length);
        for (int i = 0; i < shorter; i++)
            if (Rank(char.ToLowerInvariant(a[i])) - Rank(char.ToLowerInvariant(b[i])) is not 0 and var difference)
                return difference;
        if (a.Length != b.Length) return a.Length - b.Length;
        for (int i = 0; i < shorter; i++)
            if (Rank(a[i]) - Rank(b[i]) is not 0 and var difference) return difference;
        return 0;
    }

    private static int Rank(char character) =>
        Order.IndexOf(character) is >= 0 and var index ? index : Order.Length + character;
}
