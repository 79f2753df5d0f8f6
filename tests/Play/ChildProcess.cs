using System.Diagnostics;
using System.Threading.Tasks;

namespace Engine;

/// <summary>Runs a part of the test assembly as a process of its own, which can be killed at any moment.</summary>
public static class ChildProcess
{
    /// <summary>Runs the Main method of the assembly that contains the type.</summary>
    /// <remarks>Main should begin with a call of <see cref="EndWithTest"/>.</remarks>
    public static Process Start(Type type, params string[] arguments)
    {
        string[] command = [type.Assembly.Location, .. arguments];
        return Process.Start(new ProcessStartInfo("dotnet", command)
        {
            // Without this variable, each killed process would leave its sockets behind.
            Environment = { ["DOTNET_EnableDiagnostics"] = "0" },
            RedirectStandardInput = true,
            RedirectStandardOutput = true
        })!;
    }

    /// <summary>Exits the child process when the test ends, even if the test is killed.</summary>
    /// <remarks>Has to be called first in the Main method.</remarks>
    public static void EndWithTest() => Task.Run(static () =>
    {
        Console.In.ReadToEnd();
        Environment.Exit(0);
    });
}
