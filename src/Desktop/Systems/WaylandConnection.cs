using System.Runtime.InteropServices;
using static SDL.SDL3;

namespace Desktop;

/// <summary>Notices when the connection to the Wayland compositor is lost, for example because the user's session has ended.</summary>
internal static partial class WaylandConnection
{
    private static nint display;

    /// <summary>Always false on systems without Wayland.</summary>
    /// <remarks>The functions of the window library that show an image or read events may never return while this is true.</remarks>
    public static bool IsLost => display != 0 && GetError(display) != 0;

    public static void Watch() => display = SDL_GetPointerProperty(SDL_GetGlobalProperties(), SDL_PROP_GLOBAL_VIDEO_WAYLAND_WL_DISPLAY_POINTER, 0);

    [LibraryImport("libwayland-client.so.0", EntryPoint = "wl_display_get_error")] private static partial int GetError(nint display);
}
