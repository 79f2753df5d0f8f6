using System.Reflection;
using System.Net.NetworkInformation;
using System.Text;

namespace Engine;

/// <summary>What the game is told that it runs on: every module and folder name chooses by it.</summary>
public enum Platform { Android, Ios, Linux, Mac, Windows }

public enum Reachability { None, Carrier, LocalNetwork }

/// <summary>The program as a whole: who it is, where it keeps its files, and its life from the first window to the last.</summary>
public static class App
{
    private static string? deviceId;
    private static IOException? deviceIdRefusal;
    private static double nextMemoryCheck;
    private static bool mustForget;

    static App() => Statics.Resetting += Reset;

    // ---- Who it is ----

    /// <summary>The program says who the app is: its project names a product, a version and an identifier. Tests, which others start, say it before anybody asks.</summary>
    public static Assembly Program { get; set; } = Assembly.GetEntryAssembly()!;

    public static string ProductName => field ??= Program.GetCustomAttribute<AssemblyProductAttribute>()!.Product;
    public static string Version => field ??= Program.GetName().Version!.ToString(3);
    /// <summary>By which the maker's servers and the shops know it.</summary>
    public static string Identifier => field ??= Program.GetCustomAttributes<AssemblyMetadataAttribute>().FirstOrDefault(static data => data.Key == nameof(Identifier))?.Value
        ?? throw new InvalidOperationException($"the project of {Program.GetName().Name} names no <Identifier>");
    public static Platform Platform => Platform.Android;
    public static bool IsEditor => false;
    public static bool IsPlaying => true;

