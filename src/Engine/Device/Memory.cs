namespace Engine;

/// <summary>
/// Collects garbage while the player does not notice it: behind a loading screen, or between two views.
/// </summary>
public static class Memory
{
    /// <summary>
    /// Switched off by tests that start the game hundreds of times: they would spend a third of their time on
    /// collections.
    /// </summary>
    public static bool CollectsGarbage { get; set; } = true;

    /// <summary>Collects garbage in the background, without blocking frames.</summary>
    public static void Collect()
    {
        if (CollectsGarbage) GC.Collect(GC.MaxGeneration, GCCollectionMode.Forced, blocking: false);
    }

    /// <summary>
    /// Blocks the frame until all garbage is collected and free memory is returned to the operating system.
    /// </summary>
    public static void CollectNow()
    {
        if (CollectsGarbage)
            GC.Collect(GC.MaxGeneration, GCCollectionMode.Aggressive, blocking: true, compacting: true);
    }
}
