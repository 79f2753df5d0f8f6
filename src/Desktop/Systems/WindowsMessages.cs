using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Desktop;

/// <summary>Receives the messages that Windows sends to the window, before the window library does.</summary>
/// <remarks>
/// The library's own hook for messages can't replace this class: it misses all messages that are sent without a queue,
/// such as the end of the session.
/// </remarks>
internal static unsafe partial class WindowsMessages
{
    private const int WindowProcedure = -4;
    private const uint EndSession = 0x16;
    private const uint PointerUp = 0x247;
    private const int IsCanceled = 0x8000;                  // in the upper half of wParam

    private const int AnyProcess = -1;

    private static SDL_Window* s_window;
    private static nint s_originalProcedure;

    public static void Listen(SDL_Window* target)
    {
        s_window = target;
        nint handle = SDL_GetPointerProperty(SDL_GetWindowProperties(s_window), SDL_PROP_WINDOW_WIN32_HWND_POINTER, 0);
        var procedure = (delegate* unmanaged[Stdcall]<nint, uint, nint, nint, nint>)&OnMessage;
        s_originalProcedure = SetWindowLongPtr(handle, WindowProcedure, (nint)procedure);
    }

    /// <summary>
    /// Allows all other programs to bring their windows to the foreground, such as an instance of this program that is
    /// already running.
    /// </summary>
    /// <remarks>
    /// By default, Windows only lets the program that was started last bring its window to the foreground.
    /// </remarks>
    public static void AllowOthersToForeground() => AllowSetForegroundWindow(AnyProcess);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvStdcall)])]
    private static nint OnMessage(nint handle, uint message, nint wParam, nint lParam)
    {
        if (message == PointerUp && (wParam >> 16 & IsCanceled) != 0)
            CancelTouch(new((short)lParam, (short)(lParam >> 16)));
        // The program may be terminated as soon as this method returns.
        if (message == EndSession && wParam != 0) SessionEnd.RaiseDetected();
        return CallWindowProc(s_originalProcedure, handle, message, wParam, lParam);
    }

    /// <summary>
    /// Cancels a touch that the system takes over, for example because it belongs to a swipe with three fingers.
    /// </summary>
    /// <remarks>The library only reports that the finger was lifted, which the game would take for a tap.</remarks>
    /// <param name="position">In pixels, from the upper left corner of the screen.</param>
    private static void CancelTouch(Vector2 position)
    {
        int x, y, width, height;
        SDL_GetWindowPosition(s_window, &x, &y);
        SDL_GetWindowSize(s_window, &width, &height);
        position = (position - new Vector2(x, y)) / new Vector2(width, height);
        // The system's number of the finger is not known to the library, so the position has to tell which one it is.
        SDL_Event nearest = default;
        float distance = float.PositiveInfinity;
        using var devices = SDL_GetTouchDevices();
        for (int i = 0; i < devices?.Count; i++)
        {
            using var fingers = SDL_GetTouchFingers(devices[i]);
            for (int j = 0; j < fingers?.Count; j++)
            {
                var finger = fingers[j];
                float found = Vector2.Distance(new(finger.x, finger.y), position);
                if (found < distance)
                {
                    distance = found;
                    nearest.tfinger = new()
                    {
                        type = SDL_EventType.SDL_EVENT_FINGER_CANCELED,
                        touchID = devices[i],
                        fingerID = finger.id,
                        x = finger.x,
                        y = finger.y
                    };
                }
            }
        }
        if (distance < float.PositiveInfinity) SDL_PushEvent(&nearest);
    }

    [LibraryImport("user32", EntryPoint = "SetWindowLongPtrW")] private static partial nint SetWindowLongPtr(nint window, int index, nint value);
    [LibraryImport("user32")] private static partial int AllowSetForegroundWindow(int process);
    [LibraryImport("user32", EntryPoint = "CallWindowProcW")] private static partial nint CallWindowProc(nint procedure, nint window, uint message, nint wParam, nint lParam);
}
