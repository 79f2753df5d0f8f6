using System.Collections.Concurrent;

namespace Engine;

/// <summary>
/// Models and pictures as they come out of their files. A test begins the same game anew each time, and would spend half of its time decoding the
/// same ones: it has them kept. A program that begins once does not.
/// </summary>
public static class DecodedCache
{
    private static readonly ConcurrentDictionary<(string, DateTime, long), object> kept = [];

    /// <summary>Switched off, all that was kept goes, too: who measures memory then has only the game's.</summary>
    public static bool IsEnabled
    {
        get;
        set
        {
            field = value;
            if (!value) kept.Clear();
        }
    }

    /// <summary>Whoever asks may change what comes. An error is never kept, and neither is nothing.</summary>
    internal static T? From<T>(ContentFile file, Func<byte[], T?> decode, Func<T, T> copy) where T : class
    {
        if (!IsEnabled || file.Packed is not null) return decode(file.ReadBytes());
        var now = new FileInfo(file.FullName);
        var key = (now.FullName, now.LastWriteTimeUtc, now.Exists ? now.Length : 0);
        if (kept.TryGetValue(key, out var known)) return copy((T)known);
        if (decode(file.ReadBytes()) is not { } fresh) return null;
        kept[key] = fresh;
        return copy(fresh);
    }
}
