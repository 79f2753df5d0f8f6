using System.Globalization;
using System.Threading;

namespace Desktop;

/// <summary>Controls which freed memory the process keeps, and which it returns to the system.</summary>
/// <remarks>Only has an effect on Linux.</remarks>
internal static unsafe class SystemMemory
{
    // The memory mappings of program code at the last call of ReleaseCode.
    private static HashSet<string> s_lastMappings = [];

    /// <summary>
    /// Keeps freed memory, because a driver that renders in software allocates large buffers in each frame and frees
    /// them again.
    /// </summary>
    /// <remarks>
    /// If these buffers were returned to the system each time, clearing their memory pages again would take a quarter
    /// of the frame time.
    /// </remarks>
    public static void Keep()
    {
        const int trimThreshold = -1, mapThreshold = -3;
        var setOption = Find("mallopt");
        if (setOption == 0) return;
        ((delegate* unmanaged<int, int, int>)setOption)(trimThreshold, 16 << 20);
        ((delegate* unmanaged<int, int, int>)setOption)(mapThreshold, 1 << 20);
    }

    /// <summary>
    /// Returns all free memory to the system, including the gaps between blocks that are still in use.
    /// </summary>
    public static void ReleaseFree()
    {
        var trim = Find("malloc_trim");
        if (trim != 0) ((delegate* unmanaged<nint, int>)trim)(0);
    }

    /// <summary>
    /// Releases the memory of program code that was only needed for loading, mostly the shader compiler of a driver
    /// that renders in software.
    /// </summary>
    /// <remarks>
    /// The released code can still be run: the system then reloads it from its file cache within microseconds.
    /// </remarks>
    public static void ReleaseCode()
    {
        const int dontNeed = 4;
        var advise = Find("madvise");
        if (advise == 0) return;
        var mappings = File.ReadLines("/proc/self/maps").Where(IsCode).ToHashSet();
        // Release only the mappings that already existed at the previous call. A newer one may disappear during this
        // call, and its addresses may then contain other data.
        foreach (var line in mappings.Intersect(Interlocked.Exchange(ref s_lastMappings, mappings)))
        {
            var range = line[..line.IndexOf(' ')].Split('-');
            nint from = nint.Parse(range[0], NumberStyles.HexNumber), to = nint.Parse(range[1], NumberStyles.HexNumber);
            ((delegate* unmanaged<nint, nint, int, int>)advise)(from, to - from, dontNeed);
        }

        static bool IsCode(string line) =>
            line.Contains(" r-xp ") && line.Contains(".so") || line.Contains(" r--s ") && line.EndsWith(".dll");
    }

    private static nint Find(string name) => Native.Find("libc.so.6", name);
}
