namespace Desktop;

/// <summary>
/// Where a driver draws in software, it takes the memory of large buffers anew in each frame and gives it back. A quarter of the frame went into
/// pages that the system had to clear; kept with the program they are there at once. Only Linux can be told so.
/// </summary>
internal static unsafe class SystemMemory
{
    public static void Keep()
    {
        const int trimFrom = -1, mapFrom = -3;
        var set = Find("mallopt");
        if (set == 0) return;
        ((delegate* unmanaged<int, int, int>)set)(trimFrom, 16 << 20);
        ((delegate* unmanaged<int, int, int>)set)(mapFrom, 1 << 20);
    }

    /// <summary>Gives back what lies free between things that are still needed.</summary>
    public static void GiveBack()
    {
        var trim = Find("malloc_trim");
        if (trim != 0) ((delegate* unmanaged<nint, int>)trim)(0);
    }

    private static nint Find(string name) => Native.Find("libc.so.6", name);
}
