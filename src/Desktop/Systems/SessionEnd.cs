using System.Runtime.InteropServices;
using System.Threading;

namespace Desktop;

/// <summary>
/// Saves the game and ends the program when the connection to the display is lost, because the user's session has
/// ended.
/// </summary>
internal static partial class SessionEnd
{
    /// <summary>Milliseconds after which the program ends, even if saving hangs.</summary>
    /// <remarks>This can happen because of the disk, for example.</remarks>
    private const int SaveTimeout = 5000;

    /// <summary>Ends the program without further cleanup: not even the window can be closed any more.</summary>
    public static void SaveAndExit(int exitCode)
    {
        using var limit = new Timer(static _ => Exit(1), null, SaveTimeout, Timeout.Infinite);
        Window.RaiseSessionEnding();
        Exit(exitCode);
    }

    [LibraryImport("libc", EntryPoint = "_exit")] private static partial void Exit(int code);
}
