namespace Desktop;

/// <summary>
/// A player's folder belongs to one running program: two would write over what the other has saved. Who starts the program again means its window.
/// </summary>
internal sealed class SingleInstance : IDisposable
{
    private const double Patience = 10;
    // What the systems call a file that somebody else holds: Linux, macOS, Windows.
    private static readonly int[] isHeld = [11, 35, unchecked((int)0x80070020)];

    private readonly FileStream? held;
    private readonly string call;
    private double nextLook;

    private SingleInstance(FileStream? held, string call) => (this.held, this.call) = (held, call);

    /// <summary>Null when another one plays, and shows itself now. One that is about to end is waited for.</summary>
    public static SingleInstance? Begin(string folder)
    {
        var call = Path.Combine(folder, "Come");
        bool hasCalled = false;
        for (double end = Clock.RealTime + Patience; Clock.RealTime < end; Pause())
            try
            {
                if (OperatingSystem.IsWindows()) Directory.CreateDirectory(folder);
                else Directory.CreateDirectory(folder, UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute);       // others on this computer have no business there
                var held = new FileStream(Path.Combine(folder, "Playing"), FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
                Try(() => File.Delete(call));
                return new(held, call);
            }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException)
            {
                if (!isHeld.Contains(e.HResult)) return new(null, call);        // where nothing can be saved, nothing is written over
                if (hasCalled && !File.Exists(call))
                {
                    Log.Info($"{App.ProductName} is open already, and its window comes forward");
                    return null;
                }
                if (OperatingSystem.IsWindows()) WindowsMessages.LetOthersComeForward();
                hasCalled = hasCalled || Try(() => File.Create(call).Dispose());
            }
        Log.Warning($"another copy of the program plays with {folder}, and does not answer");
        return null;
    }

    /// <summary>Whether somebody has started the program again.</summary>
    public bool WasLaunchedAgain()
    {
        if (held is null || Clock.RealTime < nextLook) return false;
        nextLook = Clock.RealTime + 0.25;
        return File.Exists(call) && Try(() => File.Delete(call));
    }

    /// <summary>Windows refuses while another program has the file in hand: there is a next time.</summary>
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

    public void Dispose() => held?.Dispose();

#pragma warning disable RS0030 // there are no frames yet that could pass
    private static void Pause() => System.Threading.Thread.Sleep(50);
#pragma warning restore RS0030
}
