using System.Runtime.InteropServices;
using System.Threading;
using static SDL.SDL3;

namespace Desktop;

/// <summary>Notices when the connection to the Wayland compositor is lost, for example because the user's session has ended.</summary>
/// <remarks>
/// A function that reads events or shows an image may then never return: it repeats until all received events are handled, but the Wayland library handles none
/// after an error. Checking <see cref="IsLost"/> before the call is not enough, because the connection can be lost during it. So each of these calls has to be
/// between <see cref="BeginCall"/> and <see cref="EndCall"/>. If it hangs, another thread saves the game and ends the program.
/// </remarks>
internal static partial class WaylandConnection
{
    private const int CheckInterval = 1000;                 // milliseconds between two checks whether the main thread hangs

    private static nint display;
    private static Timer? timer;
    private static bool isCalling;                          // whether the main thread is between BeginCall and EndCall

    /// <summary>Always false on systems without Wayland.</summary>
    public static bool IsLost => display != 0 && GetError(display) != 0;

    public static void Watch()
    {
        display = SDL_GetPointerProperty(SDL_GetGlobalProperties(), SDL_PROP_GLOBAL_VIDEO_WAYLAND_WL_DISPLAY_POINTER, 0);
        timer ??= new(static _ => EndIfHanging(), null, CheckInterval, CheckInterval);
    }

    /// <summary>Returns false if the connection is lost, so that the function must not be called.</summary>
    public static bool BeginCall()
    {
        if (IsLost) return false;
        Volatile.Write(ref isCalling, true);
        return true;
    }

    /// <summary>Never returns if another thread is already saving the game, because both threads would change the same objects.</summary>
    public static void EndCall()
    {
        if (!Interlocked.Exchange(ref isCalling, false)) new ManualResetEvent(false).WaitOne();
    }

    private static void EndIfHanging()
    {
        if (!IsLost || !Interlocked.Exchange(ref isCalling, false)) return;
        FrameLoop.BecomeMainThread();
        SessionEnd.SaveAndExit();
    }

    [LibraryImport("libwayland-client.so.0", EntryPoint = "wl_display_get_error")] private static partial int GetError(nint display);
}
