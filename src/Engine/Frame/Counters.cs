using System.Diagnostics;

namespace Engine;

/// <summary>
/// Performance counters by name, to be displayed while the game runs. Counters that the engine does not have, such as
/// the memory that a profiler uses, are always 0.
/// </summary>
public static class Counters
{
    private static readonly Dictionary<string, Func<long>> s_all = new()
    {
        ["GC Used Memory"] = static () => GC.GetTotalMemory(false),
        ["GC Reserved Memory"] = static () => GC.GetGCMemoryInfo().TotalCommittedBytes,
        ["Total Used Memory"] = OnceASecond(static () => Environment.WorkingSet),
        ["Total Reserved Memory"] = OnceASecond(static () =>
        {
            using var process = Process.GetCurrentProcess();
            return process.PrivateMemorySize64;
        }),
        ["System Used Memory"] = OnceASecond(static () => Environment.WorkingSet),
        ["Audio Used Memory"] = static () => Recording.MemoryUse.Bytes,
        ["Audio Reserved Memory"] = static () => Recording.MemoryUse.Bytes + AudioStream.MemoryUse.Bytes,
        ["Video Used Memory"] = static () => FrameReader.FrameMemory.Bytes,
        ["Video Reserved Memory"] = static () => FrameReader.FrameMemory.Bytes + FrameReader.FileMemory.Bytes
    };

    /// <summary>Adds a performance counter that another project measures, for example the renderer.</summary>
    public static void Register(string name, Func<long> read) => s_all[name] = read;

    public static long Read(string name) => s_all.TryGetValue(name, out var read) ? read() : 0;

    /// <summary>Updates a value only once a second: the operating system takes some time to determine it.</summary>
    private static Func<long> OnceASecond(Func<long> query)
    {
        double nextTime = double.NegativeInfinity;
        long value = 0;
        return () =>
        {
            if (Clock.RealTime < nextTime) return value;
            nextTime = Clock.RealTime + 1;
            return value = query();
        };
    }
}
