using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Desktop;

/// <summary>Notices when the connection to the X server is lost, for example because the user's session has ended.</summary>
internal static unsafe partial class XConnection
{
    private const int ExitTimeout = 5000;                   // milliseconds that saving may take after the connection is lost; then the program ends, even if saving hangs, for example because of the disk

    public static void Watch() => XSetIOErrorHandler(&OnLost);

    /// <summary>The library ends the program as soon as this method returns.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int OnLost(nint display)
    {
        using var limit = new System.Threading.Timer(static _ => _exit(1), null, ExitTimeout, System.Threading.Timeout.Infinite);
        Window.RaiseSessionEnding();
        // End the program without further cleanup: when the connection to the X server is lost, not even the window can be closed.
        _exit(1);
        return 0;
    }

    [LibraryImport("libX11.so.6")] private static partial nint XSetIOErrorHandler(delegate* unmanaged[Cdecl]<nint, int> handler);
    [LibraryImport("libc")] private static partial void _exit(int code);
}
