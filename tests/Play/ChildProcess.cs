using System.Diagnostics;
using System.Threading.Tasks;

namespace Engine;

/// <summary>The tests are a program, too: what plays in it can be killed at any moment.</summary>
public static class ChildProcess
{
    /// <summary>Runs the Main beside that class.</summary>
    public static Process Start(Type beside, params string[] words) => Process.Start(new ProcessStartInfo("dotnet", [beside.Assembly.Location, .. words])
    {
        Environment = { ["DOTNET_EnableDiagnostics"] = "0" },            // or each one that is killed leaves its sockets behind
        RedirectStandardInput = true,
        RedirectStandardOutput = true
    })!;

    /// <summary>The first thing in that Main: it ends with the test, also when somebody ends that.</summary>
    public static void EndWithTest() => Task.Run(static () =>
    {
        Console.In.ReadToEnd();
        Environment.Exit(0);
    });
}
