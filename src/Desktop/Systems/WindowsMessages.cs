using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Desktop;

/// <summary>Hears what Windows tells the window, before the drawing library does.</summary>
internal static unsafe partial class WindowsMessages
{
    private const int Procedure = -4;
    private const uint LeftDown = 0x201, LeftUp = 0x202, RightDown = 0x204, RightUp = 0x205, MiddleDown = 0x207, MiddleUp = 0x208;
    private const uint EndSession = 0x16;
    private const uint WhichGestures = 0x2CC;
    private const nint NoPressAndHold = 1;

    private const int Anybody = -1;

    private static nint library;

    public static void Listen(void* window) =>
        library = SetWindowLongPtr((nint)window, Procedure, (nint)(delegate* unmanaged[Stdcall]<nint, uint, nint, nint, nint>)&Hear);

    /// <summary>Who was started last may take the front, and may leave it to somebody else.</summary>
    public static void LetOthersComeForward() => AllowSetForegroundWindow(Anybody);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvStdcall)])]
    private static nint Hear(nint window, uint message, nint word, nint place)
    {
        (int Button, bool IsDown)? click = message switch
        {
            LeftDown => (0, true), LeftUp => (0, false),
            RightDown => (1, true), RightUp => (1, false),
            MiddleDown => (2, true), MiddleUp => (2, false),
            _ => null
        };
        if (click is var (button, isDown)) Clicks.Add(new(button, isDown, new((short)place, (short)(place >> 16))));
        // Or a finger that rests would only count once it moves, and mean the right button.
        if (message == WhichGestures) return NoPressAndHold;
        if (message == EndSession && word != 0) Window.RaiseSessionEnding();         // once answered, the program may end at any moment
        return CallWindowProc(library, window, message, word, place);
    }

    [LibraryImport("user32", EntryPoint = "SetWindowLongPtrW")] private static partial nint SetWindowLongPtr(nint window, int what, nint value);
    [LibraryImport("user32")] private static partial int AllowSetForegroundWindow(int process);
    [LibraryImport("user32", EntryPoint = "CallWindowProcW")] private static partial nint CallWindowProc(nint procedure, nint window, uint message, nint word, nint place);
}
