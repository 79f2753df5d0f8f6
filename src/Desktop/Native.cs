using System.Runtime.InteropServices;
using System.Runtime.Loader;

namespace Desktop;

internal static class Native
{
    /// <summary>Makes the runtime search the content folders for native libraries as well, because a packaged program has them there.</summary>
    public static void FindInContent() => AssemblyLoadContext.Default.ResolvingUnmanagedDll += static (_, name) =>
        Files.At(name).Concat(Files.At("lib" + name)).FirstOrDefault() is { } file ? NativeLibrary.Load(file.FullName) : 0;

    /// <summary>Returns the address of a function in a Linux library, or 0 if it is not available. On other systems, always returns 0.</summary>
    public static nint Find(string library, string function) =>
        OperatingSystem.IsLinux() && NativeLibrary.TryLoad(library, out nint loaded) && NativeLibrary.TryGetExport(loaded, function, out nint found) ? found : 0;
}
