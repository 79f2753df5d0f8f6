using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Desktop;

/// <summary>
/// Notices when the connection to the X server is lost, for example because the user's session has ended, and keeps the
/// program running after other errors.
/// </summary>
internal static unsafe partial class XConnection
{
    [StructLayout(LayoutKind.Sequential)]
    private struct Error
    {
        public int Type;
        public nint Display;
        public nuint Resource, SerialNumber;
        public byte Code, Request, MinorRequest;
    }

    public static void Watch()
    {
        XSetIOErrorHandler(&OnLost);
        XSetErrorHandler(&OnError);
    }

    /// <summary>
    /// By default, the library would end the program. But errors can be harmless: for example, the window manager may
    /// remove the frame of the window while the program asks for its position.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int OnError(nint display, Error* error)
    {
        Log.Warning($"The X server has refused request {error->Request}.{error->MinorRequest} with error {error->Code}");
        return 0;
    }

    /// <summary>The library ends the program as soon as this method returns.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int OnLost(nint display)
    {
        SessionEnd.SaveAndExit(exitCode: 1);
        return 0;
    }

    [LibraryImport("libX11.so.6")] private static partial nint XSetIOErrorHandler(delegate* unmanaged[Cdecl]<nint, int> handler);
    [LibraryImport("libX11.so.6")] private static partial nint XSetErrorHandler(delegate* unmanaged[Cdecl]<nint, Error*, int> handler);
}
