using System.Reflection;
using System.Runtime.InteropServices;
using System.Runtime.Loader;

namespace Desktop;

internal static class Native
{
    /// <summary>
    /// Makes the runtime load native libraries from the content folders, because a packaged program has them there.
    /// </summary>
    public static void FindInContent()
    {
        // By itself, the runtime would first search the working folder and the system's folders, which may contain
        // another version of these libraries.
        Type[] bindings = [typeof(SDL.SDL3), typeof(SkiaSharp.SKBitmap), typeof(HarfBuzzSharp.Blob)];
        foreach (var binding in bindings)
            NativeLibrary.SetDllImportResolver(binding.Assembly, static (name, _, _) => LoadFromContent(name));
        // This applies to the libraries of the app itself.
        AssemblyLoadContext.Default.ResolvingUnmanagedDll += static (_, name) => LoadFromContent(name);
    }

    /// <summary>
    /// Returns why a library of a packaged program can't be loaded, or null if all can. Usually, the system is too old
    /// for the library, or has no library that this one needs.
    /// </summary>
    public static string? FindProblem()
    {
        try
        {
            foreach (var library in (string[])["SDL3", "SkiaSharp", "HarfBuzzSharp"]) LoadFromContent(library);
            return null;
        }
        catch (DllNotFoundException e)
        {
            return e.Message;
        }
    }

    /// <summary>Returns 0 if the content has no such library.</summary>
    private static nint LoadFromContent(string name)
    {
        var file = Files.At(name).Concat(Files.At("lib" + name)).FirstOrDefault();
        return file is null ? 0 : NativeLibrary.Load(file.FullName);
    }

    /// <summary>Returns the address of a function in a Linux library, or 0 if it is not available.</summary>
    /// <remarks>On other systems, always returns 0.</remarks>
    public static nint Find(string library, string function)
    {
        if (!OperatingSystem.IsLinux() || !NativeLibrary.TryLoad(library, out nint loaded)) return 0;
        return NativeLibrary.TryGetExport(loaded, function, out nint found) ? found : 0;
    }
}
