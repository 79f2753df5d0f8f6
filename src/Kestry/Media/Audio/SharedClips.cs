using Kestry.Assets;

namespace Kestry.Audio;

/// <summary>Clips from the content system of which several may be speaking at once: each is released when the last one has done with it.</summary>
internal static class SharedClips
{
    private static readonly Dictionary<string, int> s_users = [];

    static SharedClips() => Statics.Resetting += s_users.Clear;

    /// <summary>Throws when there is no such clip.</summary>
    public static AudioClip Acquire(string key)
    {
        var clip = SyncAddressables.LoadAsset<AudioClip>(key);
        s_users[key] = s_users.GetValueOrDefault(key) + 1;
        return clip;
    }

    public static void Release(string key)
    {
        if (--s_users[key] > 0) return;
        s_users.Remove(key);
        SyncAddressables.Release(key);
    }
}
