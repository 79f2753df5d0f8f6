namespace Kestry.Audio;

[Flags]
public enum Sounds
{
    Music = 1,
    UIMusic = 2,
    Effects = 4,
    Loops = 8,
    Buttons = 16,
    /// <summary>Those that the <see cref="AudioManager"/> plays itself.</summary>
    Voices = 32,
    /// <summary>All that the <see cref="Voiceovers.VoiceoverManager"/> has said.</summary>
    Narrator = 64,
    /// <summary>What has a source of its own.</summary>
    Others = 128,
    All = 255
}

/// <summary>
/// Who wants which sounds to stand still. Each lets go of their own silence alone, and the sounds go on when nobody wants it any more. What a parent
/// has switched off is muted, and stays so beneath all of it.
/// </summary>
public static class AudioPause
{
    private static readonly Dictionary<object, Sounds> s_wanted = new(ReferenceEqualityComparer.Instance);
    private static readonly Dictionary<Sounds, AudioGroup> s_groups = [];

    static AudioPause() => Statics.Resetting += static () =>
    {
        s_wanted.Clear();
        s_groups.Clear();
        Changed = null;
    };

    public static event Action? Changed;

    /// <summary>Beside what they have silenced already. Twice is as good as once.</summary>
    public static void Request(object who, Sounds sounds) => Want(who, s_wanted.GetValueOrDefault(who) | sounds);

    public static void Release(object who, Sounds sounds = Sounds.All) => Want(who, s_wanted.GetValueOrDefault(who) & ~sounds);

    public static bool IsPaused(Sounds kind)
    {
        foreach (var sounds in s_wanted.Values)
            if ((sounds & kind) != 0) return true;
        return false;
    }

    /// <summary>Sources in it keep the silence by themselves.</summary>
    public static AudioGroup GroupOf(Sounds kind)
    {
        if (s_groups.TryGetValue(kind, out var known)) return known;
        return s_groups[kind] = new() { IsPaused = IsPaused(kind) };
    }

    private static void Want(object who, Sounds sounds)
    {
        if (sounds == 0) s_wanted.Remove(who);
        else s_wanted[who] = sounds;
        AudioGroup.Default.IsPaused = IsPaused(Sounds.Others);
        foreach (var (kind, group) in s_groups) group.IsPaused = IsPaused(kind);
        Guard.Raise(Changed);
    }
}
