using Kestry.Core;
using Kestry.Localization;

namespace Kestry.Audio;

// Short sound effects: a pool of ten sources that are used in turn, and one source for the UI.
public sealed partial class AudioManager
{
    private readonly List<AudioSource> _sfxAudioSourceList = [];
    private TaskHandle? _delayedSFX;

    public List<AudioSource> SFXAudioSourceList => _sfxAudioSourceList;
    /// <summary>
    /// Index of the source in <see cref="SFXAudioSourceList"/> that was used last; -1 before the first effect.
    /// </summary>
    public int CurrentSFXAudioSource { get; set; } = -1;
    public int MaxSFXAudioSorce => _maxSFXAudioSource;
    /// <summary>While this is true, calls that play an effect are ignored.</summary>
    public bool IsPausedSFX { get => AudioPause.IsPaused(Sounds.Effects); set => Pause(Sounds.Effects, value); }

    public void PlaySFX(AudioClip? audioClip) => PlaySFX(audioClip, 0, _sfxVolume);
    public void PlaySFX(AudioClip? audioClip, float delay) => PlaySFX(audioClip, delay, _sfxVolume);
    public void PlaySFXAtVolume(AudioClip? audioClip, float volume) => PlaySFX(audioClip, 0, volume);

    /// <param name="delay">In seconds. Only one effect can be waiting: the next delayed effect replaces it.</param>
    public void PlaySFX(AudioClip? audioClip, float delay, float volume)
    {
        if (audioClip is null || IsPausedSFX) return;
        if (delay <= 0)
        {
            PlayOnPool(audioClip, volume);
            return;
        }
        _delayedSFX?.Stop();
        _delayedSFX = StartTask(PlayLater());

        IEnumerator PlayLater()
        {
            yield return Wait.Seconds(delay);
            PlayOnPool(audioClip, volume);
        }
    }

    public void PlaySFX(string path, bool localized = false, float delay = 0, float volume = 1)
    {
        if (!IsPausedSFX) PlaySFX(LoadSFXClip(path, localized), delay, volume);
    }

    public void PlayRandomSFX(AudioClip?[] audioClips)
    {
        if (audioClips.Length > 0) PlaySFX(Dice.Pick(audioClips));
    }

    public void PlayRandomSFX(string[] paths, bool localized = false, float delay = 0)
    {
        if (paths.Length > 0) PlaySFX(Dice.Pick(paths), localized, delay);
    }

    public bool IsSFXPlaying(AudioClip? audioClip) =>
        _sfxAudioSourceList.Exists(source => source.Clip == audioClip && source.IsPlaying);

    public void StopSFX(AudioClip? audioClip)
    {
        foreach (var source in _sfxAudioSourceList)
            if (source.Clip == audioClip) source.Stop();
    }

    public void StopSFX()
    {
        foreach (var source in _sfxAudioSourceList) source.Stop();
    }

    public void PauseSFX() => AudioPause.Request(this, Sounds.Effects);
    public void ResumeSFX() => AudioPause.Release(this, Sounds.Effects);
    public void PlaySFX() => ResumeSFX();

    public AudioSource? GetCurrentSFXAudioSource() => _sfxAudioSourceList.ElementAtOrDefault(CurrentSFXAudioSource);

    private void PlayOnPool(AudioClip clip, float volume)
    {
        if (GetCurrentSFXAudioSource() is not { } last || IsAudioSourcePlaying(last)) CurrentSFXAudioSource++;
        if (CurrentSFXAudioSource < 0 || CurrentSFXAudioSource >= _maxSFXAudioSource) CurrentSFXAudioSource = 0;
        while (_sfxAudioSourceList.Count <= CurrentSFXAudioSource)
            _sfxAudioSourceList.Add(NewSource(Object, _sfxVolume, Sounds.Effects, IsSFXMuted));
        var source = _sfxAudioSourceList[CurrentSFXAudioSource];
        source.Stop();
        (source.Clip, source.Pitch, source.Volume) = (clip, 1, volume);
        source.Play();
    }

    // ---- UI sounds ----

    public void PlayUISFX(string path) => PlayUISFX(FindSFX(path));

    /// <param name="playOneShot">If true, the clip is played to its end. If false, the next UI sound stops it.</param>
    public void PlayUISFX(AudioClip? audioClip, bool playOneShot = true)
    {
        if (audioClip is null) return;
        // The player expects to hear each button press, even after PauseUISFX.
        ResumeUISFX();
        if (AudioPause.IsPaused(Sounds.Buttons)) return;
        _uisfxAudioSource!.Clip = audioClip;
        if (playOneShot) _uisfxAudioSource.PlayOneShot(audioClip);
        else _uisfxAudioSource.Play();
    }

    public bool IsUISFXPlaying() => _uisfxAudioSource!.IsPlaying;

    public void StopUISFX()
    {
        _uisfxAudioSource!.Stop();
        _uisfxAudioSource.Clip = null;
    }

    public void PauseUISFX() => AudioPause.Request(this, Sounds.Buttons);
    public void ResumeUISFX() => AudioPause.Release(this, Sounds.Buttons);

    // ---- Finding clips ----

    public AudioClip? LoadSFXClip(string path, bool isLocalized = false) =>
        (isLocalized ? LoadLocalizedResource<AudioClip>(DefaultSFXPath + "{0}/" + path) : null) ?? FindSFX(path);

    public AudioClip? FindSFX(string? path) => path is null ? null : Find(DefaultSFXPath, path);

    private static AudioClip? Find(string folder, string path)
    {
        var found = Resources.Load<AudioClip>(folder + path) ?? Resources.Load<AudioClip>(path);
        if (found is null && path.Length > 0)
            Log.WarnOnce($"Sound \"{folder}{path}\" not found{Files.Hint(folder + path, folder)}; nothing is played");
        return found;
    }

    /// <summary>
    /// Loads a resource in the player's language, or else in the first fallback language that has it. Null if none has.
    /// </summary>
    /// <param name="pathFormat">A path with "{0}" in place of the language ID.</param>
    public static T? LoadLocalizedResource<T>(string pathFormat) where T : class
    {
        ArgumentNullException.ThrowIfNull(pathFormat);
        foreach (var locale in GetFallbackLocaleIdentifiers())
            if (Resources.Load<T>(pathFormat.Replace("{0}", locale, StringComparison.Ordinal)) is { } found)
                return found;
        return null;
    }

    /// <summary>IDs of the player's language and its fallback languages, in order of preference.</summary>
    public static List<string> GetFallbackLocaleIdentifiers()
    {
        if (CoreServices.Get<ILocalizationService>() is not { Locale: { } locale } service) return [];
        return [.. service.GetFallbacks(locale).Select(fallback => fallback.ID).Where(id => id.Length > 0)];
    }
}
