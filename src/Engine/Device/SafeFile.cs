namespace Engine;

/// <summary>
/// Reads and writes files so that there is always a complete version on the disk, either the old or the new one.
/// </summary>
/// <remarks>Reading also returns data that the <see cref="Scribe"/> has not written yet.</remarks>
public static class SafeFile
{
    private const string BackupSuffix = ".backup", DamagedSuffix = ".broken";
    private const string UnfinishedSuffix = ".new", DeletedSuffix = ".deleted";
    private const int MaxTries = 50;

    // Paths with a failed write; only the first failure is logged, because callers try again later.
    private static readonly HashSet<string> s_failing = [];

    static SafeFile() => Statics.Resetting += static () =>
    {
        lock (s_failing) s_failing.Clear();
    };

    public static void Write(string path, string text) => Write(path, System.Text.Encoding.UTF8.GetBytes(text));

    public static void Write(string path, ReadOnlySpan<byte> bytes)
    {
        var newPath = path + UnfinishedSuffix;
        try
        {
            // Most saved data has not changed. Comparing it with the file is much faster than writing and flushing it
            // to the disk.
            if (HasContent(path, bytes)) return;
            Directory.CreateDirectory(Path.GetDirectoryName(path)!);
            using (var stream = File.Create(newPath))
            {
                stream.Write(bytes);
                stream.Flush(flushToDisk: true);
            }
            // Check this after the new file was created. If a memory stick with another game is inserted after the
            // check, the new file isn't on it, so Move fails.
            Scribe.CheckOwner(path);
            File.Move(newPath, path, overwrite: true);
            Scribe.SetUnread(path, false);
            lock (s_failing) s_failing.Remove(path);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            LogFailure(path, e);
            TryDelete(newPath);
            throw;
        }
    }

    /// <summary>For data that must never be lost: also writes a copy next to the file.</summary>
    public static void WriteWithBackup(string path, ReadOnlySpan<byte> bytes)
    {
        Write(path, bytes);
        Write(path + BackupSuffix, bytes);
    }

    /// <summary>
    /// Returns whether the file or its backup exists, or will exist after the pending writes of the
    /// <see cref="Scribe"/>.
    /// </summary>
    public static bool Exists(string path)
    {
        if (Scribe.HasPendingWrite(path, out var bytes)) return bytes is not null;
        bool wasMissing = App.IsDataMissing;                // the folder may come back at any time
        bool exists = IsOnDisk(path);
        Scribe.SetUnread(path, !exists && (wasMissing || App.IsDataMissing));
        return exists;
    }

    internal static bool IsOnDisk(string path) => File.Exists(path) || File.Exists(path + BackupSuffix);
    internal static bool IsUnfinished(string path) => path.EndsWith(UnfinishedSuffix, StringComparison.Ordinal);

    /// <summary>Deletes a file and its backup.</summary>
    /// <exception cref="DirectoryNotFoundException">
    /// The whole folder is missing, so the file may come back with it.
    /// </exception>
    public static void Delete(string path)
    {
        bool wasMissing = App.IsDataMissing;
        foreach (var file in (string[])[path, path + BackupSuffix])
        {
            if (!File.Exists(file)) continue;
            Scribe.CheckOwner(path);
            // The folder may be replaced right after this check. So rename the file first, and check again.
            var renamed = file + DeletedSuffix;
            File.Move(file, renamed, overwrite: true);
            try
            {
                Scribe.CheckOwner(path);
            }
            catch (IOException)
            {
                File.Move(renamed, file);
                throw;
            }
            File.Delete(renamed);
        }
        if (wasMissing || App.IsDataMissing)
            throw new DirectoryNotFoundException($"{path} may come back with its folder");
    }

    public static byte[] Read(string path)
    {
        if (!Scribe.HasPendingWrite(path, out var bytes)) return File.ReadAllBytes(path);
        return bytes ?? throw new FileNotFoundException(null, path);
    }

