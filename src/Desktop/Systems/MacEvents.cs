using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Desktop;

/// <summary>Receives the messages that macOS sends to the window's view, before the graphics library does.</summary>
internal static unsafe partial class MacEvents
{
    private static readonly (string Message, int Button, bool IsDown)[] messages =
    [
        ("mouseDown:", 0, true), ("mouseUp:", 0, false),
        ("rightMouseDown:", 1, true), ("rightMouseUp:", 1, false),
        ("otherMouseDown:", 2, true), ("otherMouseUp:", 2, false)
    ];
    private static readonly Dictionary<nint, (nint Original, int Button, bool IsDown)> replaced = [];

    public static void Listen(void* window)
    {
        nint view = object_getClass(objc_msgSend((nint)window, sel_registerName("contentView")));
        foreach (var (message, button, isDown) in messages)
        {
            nint name = sel_registerName(message), method = class_getInstanceMethod(view, name);
            if (replaced.TryAdd(name, (method_getImplementation(method), button, isDown))) method_setImplementation(method, &OnMessage);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void OnMessage(nint view, nint message, nint eventObject)
    {
        var (original, button, isDown) = replaced[message];
        Clicks.Add(new(button, isDown, Raylib.GetMousePosition()));     // this position is up to date, because the library has already received all mouse movements before this click
        ((delegate* unmanaged[Cdecl]<nint, nint, nint, void>)original)(view, message, eventObject);
    }

    private const string ObjC = "/usr/lib/libobjc.dylib";

    [LibraryImport(ObjC)] private static partial nint objc_msgSend(nint receiver, nint message);
    [LibraryImport(ObjC, StringMarshalling = StringMarshalling.Utf8)] private static partial nint sel_registerName(string name);
    [LibraryImport(ObjC)] private static partial nint object_getClass(nint instance);
    [LibraryImport(ObjC)] private static partial nint class_getInstanceMethod(nint of, nint name);
    [LibraryImport(ObjC)] private static partial nint method_getImplementation(nint method);
    [LibraryImport(ObjC)] private static partial nint method_setImplementation(nint method, delegate* unmanaged[Cdecl]<nint, nint, nint, void> implementation);
}
