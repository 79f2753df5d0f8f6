using System.Diagnostics;
using System.Runtime.CompilerServices;

/// <summary>
/// Redirects the temporary files of a test run to a folder of its own, and deletes it at the end. The folders of killed
/// runs are deleted when the next one starts.
/// </summary>
internal static class RunFolder
{
    [ModuleInitializer]
    internal static void Create()
    {
        var runs = Directory.CreateDirectory(Path.Combine(Path.GetTempPath(), "trotlings-runs-" + Environment.UserName));
        if (runs.LinkTarget is not null) throw new IOException($"{runs} is a link. Delete it, or set TMPDIR to another folder.");
        // Anybody can create this folder first if the temporary folder is shared. Changing its mode then fails, because
        // only its owner can do that.
        const UnixFileMode onlyOwner = UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute;
        if (!OperatingSystem.IsWindows()) runs.UnixFileMode = onlyOwner;
        // List the folders before the processes. Otherwise, a run that starts in between would lose its folder.
        var found = runs.GetDirectories();
        var running = Process.GetProcesses().Select(static process => $"{process.Id}").ToHashSet();
        foreach (var folder in found)
            if (!running.Contains(folder.Name)) Delete(folder);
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
        catch (IOException)
        {
            // Another run has already deleted the folder, or files are still open. Then the next run deletes it.
        }
    }
}
