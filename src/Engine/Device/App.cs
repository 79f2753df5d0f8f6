using System.Net.NetworkInformation;
using System.Reflection;
using System.Text;
using Win32Exception = System.ComponentModel.Win32Exception;

namespace Engine;

/// <summary>
/// A platform. The game uses the modules and folders for the platform that <see cref="App.Platform"/> reports, even if
/// it runs on another one.
/// </summary>
public enum Platform { Android, Ios, Linux, Mac, Windows }

/// <summary>
/// The kind of network connection. Carrier stands for mobile data, which is not detected: every connection is reported
/// as LocalNetwork.
/// </summary>
public enum Reachability { None, Carrier, LocalNetwork }

/// <summary>The running program: its identity, its folders, and its lifecycle from start to quit.</summary>
public static class App
{
    private static string? s_deviceId;
    private static IOException? s_deviceIdError;
    private static bool s_isDeviceIdKept;
    private static double s_nextMemoryCheck;
    private static bool s_mustClearData;
    private static string? s_persistentFolder, s_cacheFolder;

    static App() => Statics.Resetting += Reset;

    // ---- Identity ----

    /// <summary>The assembly whose project file contains the product name, version and identifier of the app.</summary>
    /// <remarks>
    /// By default, this is the program that was started. Tests are started by another program, so they set this
    /// property before it is read for the first time.
    /// </remarks>
    public static Assembly Program { get; set; } = Assembly.GetEntryAssembly()!;

    public static string ProductName => field ??= Program.GetCustomAttribute<AssemblyProductAttribute>()!.Product;
    public static string Version => field ??= Program.GetName().Version!.ToString(3);
    /// <summary>The ID of the app for the publisher's servers and for the app stores.</summary>
    public static string Identifier => field ??= Program.GetCustomAttributes<AssemblyMetadataAttribute>()
        .FirstOrDefault(static data => data.Key == nameof(Identifier))?.Value
        ?? throw new InvalidOperationException($"The project file of {Program.GetName().Name} has no <Identifier>.");
    /// <summary>
    /// Android even on a desktop computer, because the modules, folders and help texts of the game are those for
    /// Android.
    /// </summary>
    public static Platform Platform => Platform.Android;
    /// <summary>
    /// True if an editor for content runs the game. There is no such editor, so this is always false, and
    /// <see cref="IsPlaying"/> is always true.
    /// </summary>
    public static bool IsEditor => false;
    public static bool IsPlaying => true;

