using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Desktop;

/// <summary>Hears what macOS tells the window's view, before the drawing library does.</summary>
internal static unsafe partial class MacEvents
{
    private static readonly (string Message, int Button, bool IsDown)[] messages =
    [
        ("mouseDown:", 0, true), ("mouseUp:", 0, false),
        ("rightMouseDown:", 1, true), ("rightMouseUp:", 1, false),
        ("otherMouseDown:", 2, true), ("otherMouseUp:", 2, false)
    ];
    private static readonly Dictionary<nint, (nint Library, int Button, bool IsDown)> heard = [];

    public static void Listen(void* window)
    {
        nint view = object_getClass(objc_msgSend((nint)window, sel_registerName("contentView")));
        foreach (var (message, button, isDown) in messages)
        {
            nint name = sel_registerName(message), method = class_getInstanceMethod(view, name);
            if (heard.TryAdd(name, (method_getImplementation(method), button, isDown))) method_setImplementation(method, &Hear);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void Hear(nint view, nint message, nint told)
    {
        var (library, button, isDown) = heard[message];
        Clicks.Add(new(button, isDown, Raylib.GetMousePosition()));              // which follows these messages, too
        ((delegate* unmanaged[Cdecl]<nint, nint, nint, void>)library)(view, message, told);
    }

    private const string ObjC = "/usr/lib/libobjc.dylib";

    [LibraryImport(ObjC)] private static partial nint objc_msgSend(nint to, nint message);
    [LibraryImport(ObjC, StringMarshalling = StringMarshalling.Utf8)] private static partial nint sel_registerName(string name);
    [LibraryImport(ObjC)] private static partial nint object_getClass(nint of);
    [LibraryImport(ObjC)] private static partial nint class_getInstanceMethod(nint of, nint name);
    [LibraryImport(ObjC)] private static partial nint method_getImplementation(nint method);
    [LibraryImport(ObjC)] private static partial nint method_setImplementation(nint method, delegate* unmanaged[Cdecl]<nint, nint, nint, void> implementation);
}
