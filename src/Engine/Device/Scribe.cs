using System.Threading;

namespace Engine;

/// <summary>Writes files on another thread, in the order of the calls, so that no frame waits for the disk.</summary>
/// <remarks>
/// Failed writes are repeated until they succeed. When the program quits, they are only repeated for about a second.
/// Nothing is written while the player's data is missing, because it was deleted or is on a disk that was removed.
/// </remarks>
public static class Scribe
{
    /// <summary>Writes the data of a file. An example is <see cref="SafeFile.WriteWithBackup"/>.</summary>
    public delegate void WriteMethod(string path, ReadOnlySpan<byte> bytes);

    /// <param name="Bytes">Null if the file is to be deleted.</param>
    private sealed record PendingWrite(string Path, Lazy<byte[]>? Bytes, WriteMethod Method);

    /// <summary>In seconds.</summary>
    private const double SaveInterval = 0.25, RetryDelay = 1, MaxDelay = 30;
    // If more than MaxPending writes are waiting, a newer write replaces older ones of the same file.
    private const int MaxPending = 200, FinalTries = 50;

    // Error codes: disk full on Linux and macOS, quota exceeded on Linux, quota exceeded on macOS, disk full on Windows
    // (two codes).
    private static readonly int[] s_diskFullCodes =
        [28, 122, 69, unchecked((int)0x80070027), unchecked((int)0x80070070)];

    private static readonly List<Action> s_savers = [];
    private static double s_nextSaveTime;

    /// <summary>
    /// The oldest write is first. Each write stays in the list until it has succeeded, so that
    /// <see cref="HasPendingWrite"/> finds its data.
    /// </summary>
    private static readonly List<PendingWrite> s_pending = [];
    /// <summary>Files that could not be found because the whole folder was missing.</summary>
    /// <remarks>When the folder is back, they may contain data that was never read.</remarks>
    private static readonly HashSet<string> s_unread = [];
    private static readonly Lock s_diskLock = new();
    private static bool s_isWriting, s_isDiskFull;
    private static double? s_retryTime;
    private static double? s_waitingSince;                  // null if the oldest data was just written
    private static bool s_isDelayReported;

    static Scribe() => Statics.Resetting += static () =>
    {
        s_savers.Clear();
        s_pending.Clear();
        s_unread.Clear();
        (s_nextSaveTime, s_isWriting, s_retryTime) = (0, false, null);
        (s_waitingSince, s_isDelayReported) = (null, false);
        (DiskFull, Delayed) = (null, null);
    };

    /// <summary>Raised on the main thread after each failed attempt to write to a full disk.</summary>
    /// <remarks>The next attempt follows a second later.</remarks>
    public static event Action? DiskFull;

    /// <summary>
    /// Raised if the oldest data has not been written for half a minute, for example because the folder was deleted, or
    /// is on a network drive that doesn't respond. It is still written if that becomes possible. Not raised if the disk
    /// is full, or if it is only slow.
    /// </summary>
    public static event Action? Delayed;

    /// <summary>
    /// Schedules a method that saves changes. It is called at the end of the current frame, but at least a quarter of a
    /// second after the last save.
    /// </summary>
    /// <remarks>
    /// A single change, such as a received gift, is saved immediately. Many changes in a row, such as collected coins,
    /// are saved together. Changed preferences are saved without such a call.
    /// </remarks>
    public static void SaveSoon(Action save)
    {
        if (!s_savers.Contains(save)) s_savers.Add(save);
    }

    public static void Write(string path, byte[] bytes, WriteMethod method) => Add(new(path, new(bytes), method));

    /// <param name="serialize">
    /// Called once, usually on a background thread. So it must not read objects that can still change.
    /// </param>
    public static void Write(string path, Func<byte[]> serialize, WriteMethod method) =>
        Add(new(path, new(serialize), method));

    /// <summary>
    /// Deletes a file and its backup after all earlier writes. So if the data of this file was moved to another file,
    /// the other file is written first.
    /// </summary>
    public static void Delete(string path) => Add(new(path, null, static (path, _) => SafeFile.Delete(path)));

    /// <summary>
    /// Returns whether a file has yet to be written or deleted, and its future content, which is null if the file will
    /// be deleted.
    /// </summary>
    internal static bool HasPendingWrite(string path, out byte[]? bytes)
    {
        PendingWrite? last;
        lock (s_pending) last = s_pending.FindLast(write => write.Path == path);
        // Outside the lock: another thread may be serializing the data and need the lock to finish.
        bytes = last?.Bytes?.Value;
        return last is not null;
    }

    /// <summary>Protects a file from being overwritten until it has been looked for again.</summary>
    internal static void SetUnread(string path, bool isUnread)
    {
        lock (s_pending)
            if (isUnread) s_unread.Add(path);
            else s_unread.Remove(path);
    }

    /// <summary>
    /// Throws an exception if a file must not be changed: it belongs to another game, or was never read.
    /// </summary>
    internal static void CheckOwner(string path)
    {
        if (App.IsInReplacedData(path)) throw new IOException("the folder contains another saved game");
        if (IsUnread(path)) throw new IOException("the file has come back with its folder, and was not read yet");
    }

    /// <summary>Blocks until everything is written.</summary>
    /// <remarks>If writes fail, they are repeated, but only for about a second.</remarks>
    public static void Finish()
    {
        Gather();
        // Check this only once: if the disk doesn't respond, each check takes two seconds.
        if (App.IsDataReplaced) return;
        for (int tries = 1; !WriteAll() && tries < FinalTries; tries++) SafeFile.Pause();
    }

