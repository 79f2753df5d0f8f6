using System.Collections.Concurrent;

namespace Engine;

/// <summary>
/// Keeps decoded models and textures in memory. Only tests use this: they start the same game again and again, and
/// would spend half of their time on decoding the same files.
/// </summary>
public static class DecodedCache
{
    private static readonly ConcurrentDictionary<(string, DateTime, long), object> s_cache = [];

    /// <summary>Setting this to false also clears the cache.</summary>
    /// <remarks>Tests that measure the memory of the game do this.</remarks>
    public static bool IsEnabled
    {
        get;
        set
        {
            field = value;
            if (!value) s_cache.Clear();
        }
    }

    /// <summary>Decodes a file or uses the cached data.</summary>
    /// <remarks>Returns a copy, which the caller can change. Null and exceptions are not cached.</remarks>
    internal static T? From<T>(ContentFile file, Func<byte[], T?> decode, Func<T, T> copy) where T : class
    {
        if (!IsEnabled || file.Packed is not null) return decode(file.ReadBytes());
        var info = new FileInfo(file.FullName);
        var key = (info.FullName, info.LastWriteTimeUtc, info.Exists ? info.Length : 0);
        if (s_cache.TryGetValue(key, out var cached)) return copy((T)cached);
        if (decode(file.ReadBytes()) is not { } decoded) return null;
        s_cache[key] = decoded;
        return copy(decoded);
    }
}
