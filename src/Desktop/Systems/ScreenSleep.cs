using System.Runtime.InteropServices;
using System.Threading.Tasks;

namespace Desktop;

/// <summary>
/// Keeps the monitor awake while the player watches without any input. When the program ends, even by a crash, the system lets the monitor sleep again.
/// </summary>
internal static partial class ScreenSleep
{
    private const uint ContinuousWindows = 0x80000000, DisplayWindows = 2;
    private const uint On = 255, Utf8 = 0x08000100;

    private static bool isPrevented;
    private static uint assertion;                          // macOS: the ID of the request to keep the monitor awake
    private static nint connection;                         // Linux: a connection to the desktop; the monitor stays awake while this connection is open
    private static Task pendingRequest = Task.CompletedTask;

    /// <summary>Keeps the screen on, or lets the system turn it off again. Can be called in every frame: the system is only notified of changes.</summary>
    public static void Prevent(bool prevent)
    {
        if (prevent != isPrevented) Change(prevent);
    }

    private static void Change(bool prevent)
    {
        isPrevented = prevent;
        if (OperatingSystem.IsWindows()) _ = SetThreadExecutionState(prevent ? ContinuousWindows | DisplayWindows : ContinuousWindows);
        else if (OperatingSystem.IsMacOS()) ChangeOnMac(prevent);
        else pendingRequest = pendingRequest.ContinueWith(_ => Guard.Run(() => ChangeOnLinux(prevent)), TaskScheduler.Default);        // in the background, because the desktop may take a while to respond
    }

    private static void ChangeOnMac(bool prevent)
    {
        if (!prevent)
        {
            _ = IOPMAssertionRelease(assertion);
            return;
        }
        nint kind = CFStringCreateWithCString(0, "PreventUserIdleDisplaySleep", Utf8), name = CFStringCreateWithCString(0, App.ProductName, Utf8);
        _ = IOPMAssertionCreateWithName(kind, On, name, out assertion);
        CFRelease(kind);
        CFRelease(name);
    }

    private static unsafe void ChangeOnLinux(bool prevent)
    {
        if (connection != 0)
        {
            dbus_connection_close(connection);
            dbus_connection_unref(connection);
            connection = 0;
        }
        if (!prevent || !NativeLibrary.TryLoad(DBus, out _) || (connection = dbus_bus_get_private(0, 0)) == 0) return;
        dbus_connection_set_exit_on_disconnect(connection, 0);
        nint call = dbus_message_new_method_call("org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver", "org.freedesktop.ScreenSaver", "Inhibit");
        byte* iterator = stackalloc byte[128];              // memory for an iterator of the library; in all versions of the library, the iterator is smaller than this
        dbus_message_iter_init_append(call, iterator);
        foreach (var argument in (ReadOnlySpan<string>)[App.ProductName, "film"])   // the name of the program, and the reason for the request
        {
            nint pointer = Marshal.StringToCoTaskMemUTF8(argument);
            dbus_message_iter_append_basic(iterator, 's', &pointer);
            Marshal.FreeCoTaskMem(pointer);
        }
        dbus_connection_send(connection, call, 0);
        dbus_connection_flush(connection);
        dbus_message_unref(call);
    }

    private const string Power = "/System/Library/Frameworks/IOKit.framework/IOKit", Core = "/System/Library/Frameworks/CoreFoundation.framework/CoreFoundation", DBus = "libdbus-1.so.3";

    [LibraryImport("kernel32")] private static partial uint SetThreadExecutionState(uint flags);

    [LibraryImport(Power)] private static partial int IOPMAssertionCreateWithName(nint kind, uint level, nint name, out uint result);
    [LibraryImport(Power)] private static partial int IOPMAssertionRelease(uint assertion);
    [LibraryImport(Core, StringMarshalling = StringMarshalling.Utf8)] private static partial nint CFStringCreateWithCString(nint allocator, string text, uint encoding);
    [LibraryImport(Core)] private static partial void CFRelease(nint reference);

    [LibraryImport(DBus)] private static partial nint dbus_bus_get_private(int bus, nint error);
    [LibraryImport(DBus)] private static partial void dbus_connection_set_exit_on_disconnect(nint connection, int isEnabled);
    [LibraryImport(DBus)] private static partial void dbus_connection_close(nint connection);
    [LibraryImport(DBus)] private static partial void dbus_connection_unref(nint connection);
    [LibraryImport(DBus)] private static partial void dbus_connection_flush(nint connection);
    [LibraryImport(DBus)] private static partial int dbus_connection_send(nint connection, nint message, nint serial);
    [LibraryImport(DBus, StringMarshalling = StringMarshalling.Utf8)] private static partial nint dbus_message_new_method_call(string destination, string path, string interfaceName, string method);
    [LibraryImport(DBus)] private static partial void dbus_message_unref(nint message);
    [LibraryImport(DBus)] private static unsafe partial void dbus_message_iter_init_append(nint message, byte* iterator);
    [LibraryImport(DBus)] private static unsafe partial int dbus_message_iter_append_basic(byte* iterator, int kind, nint* value);
}
