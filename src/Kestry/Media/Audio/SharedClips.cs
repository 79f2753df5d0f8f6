using Kestry.Assets;

namespace Kestry.Audio;

/// <summary>
/// Clips from the content system that can be used several times at once. A clip is unloaded when <see cref="Release"/>
/// has been called as often as <see cref="Acquire"/>.
/// </summary>
internal static class SharedClips
{
    private static readonly Dictionary<string, int> s_userCounts = [];

    static SharedClips() => Statics.Resetting += s_userCounts.Clear;

    /// <summary>Throws an <see cref="InvalidOperationException"/> if there is no such clip.</summary>
    public static AudioClip Acquire(string key)
    {
        var clip = SyncAddressables.LoadAsset<AudioClip>(key);
        s_userCounts[key] = s_userCounts.GetValueOrDefault(key) + 1;
        return clip;
    }

    public static void Release(string key)
    {
        if (--s_userCounts[key] > 0) return;
        s_userCounts.Remove(key);
        SyncAddressables.Release(key);
    }
}
