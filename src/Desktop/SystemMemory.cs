using System.Globalization;
using System.Threading;

namespace Desktop;

/// <summary>
/// Where a driver draws in software, it takes the memory of large buffers anew in each frame and gives it back. A quarter of the frame went into
/// pages that the system had to clear; kept with the program they are there at once. Only Linux can be told so.
/// </summary>
/// <remarks>After loading it is the other way around: what only loading needed goes back to the system.</remarks>
internal static unsafe class SystemMemory
{
    // As it lay the last time. Only what stays is given back: where a file was looked into for a moment, something else may lie the next.
    private static HashSet<string> code = [];

    public static void Keep()
    {
        const int trimFrom = -1, mapFrom = -3;
        var set = Find("mallopt");
        if (set == 0) return;
        ((delegate* unmanaged<int, int, int>)set)(trimFrom, 16 << 20);
        ((delegate* unmanaged<int, int, int>)set)(mapFrom, 1 << 20);
    }

    /// <summary>Gives back what lies free between things that are still needed.</summary>
    public static void ReleaseFree()
    {
        var trim = Find("malloc_trim");
        if (trim != 0) ((delegate* unmanaged<nint, int>)trim)(0);
    }

    /// <summary>
    /// Gives back the code that only loading needed, most of it the compiler of a driver that draws in software. What is needed again comes from the
    /// system's own copy, within microseconds.
    /// </summary>
    public static void ReleaseCode()
    {
        const int notNeeded = 4;
        var advise = Find("madvise");
        if (advise == 0) return;
        var now = File.ReadLines("/proc/self/maps").Where(static line => line.Contains(" r-xp ") && line.Contains(".so") || line.Contains(" r--s ") && line.EndsWith(".dll")).ToHashSet();
        foreach (var line in now.Intersect(Interlocked.Exchange(ref code, now)))
        {
            var ends = line[..line.IndexOf(' ')].Split('-');
            nint from = nint.Parse(ends[0], NumberStyles.HexNumber), to = nint.Parse(ends[1], NumberStyles.HexNumber);
            ((delegate* unmanaged<nint, nint, int, int>)advise)(from, to - from, notNeeded);
        }
    }

    private static nint Find(string name) => Native.Find("libc.so.6", name);
}
