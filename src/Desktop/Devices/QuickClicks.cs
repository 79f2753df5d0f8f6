using System.Runtime.InteropServices;

namespace Desktop;

/// <summary>
/// Mouse buttons that went down, or up and down again, since somebody last looked. The drawing library only knows how a button is now, so that a
/// quick click is lost when a frame takes long. The X server tells of each press; where there is none, nothing is told.
/// </summary>
internal sealed unsafe partial class QuickClicks : IDisposable
{
    private const int EveryMouse = 1, RawButtonPress = 15, RawButtonRelease = 16, GenericEvent = 35;

    private readonly nint display;
    private readonly int extension;

    public QuickClicks()
    {
        if (!OperatingSystem.IsLinux()) return;
        try
        {
            display = XOpenDisplay(null);
            if (display == 0) return;
            int major = 2, minor = 1;
            if (XQueryExtension(display, "XInputExtension", out extension, out _, out _) == 0 || XIQueryVersion(display, ref major, ref minor) != 0)
            {
                Dispose();
                display = 0;
                return;
            }
            int wanted = 1 << RawButtonPress | 1 << RawButtonRelease;
            var mask = new EventMask { Device = EveryMouse, Length = sizeof(int), Bits = &wanted };
            _ = XISelectEvents(display, XDefaultRootWindow(display), &mask, 1);
            _ = XFlush(display);
        }
        catch (DllNotFoundException e)
        {
            Log.Info($"quick clicks may be lost: {e.Message}");
        }
    }

    /// <summary>Left, right and middle as bits, wherever on the screen it was.</summary>
    public (int Pressed, int PressedAnew) Take()
    {
        int pressed = 0, released = 0, pressedAnew = 0;
        if (display == 0) return default;
        long* room = stackalloc long[24];                    // as long as the longest of all events
        var told = (Event*)room;
        while (XPending(display) > 0)
        {
            _ = XNextEvent(display, told);
            if (told->Type != GenericEvent || told->Extension != extension || XGetEventData(display, told) == 0) continue;
            int button = told->Press->Button switch { 1 => 1, 3 => 2, 2 => 4, _ => 0 };
            if (told->Press->Kind == RawButtonRelease) released |= button;
            else
            {
                pressed |= button;
                pressedAnew |= button & released;
            }
            XFreeEventData(display, told);
        }
        return (pressed, pressedAnew);
    }

    public void Dispose()
    {
        if (display != 0) _ = XCloseDisplay(display);
    }

    // ---- The X libraries ----

    private struct EventMask
    {
        public int Device, Length;
        public int* Bits;
    }

    [StructLayout(LayoutKind.Explicit)]
    private struct Event
    {
        [FieldOffset(0)] public int Type;
        [FieldOffset(32)] public int Extension;
        [FieldOffset(48)] public Press* Press;
    }

    [StructLayout(LayoutKind.Explicit)]
    private struct Press
    {
        [FieldOffset(36)] public int Kind;
        [FieldOffset(56)] public int Button;
    }

    private const string X = "libX11.so.6", Xi = "libXi.so.6";

    [LibraryImport(X, StringMarshalling = StringMarshalling.Utf8)] private static partial nint XOpenDisplay(string? name);
    [LibraryImport(X)] private static partial int XCloseDisplay(nint display);
    [LibraryImport(X, StringMarshalling = StringMarshalling.Utf8)] private static partial int XQueryExtension(nint display, string name, out int opcode, out int firstEvent, out int firstError);
    [LibraryImport(X)] private static partial nint XDefaultRootWindow(nint display);
    [LibraryImport(X)] private static partial int XFlush(nint display);
    [LibraryImport(X)] private static partial int XPending(nint display);
    [LibraryImport(X)] private static partial int XNextEvent(nint display, Event* into);
    [LibraryImport(X)] private static partial int XGetEventData(nint display, Event* of);
    [LibraryImport(X)] private static partial void XFreeEventData(nint display, Event* of);
    [LibraryImport(Xi)] private static partial int XIQueryVersion(nint display, ref int major, ref int minor);
    [LibraryImport(Xi)] private static partial int XISelectEvents(nint display, nint window, EventMask* masks, int count);
}
