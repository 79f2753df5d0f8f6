using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Desktop;

/// <summary>Hears what the X server tells the window, as it comes in over the line: the drawing library gets it all the same.</summary>
internal static unsafe partial class XEvents
{
    private const int ButtonPress = 4, ButtonRelease = 5;
    private const int Patience = 5000;                       // milliseconds, for a disk that hangs

    private static delegate* unmanaged[Cdecl]<nint, ButtonEvent*, void*, int> read;

    /// <summary>To the window that this thread draws in.</summary>
    public static void Listen()
    {
        nint display = glXGetCurrentDisplay();
        if (display == 0) return;
        read = XESetWireToEvent(display, ButtonPress, &Read);
        XESetWireToEvent(display, ButtonRelease, &Read);
        XSetIOErrorHandler(&Lose);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int Read(nint display, ButtonEvent* into, void* from)
    {
        int isWanted = read(display, into, from);
        int button = into->Button switch { 1 => 0, 3 => 1, 2 => 2, _ => -1 };    // the others are the wheel
        if (button >= 0) Clicks.Add(new(button, (into->Type & 0x7F) == ButtonPress, new(into->X, into->Y)));
        return isWanted;
    }

    /// <summary>The server is gone. The library ends the program when this comes back, and nothing of the display can be used any more, not even to close it.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int Lose(nint display)
    {
        using var limit = new System.Threading.Timer(static _ => _exit(1), null, Patience, System.Threading.Timeout.Infinite);
        Window.RaiseSessionEnding();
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
    [LibraryImport("libX11.so.6")] private static partial nint XSetIOErrorHandler(delegate* unmanaged[Cdecl]<nint, int> lose);
    [LibraryImport("libc")] private static partial void _exit(int code);
    [LibraryImport("libX11.so.6")] private static partial delegate* unmanaged[Cdecl]<nint, ButtonEvent*, void*, int> XESetWireToEvent(nint display, int kind, delegate* unmanaged[Cdecl]<nint, ButtonEvent*, void*, int> read);
}
