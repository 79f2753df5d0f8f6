namespace Engine;

/// <summary>What chance invents is played against a plain expectation. A failure tells the shortest story that shows it.</summary>
public static class RandomSequences
{
    /// <param name="faultOf">Plays a story from a new beginning. Null when all was as expected.</param>
    public static void Run<TStep>(IEnumerable<List<TStep>> stories, Func<List<TStep>, string?> faultOf)
    {
        var faults = stories.Where(story => faultOf(story) is not null).Select(Shorten).ToArray();
        if (faults.Length > 0) Assert.Fail($"{faults.Length} went wrong:\n{string.Join('\n', faults)}");

        string Shorten(List<TStep> story)
        {
            for (int i = story.Count - 1; i >= 0; i--)
                if (story.Where((_, place) => place != i).ToList() is var shorter && faultOf(shorter) is not null) (story, i) = (shorter, shorter.Count);
            return $"{string.Join("; ", story)}: {faultOf(story)}";
        }
    }
}