    /// <summary>Made by chance at the first start and kept for good, in a file of its own: saved games are signed with it.</summary>
    public static string DeviceId
    {
        get
        {
            if (deviceId is not null) return deviceId;
            try
            {
                deviceId = SafeFile.ReadWithBackup(DeviceIdFile, static bytes => Guid.TryParseExact(Encoding.UTF8.GetString(bytes).Trim(), "N", out var id) ? id.ToString("N") : null);
                deviceId ??= Guid.NewGuid().ToString("N");
                KeepDeviceId();
            }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException)
            {
                if (deviceId is null) Log.Error($"{(deviceIdRefusal = (IOException)e).Message}; what is bound to this device can neither be read nor saved until the next start");
            }
            return deviceId ??= Guid.NewGuid().ToString("N");
        }
    }

    /// <summary>Sees to it that the next start finds the identifier, or throws: what was signed with a lost one is refused for ever.</summary>
    public static void KeepDeviceId()
    {
        var id = Encoding.UTF8.GetBytes(DeviceId);
        if (deviceIdRefusal is not null) throw new IOException(deviceIdRefusal.Message, deviceIdRefusal);
        SafeFile.WriteWithBackup(DeviceIdFile, id);
    }

    private static string DeviceIdFile => Path.Combine(PersistentFolder, "DeviceId");

    // ---- Folders ----

    /// <summary>Where everything lies that belongs to this player. A test sets one of its own.</summary>
    public static string UserFolder
    {
        get => field ??= Path.Combine(Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.DoNotVerify), FolderName);
        set
        {
            field = value;
            deviceId = null;
            deviceIdRefusal = null;
            Preferences.Forget();
        }
    }

    /// <summary>A name may hold what the system has in no path, such as a question mark.</summary>
    private static string FolderName => string.Concat(ProductName.Split(Path.GetInvalidFileNameChars())).Trim();

    /// <summary>What must last. It and the cache lie side by side, so that a file can be moved from one to the other.</summary>
    public static string PersistentFolder => Folder("files");
    public static string CacheFolder => Folder("Cache");

    /// <summary>Where it cannot be made, nothing can be saved, as on a full disk; the game plays on in memory.</summary>
    private static string Folder(string name)
    {
        var folder = Path.GetFullPath(Path.Combine(UserFolder, name));
        try
        {
            Directory.CreateDirectory(folder);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            SafeFile.LogFailure(folder, e);
        }
        return folder;
    }

    /// <summary>Files that come with the program and are read as they are.</summary>
    public static string PackagedFolder => Path.Combine(Files.Root, "packaged");

    /// <summary>The program's own folder.</summary>
    public static string DataFolder => AppContext.BaseDirectory;

    // ---- The world outside ----

    /// <summary>Who shows a page or a letter to somebody. Nobody does in a test.</summary>
    public static Action<Uri>? UrlOpener { get; set; }

    /// <summary>Only what a browser or a letter box opens: an address may come from anywhere. False when nobody opened it.</summary>
    public static bool OpenUrl(string url)
    {
        if (!Uri.TryCreate(url, UriKind.Absolute, out var address) || address.Scheme is not ("http" or "https" or "mailto")) Log.Warning($"\"{url}\" is no address to open");
        else if (UrlOpener is null) Log.Info($"nobody is there to open {address}");
        else
            try
            {
                UrlOpener(address);
                return true;
            }
            catch (Exception e) when (e is System.ComponentModel.Win32Exception or IOException or InvalidOperationException or PlatformNotSupportedException)
            {
                Log.Warning($"{address} could not be opened: {e.Message}");
            }
        return false;
    }

    public static Func<Reachability> ReachabilitySource { get; set; } = AskAdapters;
    public static Reachability Reachability => ReachabilitySource();

    private static Reachability AskAdapters() => NetworkInterface.GetIsNetworkAvailable() ? Reachability.LocalNetwork : Reachability.None;

    // ---- Life ----

    /// <summary>Before the first scene's objects wake; it is the active one already.</summary>
    public static event Action? Starting;
    /// <summary>The first scene stands.</summary>
    public static event Action? Started;

    public static bool IsFocused { get; private set; } = true;
    public static bool IsPaused { get; private set; }
    /// <summary>Its last steps are under way or done.</summary>
    public static bool IsQuitting { get; private set; }
    /// <summary>Nothing stands any more, and no further frame should come.</summary>
    public static bool HasQuit { get; private set; }

    public static event Action<bool>? Paused;
    public static event Action? Quitting, LowMemory, DisplaysChanged;

    /// <summary>The window tells each frame how it is: hidden is paused, and what is hidden has no focus. Losing focus alone is no pause.</summary>
    public static void SetWindowState(bool isVisible, bool isFocused)
    {
        if (!isVisible || !isFocused) SetFocus(false);
        SetPaused(!isVisible);
        if (isVisible && isFocused) SetFocus(true);
        CheckMemory();
    }

    /// <summary>At the end of this frame: focus lost, pause, quit, and then the scenes end.</summary>
    public static void Quit()
    {
        if (IsQuitting) return;
        IsQuitting = true;
        FrameLoop.AtEndOfFrame(() =>
        {
            SetFocus(false);
            SetPaused(true);
            // Newest first: what was built upon something can still write into it.
            Tell(static kind => kind.HasQuit, static c => c.OnQuit(), newestFirst: true);
            Guard.Raise(Quitting);
            Scene.EndAll();
            Scribe.Finish();                                // things may save something in their last steps, too
            if (mustForget) Guard.Run(ForgetAll);
            HasQuit = true;
        });
    }

    /// <summary>As when somebody has a phone clear an app's data: the program ends, and its next start is the first one.</summary>
    public static void QuitAndClearData()
    {
        mustForget = true;
        Quit();
    }

    /// <summary>
    /// Saves all that closing the window saves, before it comes back: there may be no further frame. If there is one, the game goes on.
    /// </summary>
    public static void SaveNow()
    {
        IsPaused = false;                                   // or nobody would hear it who has paused already, and played on
        SetFocus(false);
        SetPaused(true);
        Scribe.Finish();
    }

    /// <summary>A screen was plugged in, removed or changed its size.</summary>
    public static void ChangeDisplays() => Guard.Raise(DisplaysChanged);

    private static void ForgetAll()
    {
        foreach (var folder in (string[])[PersistentFolder, CacheFolder]) Directory.Delete(folder, recursive: true);
    }

    internal static void Start(Action wakeFirstScene)
    {
        Guard.Raise(Starting);
        wakeFirstScene();
        Guard.Raise(Started);
    }

    private static void SetFocus(bool focused)
    {
        if (IsFocused == focused) return;
        IsFocused = focused;
        Tell(static kind => kind.HasFocused, focused ? static c => c.OnFocused(true) : static c => c.OnFocused(false));
    }

    private static void SetPaused(bool paused)
    {
        if (IsPaused == paused) return;
        IsPaused = paused;
        Tell(static kind => kind.HasPaused, paused ? static c => c.OnPaused(true) : static c => c.OnPaused(false));
        Guard.Raise(Paused, paused);
        if (paused) Scribe.Gather();                        // nobody promises that it ever comes back
    }

    private static void Tell(Func<ComponentKind, bool> hears, Action<Component> step, bool newestFirst = false)
    {
        var told = Objects.FindActive<Component>().Where(c => c.IsOn && hears(c.Kind)).OrderBy(c => newestFirst ? -c.Id : c.Id);
        foreach (var component in told.ToArray())
            if (!component.IsGone) Guard.Run(true, component, step);
    }

    private static void CheckMemory()
    {
        if (Clock.UnscaledTime < nextMemoryCheck) return;
        nextMemoryCheck = Clock.UnscaledTime + 10;
        var memory = GC.GetGCMemoryInfo();
        if (memory.MemoryLoadBytes > 0 && memory.MemoryLoadBytes >= memory.HighMemoryLoadThresholdBytes) Guard.Raise(LowMemory);
    }

    private static void Reset()
    {
        IsFocused = true;
        IsPaused = IsQuitting = HasQuit = mustForget = false;
        Paused = null;
        Starting = Started = Quitting = LowMemory = DisplaysChanged = null;
        UrlOpener = null;
        ReachabilitySource = AskAdapters;
        nextMemoryCheck = 0;
    }
}
