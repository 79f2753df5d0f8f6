using System.Runtime.InteropServices;
using System.Threading;

namespace Desktop;

/// <summary>Lets the app save when the user's session ends.</summary>
internal static partial class SessionEnd
{
    /// <summary>Milliseconds after which the program ends, even if saving hangs.</summary>
    /// <remarks>This can happen because of the disk, for example.</remarks>
    private const int SaveTimeout = 5000;

    /// <summary>Raised when the user's session ends or the display is disconnected.</summary>
    /// <remarks>The program may be terminated as soon as the handlers return.</remarks>
    public static event Action? Detected;

    public static void RaiseDetected() => Guard.Raise(Detected);

    /// <summary>Saves the game and ends the program, because the connection to the display is lost.</summary>
    /// <remarks>There is no further cleanup: not even the window can be closed any more.</remarks>
    public static void SaveAndExit(int exitCode)
    {
        using var limit = new Timer(static _ => Exit(1), null, SaveTimeout, Timeout.Infinite);
        RaiseDetected();
        Exit(exitCode);
    }

    [LibraryImport("libc", EntryPoint = "_exit")] private static partial void Exit(int code);
}
