using System.Diagnostics;
using System.Runtime.CompilerServices;

/// <summary>Whatever a run writes for itself lies in one folder, which goes with it. Of a run that was killed it goes when the next one begins.</summary>
internal static class RunFolder
{
    [ModuleInitializer]
    internal static void Begin()
    {
        var runs = Directory.CreateDirectory(Path.Combine(Path.GetTempPath(), "trotlings-runs-" + Environment.UserName));
        var found = runs.GetDirectories();                   // first: a neighbour who begins meanwhile is not among those that run
        var running = Process.GetProcesses().Select(static process => $"{process.Id}").ToHashSet();
        foreach (var left in found)
            if (!running.Contains(left.Name)) Delete(left);
        var own = runs.CreateSubdirectory($"{Environment.ProcessId}");
        Environment.SetEnvironmentVariable("TMPDIR", own.FullName);
        AppDomain.CurrentDomain.ProcessExit += (_, _) => Delete(own);
    }

    private static void Delete(DirectoryInfo folder)
    {
        try
        {
            folder.Delete(recursive: true);
        }
        catch (IOException) { }                             // another run was quicker, or somebody still writes there: the next one comes by
    }
}
