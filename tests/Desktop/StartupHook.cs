using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Threading;
using SDL;

/// <summary>
/// Makes the window library hang while it reads events. The runtime calls this class in a program whose variable
/// DOTNET_STARTUP_HOOKS names this assembly.
/// </summary>
/// <remarks>The runtime only finds a class with this name, without a namespace.</remarks>
internal static unsafe class StartupHook
{
    /// <summary>A file in the player's folder, which is created when the library hangs.</summary>
    public const string Hanging = "Hanging";
    /// <summary>A preference that is only set when the program saves because it may be ended.</summary>
    public const string SavedLast = "SavedLast";

    public static void Initialize()
    {
        App.Program = Assembly.GetEntryAssembly()!;         // not the tests
        App.Started += static () => SDL3.SDL_AddEventWatch(&Hang, 0);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static SDLBool Hang(nint data, SDL_Event* received)
    {
        App.Paused += static _ => Preferences.Set(SavedLast, 1);
        File.Create(Path.Combine(App.UserFolder, Hanging)).Dispose();
        new ManualResetEvent(false).WaitOne();
        return true;
    }
}
