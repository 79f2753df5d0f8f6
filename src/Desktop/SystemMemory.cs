using System.Globalization;
using System.Threading;

namespace Desktop;

/// <summary>
/// Makes the process keep freed memory. A driver that renders in software allocates large buffers in each frame and frees them again; a quarter of the
/// frame time went into memory pages that the system had to clear. Only possible on Linux.
/// </summary>
/// <remarks>After loading, the opposite is useful: memory that only loading needed is returned to the system.</remarks>
internal static unsafe class SystemMemory
{
    // Memory mappings at the last call. Only those that still exist are released: where a file was for just a moment, there may be something else by now.
    private static HashSet<string> lastMappings = [];

    public static void Keep()
    {
        const int trimThreshold = -1, mapThreshold = -3;
        var setOption = Find("mallopt");
        if (setOption == 0) return;
        ((delegate* unmanaged<int, int, int>)setOption)(trimThreshold, 16 << 20);
        ((delegate* unmanaged<int, int, int>)setOption)(mapThreshold, 1 << 20);
    }

    /// <summary>Gives free memory between used blocks back to the system.</summary>
    public static void ReleaseFree()
    {
        var trim = Find("malloc_trim");
        if (trim != 0) ((delegate* unmanaged<nint, int>)trim)(0);
    }

    /// <summary>
    /// Releases program code that was only needed for loading, mostly the shader compiler of a driver that renders in software. If it is needed again, the
    /// system restores it from its own copy within microseconds.
    /// </summary>
    public static void ReleaseCode()
    {
        const int dontNeed = 4;
        var advise = Find("madvise");
        if (advise == 0) return;
        var mappings = File.ReadLines("/proc/self/maps").Where(static line => line.Contains(" r-xp ") && line.Contains(".so") || line.Contains(" r--s ") && line.EndsWith(".dll")).ToHashSet();
        foreach (var line in mappings.Intersect(Interlocked.Exchange(ref lastMappings, mappings)))
        {
            var range = line[..line.IndexOf(' ')].Split('-');
            nint from = nint.Parse(range[0], NumberStyles.HexNumber), to = nint.Parse(range[1], NumberStyles.HexNumber);
            ((delegate* unmanaged<nint, nint, int, int>)advise)(from, to - from, dontNeed);
        }
    }

    private static nint Find(string name) => Native.Find("libc.so.6", name);
}
