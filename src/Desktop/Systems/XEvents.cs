using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Desktop;

/// <summary>Receives the window's events as they arrive from the X server. The graphics library still gets them afterwards.</summary>
internal static unsafe partial class XEvents
{
    private const int ButtonPress = 4, ButtonRelease = 5;
    private const int ExitTimeout = 5000;                   // milliseconds that saving may take after the connection to the X server is lost; then the program ends, even if saving hangs, for example because of the disk

    // The library's function that converts a message from the X server to an event.
    private static delegate* unmanaged[Cdecl]<nint, ButtonEvent*, void*, int> originalConverter;

    /// <summary>Begins to receive events. Must be called on the thread that draws to the window.</summary>
    public static void Listen()
    {
        nint display = glXGetCurrentDisplay();
        if (display == 0) return;
        originalConverter = XESetWireToEvent(display, ButtonPress, &OnButtonEvent);
        XESetWireToEvent(display, ButtonRelease, &OnButtonEvent);
        XSetIOErrorHandler(&OnConnectionLost);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int OnButtonEvent(nint display, ButtonEvent* target, void* source)
    {
        int isWanted = originalConverter(display, target, source);
        int button = target->Button switch { 1 => 0, 3 => 1, 2 => 2, _ => -1 };     // all other button numbers belong to the mouse wheel
        if (button >= 0) Clicks.Add(new(button, (target->Type & 0x7F) == ButtonPress, new(target->X, target->Y)));
        return isWanted;
    }

    /// <summary>Called when the connection to the X server is lost. The library ends the program as soon as this method returns.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int OnConnectionLost(nint display)
    {
        using var limit = new System.Threading.Timer(static _ => _exit(1), null, ExitTimeout, System.Threading.Timeout.Infinite);
        Window.RaiseSessionEnding();
        // End the program without further cleanup: when the connection to the X server is lost, not even the window can be closed.
        _exit(1);
        return 0;
    }

    [StructLayout(LayoutKind.Explicit)]
    private struct ButtonEvent
    {
        [FieldOffset(0)] public int Type;
        [FieldOffset(64)] public int X;
        [FieldOffset(68)] public int Y;
        [FieldOffset(84)] public int Button;
    }

    [LibraryImport("libGL.so.1")] private static partial nint glXGetCurrentDisplay();
    [LibraryImport("libX11.so.6")] private static partial nint XSetIOErrorHandler(delegate* unmanaged[Cdecl]<nint, int> handler);
    [LibraryImport("libc")] private static partial void _exit(int code);
    [LibraryImport("libX11.so.6")] private static partial delegate* unmanaged[Cdecl]<nint, ButtonEvent*, void*, int> XESetWireToEvent(nint display, int kind, delegate* unmanaged[Cdecl]<nint, ButtonEvent*, void*, int> converter);
}