    internal static void Step()
    {
        if (s_nextSaveTime <= Clock.UnscaledTime && (s_savers.Count > 0 || Preferences.HaveChanged)) Gather();
        if (s_retryTime <= Clock.UnscaledTime) Begin();
        ReportDelay();
    }

    private static void ReportDelay()
    {
        bool isLate;
        lock (s_pending)
        {
            if (s_pending.Count == 0 || s_isDiskFull) s_waitingSince = null;
            s_waitingSince ??= Clock.UnscaledTime;
            isLate = Clock.UnscaledTime >= s_waitingSince + MaxDelay;
            if (s_pending.Count == 0) s_isDelayReported = false;        // the next delay is reported again
        }
        if (!isLate || s_isDelayReported) return;
        s_isDelayReported = true;
        Guard.Raise(Delayed);
    }

    /// <summary>Calls all methods that were passed to <see cref="SaveSoon"/>, and saves the preferences.</summary>
    internal static void Gather()
    {
        s_nextSaveTime = Clock.UnscaledTime + SaveInterval;
        var callbacks = s_savers.ToArray();
        s_savers.Clear();
        foreach (var save in callbacks) Guard.Run(save);
        // Save the preferences last. If a value was moved from them to another file, that file has to be written first.
        // Otherwise, the value could get lost.
        Preferences.Save();
    }

    private static void Add(PendingWrite write)
    {
        lock (s_pending)
        {
            s_pending.Add(write);
            if (s_pending.Count > MaxPending)
                s_pending.RemoveAll(old => s_pending.FindLast(other => other.Path == old.Path) != old);
        }
        Begin();
    }

    /// <summary>Starts to write the pending files on another thread, unless it is already writing.</summary>
    private static void Begin()
    {
        s_retryTime = null;
        lock (s_pending)
        {
            // The thread that is already writing will also write the new data.
            if (s_isWriting) return;
            s_isWriting = true;
        }
        FrameLoop.Work(WriteUnlessReplaced, static isFinished =>
        {
            if (isFinished) return;
            s_retryTime = Clock.UnscaledTime + RetryDelay;
            if (s_isDiskFull) Guard.Raise(DiskFull);
        }, priority: int.MaxValue);
    }

    /// <summary>
    /// Like <see cref="WriteAll"/>, but writes nothing and returns false while the player's data is missing or replaced
    /// by other data.
    /// </summary>
    private static bool WriteUnlessReplaced()
    {
        // When the program quits, Finish may have written everything before this thread has started. IsDataReplaced
        // could then create a folder that was deleted on purpose, by App.QuitAndClearData.
        bool isFinished;
        lock (s_pending) isFinished = s_pending.Count == 0;
        if (isFinished || !App.IsDataReplaced) return WriteAll();
        Log.WarnOnce($"{App.PersistentFolder}: the saved data was deleted or replaced while the game was running; nothing is saved until it is back");
        s_isDiskFull = false;
        lock (s_pending) s_isWriting = false;
        return false;
    }

    internal static bool IsDiskFull(Exception writeError) => s_diskFullCodes.Contains(writeError.HResult);

    /// <summary>Writes all pending files in order, and returns false if some of them could not be written.</summary>
    private static bool WriteAll()
    {
        var failed = new HashSet<PendingWrite>();
        bool hasSpace = true;
        lock (s_diskLock)
            while (hasSpace && Next(failed) is { } write)
                try
                {
                    // The defaults that were used instead of an unread file must not replace it.
                    if (!IsUnread(write.Path)) write.Method(write.Path, write.Bytes?.Value);
                    Remove(write);
                }
                catch (Exception e) when (e is IOException or UnauthorizedAccessException)
                {
                    failed.Add(write);
                    // Most errors only concern this file, for example because another program has locked it. So
                    // continue with the other files. But stop when the disk is full, even if a smaller file might still
                    // fit. Later files can depend on earlier ones: a gift must not be marked as given if the file that
                    // contains it is missing.
                    hasSpace = !IsDiskFull(e);
                }
                catch (Exception e)
                {
                    // A fault in the program must not keep the other files from being written.
                    Log.Exception(e);
                    Remove(write);
                }
        s_isDiskFull = !hasSpace;
        // If the disk is full, the loop has ended before Next could reset s_isWriting.
        lock (s_pending) s_isWriting &= hasSpace;
        return failed.Count == 0;
    }

    /// <summary>Returns whether a file was never read, because its folder was missing at that time.</summary>
    private static bool IsUnread(string path)
    {
        bool wasMissing;
        lock (s_pending) wasMissing = s_unread.Contains(path);
        return wasMissing && SafeFile.IsOnDisk(path);
    }

    private static PendingWrite? Next(HashSet<PendingWrite> failed)
    {
        lock (s_pending)
        {
            var next = s_pending.Find(write => !failed.Contains(write));
            s_isWriting = next is not null;
            return next;
        }
    }

    /// <summary>Removes a write that has succeeded, and all earlier writes of the same file that had failed.</summary>
    private static void Remove(PendingWrite written)
    {
        lock (s_pending)
            for (int i = s_pending.IndexOf(written); i >= 0; i--)
            {
                if (s_pending[i].Path != written.Path) continue;
                s_pending.RemoveAt(i);
                if (i == 0) s_waitingSince = null;
            }
    }
}
