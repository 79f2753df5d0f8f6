using System.Runtime.InteropServices;
using System.Runtime.Loader;

namespace Desktop;

/// <summary>Libraries in the machine's own code.</summary>
internal static class Native
{
    /// <summary>Those that a packed program brings along lie among its content.</summary>
    public static void FindInContent() => AssemblyLoadContext.Default.ResolvingUnmanagedDll += static (_, name) =>
        Files.At(name).Concat(Files.At("lib" + name)).FirstOrDefault() is { } file ? NativeLibrary.Load(file.FullName) : 0;

    /// <summary>A function that Linux has, and nobody else needs. 0 where it is not there.</summary>
    public static nint Find(string library, string function) =>
        OperatingSystem.IsLinux() && NativeLibrary.TryLoad(library, out nint loaded) && NativeLibrary.TryGetExport(loaded, function, out nint found) ? found : 0;
}
