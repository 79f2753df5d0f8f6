namespace Kestry.Audio;

[Flags]
public enum Sounds
{
    Music = 1,
    UIMusic = 2,
    Effects = 4,
    Loops = 8,
    /// <summary>All sounds of the UI.</summary>
    Buttons = 16,
    /// <summary>Voice clips that <see cref="AudioManager"/> plays itself.</summary>
    Voices = 32,
    /// <summary>Everything that <see cref="Voiceovers.VoiceoverManager"/> plays.</summary>
    Narrator = 64,
    /// <summary>All sounds whose audio source is in <see cref="AudioGroup.Default"/>, such as 3D sounds.</summary>
    Others = 128,
    All = 255
}

/// <summary>
/// Pauses groups of sounds on behalf of several owners. A group resumes when no owner pauses it any more.
/// </summary>
/// <remarks>
/// Pausing and muting are independent: a sound that the player has muted stays muted when it resumes.
/// </remarks>
public static class AudioPause
{
    private static readonly Dictionary<object, Sounds> s_requests = new(ReferenceEqualityComparer.Instance);
    private static readonly Dictionary<Sounds, AudioGroup> s_groups = [];

    static AudioPause() => Statics.Resetting += static () =>
    {
        s_requests.Clear();
        s_groups.Clear();
        Changed = null;
    };

    public static event Action? Changed;

    /// <summary>Pauses these sounds in addition to those that the owner has already paused.</summary>
    /// <remarks>Pausing the same sounds twice has no effect.</remarks>
    public static void Request(object owner, Sounds sounds) =>
        SetRequest(owner, s_requests.GetValueOrDefault(owner) | sounds);

    public static void Release(object owner, Sounds sounds = Sounds.All) =>
        SetRequest(owner, s_requests.GetValueOrDefault(owner) & ~sounds);

    public static bool IsPaused(Sounds kind)
    {
        foreach (var sounds in s_requests.Values)
            if ((sounds & kind) != 0) return true;
        return false;
    }

    /// <summary>The audio group for one kind of sound.</summary>
    /// <remarks>Pausing this kind of sound pauses all sources in the group.</remarks>
    public static AudioGroup GroupOf(Sounds kind)
    {
        if (s_groups.TryGetValue(kind, out var existing)) return existing;
        return s_groups[kind] = new() { IsPaused = IsPaused(kind) };
    }

    private static void SetRequest(object owner, Sounds sounds)
    {
        if (sounds == s_requests.GetValueOrDefault(owner)) return;
        if (sounds == 0) s_requests.Remove(owner);
        else s_requests[owner] = sounds;
        AudioGroup.Default.IsPaused = IsPaused(Sounds.Others);
        foreach (var (kind, group) in s_groups) group.IsPaused = IsPaused(kind);
        Guard.Raise(Changed);
    }
}