    /// <summary>
    /// A random ID that is created at the first start and never changes. Saved games are signed with it, so it has a
    /// file of its own, with a backup.
    /// </summary>
    public static string DeviceId
    {
        get
        {
            if (s_deviceId is not null) return s_deviceId;
            try
            {
                s_deviceId = ReadDeviceId();
                s_deviceId ??= Guid.NewGuid().ToString("N");
                KeepDeviceId();
            }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException)
            {
                // If the file can't even be found, the whole folder is unreadable. It is then treated like a missing
                // one: if it later turns out to contain a saved game, the new ID differs, so nothing is overwritten.
                if (s_deviceId is null && SafeFile.IsOnDisk(DeviceIdFile))
                {
                    s_deviceIdError = (IOException)e;
                    const string Data = "data signed with the device ID";
                    Log.Error($"{e.Message}; {Data} can neither be read nor saved until the next start");
                }
            }
            return s_deviceId ??= Guid.NewGuid().ToString("N");
        }
    }

    /// <summary>Saves the device ID, or throws an exception if the ID cannot be saved.</summary>
    /// <remarks>Data that is signed with a lost ID can never be read again.</remarks>
    public static void KeepDeviceId()
    {
        var id = Encoding.UTF8.GetBytes(DeviceId);
        if (s_deviceIdError is not null) throw new IOException(s_deviceIdError.Message, s_deviceIdError);
        SafeFile.WriteWithBackup(DeviceIdFile, id);
        s_isDeviceIdKept = true;
    }

    /// <summary>
    /// True if the player's data was deleted or replaced while the program is running, for example by a second instance
    /// that was started after the deletion. Saving would then mix the data of both. Also true if the folder was missing
    /// or unreadable at the start, and now contains a saved game.
    /// </summary>
    internal static bool IsDataReplaced => IsFolderReplaced(waitsIfLocked: true);

    /// <summary>Returns whether a file is part of the player's data, and this data was deleted or replaced.</summary>
    internal static bool IsInReplacedData(string path) =>
        s_persistentFolder is { } folder && path.StartsWith(folder, StringComparison.Ordinal)
            && IsFolderReplaced(waitsIfLocked: false);

    private static bool IsFolderReplaced(bool waitsIfLocked)
    {
        if (s_deviceId is null || s_deviceIdError is not null) return false;
        try
        {
            if (ReadDeviceId(waitsIfLocked) is { } id) return id != s_deviceId;
            // If only the ID was lost, but not the other files, KeepDeviceId restores it. Unfinished files don't count:
            // SafeFile may be creating one at the moment, in a folder that is otherwise empty.
            return s_isDeviceIdKept && Array.TrueForAll(Directory.GetFiles(PersistentFolder), SafeFile.IsUnfinished);
        }
        catch (DirectoryNotFoundException)
        {
            return true;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // The ID can't be read, for example because another program is using the file. If this game has saved its
            // ID before, nothing shows that the data was deleted.
            return !s_isDeviceIdKept;
        }
    }

    /// <summary>
    /// True if the folder with the player's data was there, but is missing now, for example because a memory stick was
    /// removed.
    /// </summary>
    internal static bool IsDataMissing => s_isDeviceIdKept && !Directory.Exists(PersistentFolder);

    private static string? ReadDeviceId(bool waitsIfLocked = true) =>
        SafeFile.ReadWithBackup(DeviceIdFile, ParseDeviceId, waitsIfLocked: waitsIfLocked);

    private static string? ParseDeviceId(byte[] bytes) =>
        Guid.TryParseExact(Encoding.UTF8.GetString(bytes).Trim(), "N", out var id) ? id.ToString("N") : null;

    private static string DeviceIdFile => Path.Combine(PersistentFolder, "DeviceId");

    // ---- Folders ----

    /// <summary>The folder with all data of this player. Tests set a folder of their own.</summary>
    public static string UserFolder
    {
        get => field ??= Path.Combine(LocalDataFolder, FolderName);
        set
        {
            field = value;
            (s_persistentFolder, s_cacheFolder) = (null, null);
            (s_deviceId, s_deviceIdError, s_isDeviceIdKept) = (null, null, false);
            Preferences.Forget();
        }
    }

    private static string LocalDataFolder => Environment.GetFolderPath(
        Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.DoNotVerify);

    /// <summary>The product name without characters that are not allowed in paths, such as a question mark.</summary>
    private static string FolderName => string.Concat(ProductName.Split(Path.GetInvalidFileNameChars())).Trim();

    /// <summary>The folder for data that must not be lost.</summary>
    /// <remarks>It is next to the cache folder, so that files can be moved from one to the other.</remarks>
    public static string PersistentFolder => s_persistentFolder ??= CreateFolder("files");
    public static string CacheFolder => s_cacheFolder ??= CreateFolder("Cache");

    /// <summary>
    /// Creates a folder if necessary. If that fails, as on a full disk, the game continues without saving.
    /// </summary>
    /// <remarks>Only called once for each folder, because this can take long on a network drive.</remarks>
    private static string CreateFolder(string name)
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

    /// <summary>
    /// The folder with files that are delivered with the program but are not loaded as assets, for example bundles.
    /// </summary>
    public static string PackagedFolder => Path.Combine(Files.Root, "packaged");

    /// <summary>The folder that contains the program.</summary>
    public static string DataFolder => AppContext.BaseDirectory;

    // ---- Browser and network ----

    /// <summary>Opens a web page or an e-mail in another program. Null in tests.</summary>
    public static Action<Uri>? UrlOpener { get; set; }

    /// <summary>
    /// Opens a web page or an e-mail in another program. Other schemes are refused, since the URL may come from
    /// anywhere. Returns false if nothing was opened.
    /// </summary>
    public static bool OpenUrl(string url)
    {
        if (!Uri.TryCreate(url, UriKind.Absolute, out var address) || address.Scheme is not ("http" or "https" or "mailto"))
            Log.Warning($"\"{url}\" is not opened: it has to begin with http, https or mailto");
        else if (UrlOpener is null)
            Log.Info($"{address} is not opened: there is no browser");
        else
            try
            {
                UrlOpener(address);
                return true;
            }
            catch (Exception e)
                when (e is Win32Exception or IOException or InvalidOperationException or PlatformNotSupportedException)
            {
                Log.Warning($"{address} could not be opened: {e.Message}");
            }
        return false;
    }

    public static Func<Reachability> ReachabilitySource { get; set; } = FindNetwork;
    public static Reachability Reachability => ReachabilitySource();

    private static Reachability FindNetwork() =>
        NetworkInterface.GetIsNetworkAvailable() ? Reachability.LocalNetwork : Reachability.None;

    // ---- Lifecycle ----

    /// <summary>Raised when the first scene is active, but its objects have not woken yet.</summary>
    public static event Action? Starting;
    /// <summary>Raised when the objects of the first scene have woken.</summary>
    public static event Action? Started;

    public static bool IsFocused { get; private set; } = true;
    public static bool IsPaused { get; private set; }
    /// <summary>
    /// Becomes true as soon as <see cref="Quit"/> is called, although the game continues until the end of the frame.
    /// </summary>
    public static bool IsQuitting { get; private set; }
    /// <summary>True when all scenes have ended. No further frame should run.</summary>
    public static bool HasQuit { get; private set; }

    public static event Action<bool>? Paused;
    public static event Action? Quitting, LowMemory, DisplaysChanged;

    /// <summary>
    /// Called by the window in each frame. The game is paused while the window is hidden, and a hidden window has no
    /// focus. Losing only the focus does not pause the game.
    /// </summary>
    public static void SetWindowState(bool isVisible, bool isFocused)
    {
        if (!isVisible || !isFocused) SetFocus(false);
        SetPaused(!isVisible);
        if (isVisible && isFocused) SetFocus(true);
        CheckMemory();
    }

    /// <summary>
    /// Asks the player whether to quit when the close button of the window is clicked. Returns false if the app should
    /// quit without a question. If this property is null, the close button quits the app immediately.
    /// </summary>
    public static Func<bool>? QuitQuestion { get; set; }

    /// <summary>Called when the close button of the window is clicked.</summary>
    public static void Close()
    {
        bool isAsking = false;
        // A question in a minimised window would not be seen.
        if (!IsPaused) Guard.Run(() => isAsking = QuitQuestion?.Invoke() ?? false);
        if (isAsking)
        {
            // Saves what is only saved when the game is paused: the computer may be switched off while the question is
            // open.
            SetPaused(true);
            SetPaused(false);
        }
        else Quit();
    }

    /// <summary>
    /// Quits at the end of this frame. Notifies all components that the focus is lost, that the game is paused and that
    /// it quits, and then ends all scenes.
    /// </summary>
    public static void Quit()
    {
        if (IsQuitting) return;
        IsQuitting = true;
        FrameLoop.AtEndOfFrame(() =>
        {
            SetFocus(false);
            SetPaused(true);
            // Call newer components first: they may still pass data to older components, which then have to save it.
            CallEach(static kind => kind.HasQuit, static c => c.OnQuit(), newestFirst: true);
            Guard.Raise(Quitting);
            Scene.EndAll();
            // Finishes all writes, including those of data that OnDestroyed methods have just saved.
            Scribe.Finish();
            if (s_mustClearData) Guard.Run(ClearData);
            HasQuit = true;
        });
    }

    /// <summary>Quits and deletes all data of the player, like clearing the data of an app on a phone.</summary>
    /// <remarks>The next start is like the first one.</remarks>
    public static void QuitAndClearData()
    {
        s_mustClearData = true;
        Quit();
    }

    /// <summary>Saves everything that quitting would save, and returns when all data is written.</summary>
    /// <remarks>
    /// Used when the program may be ended before the next frame, for example because the computer is shut down. If that
    /// does not happen, the game continues.
    /// </remarks>
    public static void SaveNow()
    {
        // So that SetPaused takes effect even if the program is already paused.
        IsPaused = false;
        SetFocus(false);
        SetPaused(true);
        Scribe.Finish();
    }

    /// <summary>Called by the window when a display was connected, removed or resized.</summary>
    public static void ChangeDisplays() => Guard.Raise(DisplaysChanged);

    private static void ClearData()
    {
        foreach (var folder in (string[])[PersistentFolder, CacheFolder])
            if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true);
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
        Action<Component> callback = focused ? static c => c.OnFocused(true) : static c => c.OnFocused(false);
        CallEach(static kind => kind.HasFocused, callback);
    }

    private static void SetPaused(bool paused)
    {
        if (IsPaused == paused) return;
        IsPaused = paused;
        CallEach(static kind => kind.HasPaused, paused ? static c => c.OnPaused(true) : static c => c.OnPaused(false));
        Guard.Raise(Paused, paused);
        // Saves now, because a paused program may be ended before it runs again.
        if (paused) Scribe.Gather();
    }

    private static void CallEach(
        Func<ComponentKind, bool> isHandledBy, Action<Component> callback, bool newestFirst = false)
    {
        var components = Objects.FindActive<Component>().Where(c => c.IsOn && isHandledBy(c.Kind));
        foreach (var component in components.OrderBy(c => newestFirst ? -c.Id : c.Id).ToArray())
            if (!component.IsGone) Guard.Run(true, component, callback);
    }

    private static void CheckMemory()
    {
        if (Clock.UnscaledTime < s_nextMemoryCheck) return;
        s_nextMemoryCheck = Clock.UnscaledTime + 10;
        var memory = GC.GetGCMemoryInfo();
        if (memory.MemoryLoadBytes > 0 && memory.MemoryLoadBytes >= memory.HighMemoryLoadThresholdBytes)
            Guard.Raise(LowMemory);
    }

    private static void Reset()
    {
        IsFocused = true;
        IsPaused = IsQuitting = HasQuit = s_mustClearData = false;
        Paused = null;
        Starting = Started = Quitting = LowMemory = DisplaysChanged = null;
        UrlOpener = null;
        QuitQuestion = null;
        ReachabilitySource = FindNetwork;
        s_nextMemoryCheck = 0;
    }
}
