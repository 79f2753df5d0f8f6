namespace Engine;

/// <summary>Tests random sequences of steps against a simple model.</summary>
/// <remarks>Shrinks each failing sequence to the steps that are necessary for the failure.</remarks>
public static class RandomSequences
{
    /// <param name="findError">
    /// Runs a sequence from the initial state. Returns null if everything was as expected, otherwise an error message.
    /// </param>
    public static void Run<TStep>(IEnumerable<List<TStep>> sequences, Func<List<TStep>, string?> findError)
    {
        var failures = sequences.Where(sequence => findError(sequence) is not null).Select(Shrink).ToArray();
        if (failures.Length > 0) Assert.Fail($"{failures.Length} sequences failed:\n{string.Join('\n', failures)}");

        string Shrink(List<TStep> sequence)
        {
            for (int i = sequence.Count - 1; i >= 0; i--)
            {
                var shorter = sequence.Where((_, index) => index != i).ToList();
                if (findError(shorter) is null) continue;
                sequence = shorter;
                i = shorter.Count;
            }
            return $"{string.Join("; ", sequence)}: {findError(sequence)}";
        }
    }
}
