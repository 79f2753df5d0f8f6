using System.Runtime.InteropServices;
using System.Threading;
using SDL;
using static SDL.SDL3;

namespace Desktop;

/// <summary>
/// Notices when the connection to the Wayland compositor is lost, for example because the user's session has ended.
/// </summary>
/// <remarks>
/// A function that reads events or shows an image may then never return: it repeats until all received events are
/// handled, but the Wayland library handles none after an error. Checking <see cref="IsLost"/> before the call is not
/// enough, because the connection can be lost during it. So each of these calls has to be between
/// <see cref="BeginCall"/> and <see cref="EndCall"/>. If it hangs, another thread saves the game and ends the program.
/// </remarks>
internal static unsafe partial class WaylandConnection
{
    private const string Library = "libwayland-client.so.0";

    // Milliseconds
    private const int CheckInterval = 1000;                 // between two checks whether the main thread hangs
    private const int WakeInterval = 200;                   // after which ShowWindow causes an event

    private static nint s_display;
    private static Timer? s_timer;
    private static bool s_isCalling;                        // whether the main thread is between BeginCall and EndCall

    /// <summary>Always false on systems without Wayland.</summary>
    public static bool IsLost => s_display != 0 && GetError(s_display) != 0;

    public static void Watch()
    {
        var properties = SDL_GetGlobalProperties();
        s_display = SDL_GetPointerProperty(properties, SDL_PROP_GLOBAL_VIDEO_WAYLAND_WL_DISPLAY_POINTER, 0);
        s_timer ??= new(static _ => EndIfHanging(), null, CheckInterval, CheckInterval);
    }

    /// <summary>Shows a window for the first time.</summary>
    /// <remarks>
    /// The window library waits until the compositor answers. But it sometimes waits for another event after it has
    /// handled the answer, and none might ever come. So another thread sends requests that the compositor answers with
    /// an event.
    /// </remarks>
    public static void ShowWindow(SDL_Window* window)
    {
        var isShown = new ManualResetEventSlim();
        var thread = new Thread(() =>
        {
            while (!isShown.Wait(WakeInterval))
            {
                nint queue = CreateQueue(s_display);
                AwaitAnswer(s_display, queue);
                DestroyQueue(queue);
            }
        }) { IsBackground = true };
        if (!BeginCall()) return;
        if (s_display != 0) thread.Start();
        SDL_ShowWindow(window);
        EndCall();
        isShown.Set();
    }

    /// <summary>Returns false if the connection is lost, so that the function must not be called.</summary>
    public static bool BeginCall()
    {
        if (IsLost) return false;
        Volatile.Write(ref s_isCalling, true);
        return true;
    }

    /// <summary>
    /// Never returns if another thread is already saving the game, because both threads would change the same objects.
    /// </summary>
    public static void EndCall()
    {
        if (!Interlocked.Exchange(ref s_isCalling, false)) new ManualResetEvent(false).WaitOne();
    }

    private static void EndIfHanging()
    {
        if (!IsLost || !Interlocked.Exchange(ref s_isCalling, false)) return;
        FrameLoop.BecomeMainThread();
        SessionEnd.SaveAndExit(exitCode: 0);          // as when the main thread notices it
    }

    [LibraryImport(Library, EntryPoint = "wl_display_get_error")] private static partial int GetError(nint display);
    [LibraryImport(Library, EntryPoint = "wl_display_create_queue")] private static partial nint CreateQueue(nint display);
    [LibraryImport(Library, EntryPoint = "wl_display_roundtrip_queue")] private static partial int AwaitAnswer(nint display, nint queue);
    [LibraryImport(Library, EntryPoint = "wl_event_queue_destroy")] private static partial void DestroyQueue(nint queue);
}
