using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Desktop;

/// <summary>Finds the monitors that an X server uses, without those that are switched off.</summary>
/// <remarks>
/// The window library goes on listing a monitor that is switched off but still plugged in. The work area of the
/// desktop doesn't tell these monitors apart: a panel on one monitor can exclude another one from it.
/// </remarks>
internal static unsafe partial class XMonitors
{
    private const string Library = "libXrandr.so.2";

    [StructLayout(LayoutKind.Sequential)]
    private struct Monitor
    {
        public nuint Name;
        public int IsPrimary, IsAutomatic, OutputCount, X, Y, Width, Height, MillimetreWidth, MillimetreHeight;
        public nint Outputs;
    }

    public static bool IsAvailable { get; } = NativeLibrary.TryLoad(Library, out _);

    /// <summary>Returns the bounds of these monitors, from the upper left corner of the desktop.</summary>
    /// <param name="window">Any window on this server.</param>
    public static List<SDL_Rect> Find(SDL_Window* window)
    {
        var properties = SDL_GetWindowProperties(window);
        nint display = SDL_GetPointerProperty(properties, SDL_PROP_WINDOW_X11_DISPLAY_POINTER, 0);
        int count = 0;
        var monitors = XRRGetMonitors(display, XDefaultRootWindow(display), onlyActive: 1, &count);
        var found = new List<SDL_Rect>();
        for (int i = 0; i < count; i++)
        {
            var monitor = monitors[i];
            found.Add(new() { x = monitor.X, y = monitor.Y, w = monitor.Width, h = monitor.Height });
        }
        if (monitors != null) XRRFreeMonitors(monitors);
        return found;
    }

    [LibraryImport("libX11.so.6")] private static partial nuint XDefaultRootWindow(nint display);
    [LibraryImport(Library)] private static partial Monitor* XRRGetMonitors(nint display, nuint window, int onlyActive, int* count);
    [LibraryImport(Library)] private static partial void XRRFreeMonitors(Monitor* monitors);
}
