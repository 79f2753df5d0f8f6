using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Desktop;

/// <summary>Receives the messages that Windows sends to the window, before the window library does.</summary>
internal static unsafe partial class WindowsMessages
{
    private const int WindowProcedure = -4;
    private const uint EndSession = 0x16;
    private const uint QueryGestures = 0x2CC;
    private const nint NoPressAndHold = 1;

    private const int AnyProcess = -1;

    private static nint originalProcedure;

    public static void Listen(nint window) =>
        originalProcedure = SetWindowLongPtr(window, WindowProcedure, (nint)(delegate* unmanaged[Stdcall]<nint, uint, nint, nint, nint>)&OnMessage);

    /// <summary>Allows all other programs to bring their windows to the foreground, such as an instance of this program that is already running.</summary>
    /// <remarks>By default, Windows only lets the program that was started last bring its window to the foreground.</remarks>
    public static void AllowOthersToForeground() => AllowSetForegroundWindow(AnyProcess);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvStdcall)])]
    private static nint OnMessage(nint window, uint message, nint wParam, nint lParam)
    {
        // Disable the gesture that turns a resting finger into a right click. With it, Windows would draw a square around the finger.
        if (message == QueryGestures) return NoPressAndHold;
        if (message == EndSession && wParam != 0) Window.RaiseSessionEnding();      // the program may be terminated as soon as this method returns
        return CallWindowProc(originalProcedure, window, message, wParam, lParam);
    }

    [LibraryImport("user32", EntryPoint = "SetWindowLongPtrW")] private static partial nint SetWindowLongPtr(nint window, int index, nint value);
    [LibraryImport("user32")] private static partial int AllowSetForegroundWindow(int process);
    [LibraryImport("user32", EntryPoint = "CallWindowProcW")] private static partial nint CallWindowProc(nint procedure, nint window, uint message, nint wParam, nint lParam);
}
