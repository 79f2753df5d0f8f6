using System.Diagnostics;

namespace Engine;

/// <summary>
/// What a frame costs, by name, for people who look at the figures while the game runs. Unknown names read 0; so do those of a profiler's memory, as
/// nothing is recorded that would take any.
/// </summary>
public static class Counters
{
    private static readonly Dictionary<string, Func<long>> all = new()
    {
        ["GC Used Memory"] = static () => GC.GetTotalMemory(false),
        ["GC Reserved Memory"] = static () => GC.GetGCMemoryInfo().TotalCommittedBytes,
        ["Total Used Memory"] = OnceASecond(static () => Environment.WorkingSet),
        ["Total Reserved Memory"] = OnceASecond(static () =>
        {
            using var program = Process.GetCurrentProcess();
            return program.PrivateMemorySize64;
        }),
        ["System Used Memory"] = OnceASecond(static () => Environment.WorkingSet),
        ["Audio Used Memory"] = static () => Recording.MemoryUse.Bytes,
        ["Audio Reserved Memory"] = static () => Recording.MemoryUse.Bytes + AudioStream.MemoryUse.Bytes,
        ["Video Used Memory"] = static () => FrameReader.FrameMemory.Bytes,
        ["Video Reserved Memory"] = static () => FrameReader.FrameMemory.Bytes + FrameReader.FileMemory.Bytes
    };

    /// <summary>Whoever draws or plays tells here what it counts.</summary>
    public static void Register(string name, Func<long> read) => all[name] = read;

    public static long Read(string name) => all.TryGetValue(name, out var read) ? read() : 0;

    /// <summary>For what only the system knows, which takes its time.</summary>
    private static Func<long> OnceASecond(Func<long> ask)
    {
        double nextTime = double.NegativeInfinity;
        long value = 0;
        return () =>
        {
            if (Clock.RealTime < nextTime) return value;
            nextTime = Clock.RealTime + 1;
            return value = ask();
        };
    }
}
