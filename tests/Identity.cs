using System.Runtime.CompilerServices;

/// <summary>The program that runs the tests is a stranger's: they say themselves which app they are.</summary>
internal static class Identity
{
    [ModuleInitializer]
    internal static void Say() => App.Program = typeof(Identity).Assembly;
}
