using System.Runtime.InteropServices;
using System.Threading.Tasks;

namespace Desktop;

/// <summary>Has the system leave the screen on while somebody watches and touches nothing. It ends with the program, however that ends.</summary>
internal static partial class ScreenSleep
{
    private const uint LastingWindows = 0x80000000, DisplayWindows = 2;
    private const uint On = 255, Utf8 = 0x08000100;

    private static bool isPutOff;
    private static uint assertion;                           // on macOS
    private static nint line;                                // to the desktop of Linux: what was asked for over it holds as long as it does
    private static Task talk = Task.CompletedTask;

    /// <summary>May be told in every frame.</summary>
    public static void Prevent(bool isWanted)
    {
        if (isWanted != isPutOff) Change(isWanted);
    }

    private static void Change(bool isWanted)
    {
        isPutOff = isWanted;
        if (OperatingSystem.IsWindows()) _ = SetThreadExecutionState(isWanted ? LastingWindows | DisplayWindows : LastingWindows);
        else if (OperatingSystem.IsMacOS()) Assert(isWanted);
        else talk = talk.ContinueWith(_ => Guard.Run(() => Ask(isWanted)), TaskScheduler.Default);         // the desktop may take its time to answer
    }

    private static void Assert(bool isWanted)
    {
        if (!isWanted)
        {
            _ = IOPMAssertionRelease(assertion);
            return;
        }
        nint kind = CFStringCreateWithCString(0, "PreventUserIdleDisplaySleep", Utf8), who = CFStringCreateWithCString(0, App.ProductName, Utf8);
        _ = IOPMAssertionCreateWithName(kind, On, who, out assertion);
        CFRelease(kind);
        CFRelease(who);
    }

    private static unsafe void Ask(bool isWanted)
    {
        if (line != 0)
        {
            dbus_connection_close(line);
            dbus_connection_unref(line);
            line = 0;
        }
        if (!isWanted || !NativeLibrary.TryLoad(DBus, out _) || (line = dbus_bus_get_private(0, 0)) == 0) return;
        dbus_connection_set_exit_on_disconnect(line, 0);
        nint call = dbus_message_new_method_call("org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver", "org.freedesktop.ScreenSaver", "Inhibit");
        byte* place = stackalloc byte[128];                  // more than any version of the library writes there
        dbus_message_iter_init_append(call, place);
        foreach (var word in (ReadOnlySpan<string>)[App.ProductName, "film"])
        {
            nint text = Marshal.StringToCoTaskMemUTF8(word);
            dbus_message_iter_append_basic(place, 's', &text);
            Marshal.FreeCoTaskMem(text);
        }
        dbus_connection_send(line, call, 0);
        dbus_connection_flush(line);
        dbus_message_unref(call);
    }

    private const string Power = "/System/Library/Frameworks/IOKit.framework/IOKit", Core = "/System/Library/Frameworks/CoreFoundation.framework/CoreFoundation", DBus = "libdbus-1.so.3";

    [LibraryImport("kernel32")] private static partial uint SetThreadExecutionState(uint what);

    [LibraryImport(Power)] private static partial int IOPMAssertionCreateWithName(nint kind, uint level, nint name, out uint made);
    [LibraryImport(Power)] private static partial int IOPMAssertionRelease(uint made);
    [LibraryImport(Core, StringMarshalling = StringMarshalling.Utf8)] private static partial nint CFStringCreateWithCString(nint allocator, string text, uint encoding);
    [LibraryImport(Core)] private static partial void CFRelease(nint made);

    [LibraryImport(DBus)] private static partial nint dbus_bus_get_private(int bus, nint error);
    [LibraryImport(DBus)] private static partial void dbus_connection_set_exit_on_disconnect(nint connection, int isSo);
    [LibraryImport(DBus)] private static partial void dbus_connection_close(nint connection);
    [LibraryImport(DBus)] private static partial void dbus_connection_unref(nint connection);
    [LibraryImport(DBus)] private static partial void dbus_connection_flush(nint connection);
    [LibraryImport(DBus)] private static partial int dbus_connection_send(nint connection, nint message, nint serial);
    [LibraryImport(DBus, StringMarshalling = StringMarshalling.Utf8)] private static partial nint dbus_message_new_method_call(string to, string path, string kind, string method);
    [LibraryImport(DBus)] private static partial void dbus_message_unref(nint message);
    [LibraryImport(DBus)] private static unsafe partial void dbus_message_iter_init_append(nint message, byte* place);
    [LibraryImport(DBus)] private static unsafe partial int dbus_message_iter_append_basic(byte* place, int kind, nint* value);
}