    /// <summary>
    /// Reads a file that was written by <see cref="WriteWithBackup"/>, or its backup if the file is missing or damaged.
    /// Returns null if both are.
    /// </summary>
    /// <param name="parse">Returns null for damaged data. The damaged file is renamed and kept.</param>
    /// <param name="isWhole">
    /// Returns false for incomplete data, which is only used if the backup is not complete either.
    /// </param>
    /// <param name="waitsIfLocked">If false, fails at once if another program has locked the files.</param>
    /// <exception cref="IOException">
    /// Thrown if one of the two files exists but cannot be opened, and the other one contains no usable data. The
    /// caller must not overwrite the file in this case, because its data may be intact.
    /// </exception>
    public static T? ReadWithBackup<T>(
        string path, Func<byte[], T?> parse, Predicate<T>? isWhole = null, bool waitsIfLocked = true) where T : class
    {
        Exception? error = null;
        T? incomplete = null;
        foreach (var file in (string[])[path, path + BackupSuffix])
            try
            {
                var result = waitsIfLocked ? RetryIfLocked(() => ParseFile(file)) : ParseFile(file);
                if (result is not null && isWhole?.Invoke(result) != false) return result;
                incomplete ??= result;
            }
            catch (Exception e) when (e is FileNotFoundException or DirectoryNotFoundException)
            {
                // The file does not exist, or another thread has just renamed it because it is damaged. The loop
                // continues with the backup.
            }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException)
            {
                error ??= e;
            }
        if (incomplete is not null || error is null) return incomplete;
        throw new IOException($"{path} cannot be read: {error.Message}", error);

        T? ParseFile(string file)
        {
            if (parse(Read(file)) is { } result) return result;
            File.Move(file, file + DamagedSuffix, overwrite: true);
            Log.Warning($"{file} is damaged; it is kept as \"{Path.GetFileName(file)}{DamagedSuffix}\"");
            return null;
        }
    }

    /// <summary>
    /// Repeats a failed access to a file for up to a second, because another program, such as a virus scanner, may have
    /// locked it for a moment.
    /// </summary>
    /// <remarks>Blocks the thread, so it should only be used at startup or on a background thread.</remarks>
    public static T RetryIfLocked<T>(Func<T> access)
    {
        for (int tries = 1; ; tries++, Pause())
            try
            {
                return access();
            }
            catch (Exception e) when (tries < MaxTries && MayBeLocked(e))
            {
                // Tries again: another program may be using the file.
            }
    }

    private static bool MayBeLocked(Exception e) =>
        e is IOException and not (FileNotFoundException or DirectoryNotFoundException) or UnauthorizedAccessException;

#pragma warning disable RS0030 // may block, since it only runs at startup, for the last save, or on a background thread
    internal static void Pause() => System.Threading.Thread.Sleep(20);
#pragma warning restore RS0030

    /// <summary>Logs a failure, unless another file is already failing: the reason is usually the same.</summary>
    internal static void LogFailure(string path, Exception e)
    {
        lock (s_failing)
            if (!s_failing.Add(path) || s_failing.Count > 1) return;
        Log.Warning($"{path} cannot be written: {e.Message}; the game continues and tries again");
    }

    private static bool HasContent(string path, ReadOnlySpan<byte> bytes)
    {
        try
        {
            var file = new FileInfo(path);
            if (!file.Exists || file.Length != bytes.Length) return false;
            return bytes.SequenceEqual(File.ReadAllBytes(path));
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // An unreadable file counts as changed, so it is written again.
            return false;
        }
    }

    /// <summary>Deletes a file that is no longer needed.</summary>
    /// <remarks>Does nothing if another program is using the file: a later call can delete it.</remarks>
    public static void TryDelete(string path)
    {
        try
        {
            File.Delete(path);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // Another program is using the file. A later call can delete it.
        }
    }
}
