using System.Runtime.InteropServices;

namespace Desktop;

/// <summary>Functions that Linux has, and nobody else needs.</summary>
internal static class Native
{
    /// <summary>0 where it is not there.</summary>
    public static nint Find(string library, string function) =>
        OperatingSystem.IsLinux() && NativeLibrary.TryLoad(library, out nint loaded) && NativeLibrary.TryGetExport(loaded, function, out nint found) ? found : 0;
}
