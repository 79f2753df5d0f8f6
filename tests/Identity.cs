using System.Runtime.CompilerServices;

/// <summary>Makes the engine read the app's name and identifier from the test assembly.</summary>
/// <remarks>The entry assembly is that of the test runner.</remarks>
internal static class Identity
{
    [ModuleInitializer]
    internal static void SetProgram() => App.Program = typeof(Identity).Assembly;
}
