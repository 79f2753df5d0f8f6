namespace Engine;

/// <summary>What nobody holds any more is cleared away while the player does not see it: behind a loading screen, between two screens.</summary>
public static class Memory
{
    /// <summary>A test begins the same game a hundred times, and would spend a third of its time here.</summary>
    public static bool CollectsGarbage { get; set; } = true;

    /// <summary>Goes on beside the frames.</summary>
    public static void Collect()
    {
        if (CollectsGarbage) GC.Collect(GC.MaxGeneration, GCCollectionMode.Forced, blocking: false);
    }

    /// <summary>Halts the frame until all is done, and the system has back what is free.</summary>
    public static void CollectNow()
    {
        if (CollectsGarbage) GC.Collect(GC.MaxGeneration, GCCollectionMode.Aggressive, blocking: true, compacting: true);
    }
}
