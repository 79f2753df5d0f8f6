using System.Diagnostics;

namespace Engine;

/// <summary>What a frame costs, by name, for people who look at the figures while the game runs. Unknown names read 0.</summary>
public static class Counters
{
    private static readonly Dictionary<string, Func<long>> all = new()
    {
        ["GC Used Memory"] = static () => GC.GetTotalMemory(false),
        ["GC Reserved Memory"] = static () => GC.GetGCMemoryInfo().TotalCommittedBytes,
        ["Total Used Memory"] = static () => Environment.WorkingSet,
        ["Total Reserved Memory"] = static () => Process.GetCurrentProcess().PrivateMemorySize64,
        ["System Used Memory"] = static () => Environment.WorkingSet
    };

    /// <summary>Whoever draws or plays tells here what it counts.</summary>
    public static void Register(string name, Func<long> read) => all[name] = read;

    public static long Read(string name) => all.TryGetValue(name, out var read) ? read() : 0;
}
