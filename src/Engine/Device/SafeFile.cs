namespace Engine;

/// <summary>
/// Writes a file so that there always is a whole one: the old, or the new. What it holds already is not written again. That something cannot be
/// written is said once, until it can: whoever saves only plays on and tries again. Readers find what the <see cref="Scribe"/> has yet to write.
/// </summary>
public static class SafeFile
{
    private const string Backup = ".backup", Broken = ".broken";
    private const int MostTries = 50;

    private static readonly HashSet<string> failing = [];

    static SafeFile() => Statics.Resetting += static () =>
    {
        lock (failing) failing.Clear();
    };

    public static void Write(string path, string text) => Write(path, System.Text.Encoding.UTF8.GetBytes(text));

    public static void Write(string path, ReadOnlySpan<byte> bytes)
    {
        var fresh = path + ".new";
        try
        {
            // Most of what is saved has not changed, and reading is much quicker than writing for good.
            if (Holds(path, bytes)) return;
            Directory.CreateDirectory(Path.GetDirectoryName(path)!);
            using (var stream = File.Create(fresh))
            {
                stream.Write(bytes);
                stream.Flush(flushToDisk: true);
            }
            File.Move(fresh, path, overwrite: true);
            lock (failing) failing.Remove(path);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            LogFailure(path, e);
            TryDelete(fresh);
            throw;
        }
    }

    /// <summary>For what must never be lost: a copy lies beside it.</summary>
    public static void WriteWithBackup(string path, ReadOnlySpan<byte> bytes)
    {
        Write(path, bytes);
        Write(path + Backup, bytes);
    }

    /// <summary>Whether one of both is there.</summary>
    public static bool Exists(string path) => Scribe.HasPendingWrite(path, out var bytes) ? bytes is not null : File.Exists(path) || File.Exists(path + Backup);

    public static void Delete(string path)
    {
        foreach (var file in (string[])[path, path + Backup])
            if (File.Exists(file)) File.Delete(file);
    }

    public static byte[] Read(string path) => Scribe.HasPendingWrite(path, out var bytes) ? bytes ?? throw new FileNotFoundException(null, path) : File.ReadAllBytes(path);

    /// <summary>What was written twice, from the first of both that can be understood. Null when there is none.</summary>
    /// <param name="understand">Null for what is damaged; that is kept aside.</param>
    /// <param name="isWhole">What is not gives way to a copy that is.</param>
    /// <exception cref="IOException">The disk does not hand it out, so nothing may be written over it.</exception>
    public static T? ReadWithBackup<T>(string path, Func<byte[], T?> understand, Predicate<T>? isWhole = null) where T : class
    {
        Exception? refusal = null;
        T? part = null;
        foreach (var file in (string[])[path, path + Backup])
            try
            {
                var understood = RetryIfLocked(() => Understand(file));
                if (understood is not null && isWhole?.Invoke(understood) != false) return understood;
                part ??= understood;
            }
            catch (Exception e) when (e is FileNotFoundException or DirectoryNotFoundException)
            {
                // There is none, or somebody else has just put it aside.
            }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException)
            {
                refusal ??= e;
            }
        return part is not null || refusal is null ? part : throw new IOException($"{path} cannot be read: {refusal.Message}", refusal);

        T? Understand(string file)
        {
            if (understand(Read(file)) is { } understood) return understood;
            File.Move(file, file + Broken, overwrite: true);
            Log.Warning($"{file} is damaged; it is kept as \"{Path.GetFileName(file)}{Broken}\"");
            return null;
        }
    }

    /// <summary>
    /// Somebody else may hold a file for a moment, a virus scanner for example, and on Windows nobody gets at it then. So it is tried for a second: when
    /// the program starts, or on another thread.
    /// </summary>
    public static T RetryIfLocked<T>(Func<T> use)
    {
        for (int tries = 1; ; tries++, Pause())
            try
            {
                return use();
            }
            catch (Exception e) when (tries < MostTries && e is IOException and not (FileNotFoundException or DirectoryNotFoundException) or UnauthorizedAccessException)
            {
                // Somebody has it.
            }
    }

#pragma warning disable RS0030 // whoever waits here has no frames that could pass
    internal static void Pause() => System.Threading.Thread.Sleep(20);
#pragma warning restore RS0030

    /// <summary>All that fails while something else does has the same reason, as a rule.</summary>
    internal static void LogFailure(string path, Exception e)
    {
        lock (failing)
            if (!failing.Add(path) || failing.Count > 1) return;
        Log.Warning($"{path} cannot be written: {e.Message}; the game plays on, and tries again");
    }

    private static bool Holds(string path, ReadOnlySpan<byte> bytes)
    {
        try
        {
            return new FileInfo(path) is { Exists: true } file && file.Length == bytes.Length && bytes.SequenceEqual(File.ReadAllBytes(path));
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            return false;                                   // what cannot be read is written anew
        }
    }

    /// <summary>For what only takes up room: if somebody holds it, there is a next time.</summary>
    public static void TryDelete(string path)
    {
        try
        {
            File.Delete(path);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // Nobody misses it.
        }
    }
}
