using System.Diagnostics;
using System.Threading.Tasks;

namespace Engine;

/// <summary>Runs a part of the test assembly as a process of its own, which can be killed at any moment.</summary>
public static class ChildProcess
{
    /// <summary>Runs the Main method of the assembly that contains the type.</summary>
    /// <remarks>Main should begin with a call of <see cref="EndWithTest"/>.</remarks>
    public static Process Start(Type type, params string[] arguments) => Process.Start(new ProcessStartInfo("dotnet", [type.Assembly.Location, .. arguments])
    {
        Environment = { ["DOTNET_EnableDiagnostics"] = "0" },            // without it, each killed process would leave its sockets behind
        RedirectStandardInput = true,
        RedirectStandardOutput = true
    })!;

    /// <summary>Exits the child process when the test ends, even if the test is killed.</summary>
    /// <remarks>Has to be called first in the Main method.</remarks>
    public static void EndWithTest() => Task.Run(static () =>
    {
        Console.In.ReadToEnd();
        Environment.Exit(0);
    });
}
