using System.Threading.Tasks;

namespace Desktop;

/// <summary>
/// Lets only one instance of the program use a player's folder, because two would overwrite each other's save data.
/// </summary>
/// <remarks>Starting the program again brings the window of the running instance to the front.</remarks>
internal sealed class SingleInstance : IDisposable
{
    /// <summary>
    /// If another instance of the program is already running, but does not respond, this one waits for it for this many
    /// seconds.
    /// </summary>
    private const double Timeout = 10;
    // Error codes for a file that another process has locked: Linux, macOS, Windows.
    private static readonly int[] s_lockedErrors = [11, 35, unchecked((int)0x80070020)];

    private readonly FileStream? _lockFile;
    // A second instance creates this file; the running one then deletes it and shows its window.
    private readonly string _requestFile;
    private Task<bool>? _check;                             // whether that file exists
    private double _nextCheck;

    private SingleInstance(FileStream? lockFile, string requestFile) =>
        (_lockFile, _requestFile) = (lockFile, requestFile);

    /// <summary>
    /// False if the folder is write-protected, for example because root has started the program first. True on a full
    /// disk, which may have space again later.
    /// </summary>
    public bool CanSave { get; private init; } = true;

    /// <summary>
    /// Reserves the folder for this instance of the program. If another instance is using the folder, brings its window
    /// to the front and returns null. If that instance is just closing, waits until it has ended. If it does not
    /// respond, or runs on another computer, shows a message and ends the program.
    /// </summary>
    public static SingleInstance? Begin(string folder)
    {
        var requestFile = Path.Combine(folder, "Come");
        bool hasRequested = false;
        for (double end = Clock.RealTime + Timeout; Clock.RealTime < end; WaitBriefly())
            try
            {
                CreateFolder(folder);
                var lockPath = Path.Combine(folder, "Playing");
                var lockFile = new FileStream(lockPath, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
                Try(() => File.Delete(requestFile));
                Try(() => File.WriteAllText(ComputerFile(folder), FindComputer()));
                return new(lockFile, requestFile);
            }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException)
            {
                // The folder can't be locked, for example because it is write-protected; then no instance can save
                // anything in it, so no lock is needed.
                bool isLocked = s_lockedErrors.Contains(e.HResult);
                if (!isLocked) return new(null, requestFile) { CanSave = Scribe.IsDiskFull(e) };
                if (hasRequested && !File.Exists(requestFile))
                {
                    if (IsOnOtherComputer(folder)) break;
                    Log.Info($"{App.ProductName} is already running; its window comes to the front");
                    return null;
                }
                if (OperatingSystem.IsWindows()) WindowsMessages.AllowOthersToForeground();
                hasRequested = hasRequested || Try(() => File.Create(requestFile).Dispose());
            }
        bool isElsewhere = IsOnOtherComputer(folder);
        Log.Warning($"another instance of the program uses {folder} and {(isElsewhere ? "runs on another computer" : "does not respond")}");
        StartupError.ShowAndExit(isElsewhere ? StartupError.OnOtherComputer : StartupError.NotResponding);
        return null;
    }

    /// <summary>
    /// Returns whether the running instance has its window on another computer. This happens in schools, where pupils
    /// share an account whose folder is on a network drive.
    /// </summary>
    /// <remarks>False if the disk was full when that instance started: the file is empty then.</remarks>
    private static bool IsOnOtherComputer(string folder)
    {
        bool isElsewhere = false;
        Try(() =>
        {
            var computer = File.ReadAllText(ComputerFile(folder));
            isElsewhere = computer.Length > 0 && computer != FindComputer();
        });
        return isElsewhere;
    }

    /// <summary>A file that tells which computer uses the folder.</summary>
    /// <remarks>The locked file can't contain this, because other instances can't read it.</remarks>
    private static string ComputerFile(string folder) => Path.Combine(folder, "Computer");

    /// <remarks>Computers with Linux may have the same name if they were cloned.</remarks>
    private static string FindComputer() =>
        OperatingSystem.IsLinux() ? File.ReadAllText("/proc/sys/kernel/random/boot_id") : Environment.MachineName;

    /// <summary>Creates the user's folder if necessary. Other users of this computer get no access to it.</summary>
    public static void CreateFolder(string folder)
    {
        var created = Directory.CreateDirectory(folder);
        // On Windows, other users can't read the folders of a user anyway.
        if (OperatingSystem.IsWindows()) return;
        try
        {
            created.UnixFileMode = UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // The folder belongs to another user, or is on a disk that doesn't support access rights.
        }
    }

    /// <summary>Returns whether the program was started again since the last call.</summary>
    /// <remarks>
    /// Another thread looks for the file, because the folder may be on a network drive that responds late or not at
    /// all.
    /// </remarks>
    public bool WasLaunchedAgain()
    {
        if (_lockFile is null || Clock.RealTime < _nextCheck || _check is { IsCompleted: false }) return false;
        _nextCheck = Clock.RealTime + 0.25;
        bool wasLaunched = _check is { Result: true };
        _check = Task.Run(() => File.Exists(_requestFile) && Try(() => File.Delete(_requestFile)));
        return wasLaunched;
    }

    /// <summary>Returns false if the change fails.</summary>
    /// <remarks>On Windows, this happens while another program has the file open. Callers try again later.</remarks>
    private static bool Try(Action change)
    {
        try
        {
            change();
            return true;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            return false;
        }
    }

    public void Dispose() => _lockFile?.Dispose();

#pragma warning disable RS0030 // blocks on purpose: there are no frames yet in which to wait
    private static void WaitBriefly() => System.Threading.Thread.Sleep(50);
#pragma warning restore RS0030
}
