using Kestry.Types.Coroutines;

namespace Kestry.Audio;

// Sound effects that loop until they are stopped. Each has a unique tag.
public sealed partial class AudioManager
{
    private readonly Dictionary<string, StoppableCoroutine> _loopingSFXCoroutines = [];

    public Dictionary<string, LoopingSFX> LoopingSFXs { get; } = [];
    public bool IsPausedLoopingSFX { get => AudioPause.IsPaused(Sounds.Loops); set => Pause(Sounds.Loops, value); }

    /// <summary>Also true while the effect is paused or ending.</summary>
    public bool IsLoopingSFXPlaying(string sfxTag) => LoopingSFXs.ContainsKey(sfxTag);

    /// <summary>True while a stopped effect still fades out or plays its end clip.</summary>
    public bool IsLoopingSFXEnding(string sfxTag) => LoopingSFXs.GetValueOrDefault(sfxTag) is { IsEnding: true };

    // ---- Play ----

    public void PlayLoopingSFX(string sfxTag, AudioClip? loopClip, float volume, bool fadeIn = true) =>
        PlayLoopingSFX(sfxTag, null, loopClip, null, volume, fadeIn);
    public void PlayLoopingSFX(string sfxTag, string path, float volume) => PlayLoopingSFX(sfxTag, path, volume, true);
    public void PlayLoopingSFX(string sfxTag, string path, float volume, bool fadeIn) =>
        PlayLoopingSFX(sfxTag, null, FindSFX(path), null, volume, fadeIn);
    public void PlayLoopingSFX(
        string sfxTag,
        string? beginPath,
        string? loopPath,
        string? endPath,
        float volume = 1,
        bool fadeIn = false) =>
        PlayLoopingSFX(sfxTag, FindSFX(beginPath), FindSFX(loopPath), FindSFX(endPath), volume, fadeIn);

    /// <param name="sfxTag">
    /// If there already is an effect with this tag, it is restarted with its own clips, and the given clips are
    /// ignored. But if that effect is already ending and has another loop clip, a new effect replaces it.
    /// </param>
    /// <param name="fadeIn">
    /// If true, the loop fades in, and the clips for the beginning and the end are skipped.
    /// </param>
    public void PlayLoopingSFX(
        string sfxTag,
        AudioClip? beginClip,
        AudioClip? loopClip,
        AudioClip? endClip,
        float volume,
        bool fadeIn)
    {
        if (loopClip is null) return;
        var existing = LoopingSFXs.GetValueOrDefault(sfxTag);
        // If the existing effect is already ending and had another loop clip, a new effect replaces it. Otherwise, the
        // existing effect starts again.
        if (existing is { IsEnding: true } && existing.LoopAudioSource?.Clip != loopClip) RemoveLoopingSFX(sfxTag);
        else if (existing is not null)
        {
            if (existing.IsEnding) existing.Volume = volume;
            else Log.Warning($"Can't play the looping SFX, \"{sfxTag}\" already exists in the AudioManager.");
            existing.Kill();
            Begin(existing, volume, fadeIn);
            return;
        }
        var begin = fadeIn ? null : NewLoopSource(beginClip);
        var loop = NewLoopSource(loopClip);
        var end = fadeIn ? null : NewLoopSource(endClip);
        var effect = new LoopingSFX(sfxTag, begin, loop, end, volume);
        LoopingSFXs[sfxTag] = effect;
        effect.LoopAudioSource!.Loop = true;
        Begin(effect, volume, fadeIn);

        AudioSource? NewLoopSource(AudioClip? clip)
        {
            if (clip is null) return null;
            var source = NewSource(Object, volume, Sounds.Loops, IsSFXMuted);
            source.Clip = clip;
            return source;
        }
    }

    private void Begin(LoopingSFX effect, float volume, bool fadeIn)
    {
        effect.IsEnding = false;
        if (fadeIn && !IsSFXMuted)
        {
            StartLoopingSFXCoroutine(effect.Tag, SFXFadeIn(new(effect.Tag, effect.LoopAudioSource, 0, volume, false)));
            return;
        }
        StopLoopingSFXCoroutine(effect.Tag);
        effect.RestoreVolume();                              // a fade may have lowered the volume
        effect.Play();
    }

    // ---- Stop ----

    public void StopLoopingSFX(string sfxTag, bool fadeOut)
    {
        if (!LoopingSFXs.TryGetValue(sfxTag, out var effect) || effect.IsEnding) return;
        effect.IsEnding = true;
        // Removed immediately, because paused effects can't fade out.
        if (fadeOut && IsPausedLoopingSFX) RemoveLoopingSFX(sfxTag);
        else if (fadeOut && !IsSFXMuted)
        {
            var fade = new AudioFadeParams(sfxTag, effect.LoopAudioSource, effect.LoopAudioSource!.Volume, 0, true);
            StartLoopingSFXCoroutine(sfxTag, SFXFadeOut(fade));
        }
        else
        {
            effect.Stop();
            StartLoopingSFXCoroutine(sfxTag, RemoveWhenSilent(effect));
        }
    }

    public void RemoveLoopingSFX(string sfxTag)
    {
        if (!LoopingSFXs.Remove(sfxTag, out var effect)) return;
        StopLoopingSFXCoroutine(sfxTag);
        effect.Kill();
        effect.DestroySources();
    }

    public void StopAllLoopingSFX()
    {
        StopAllLoopingSFXCoroutines();
        foreach (var tag in LoopingSFXs.Keys.ToArray()) RemoveLoopingSFX(tag);
    }

    public void RemoveAllLoopingSFX() => StopAllLoopingSFX();

    private IEnumerator RemoveWhenSilent(LoopingSFX effect)
    {
        while (effect.IsPlayingOrPaused) yield return null;
        RemoveLoopingSFX(effect.Tag);
    }

    // ---- Pause ----

    /// <summary>Pauses a single effect. It stays paused when all looping effects are resumed.</summary>
    public void PauseLoopingSFX(string sfxTag) => LoopingSFXs.GetValueOrDefault(sfxTag)?.Pause();

    public void ResumeLoopingSFX(string sfxTag) => LoopingSFXs.GetValueOrDefault(sfxTag)?.Resume();

    public void PauseAllLoopingSFX() => AudioPause.Request(this, Sounds.Loops);
    public void ResumeAllLoopingSFX() => AudioPause.Release(this, Sounds.Loops);
    public void PlayAllLoopingSFX() => ResumeAllLoopingSFX();

    // ---- Coroutines: at most one per tag, which fades the effect or waits for its end ----

    /// <summary>Starts a coroutine that is paused together with the game.</summary>
    /// <remarks>If another coroutine has the same tag, it is stopped first.</remarks>
    public void StartLoopingSFXCoroutine(string sfxTag, IEnumerator task)
    {
        StopLoopingSFXCoroutine(sfxTag);
        _loopingSFXCoroutines[sfxTag] = this.StartStoppableCoroutine(task, isPausable: true);
    }

    public void StopLoopingSFXCoroutine(string sfxTag)
    {
        if (_loopingSFXCoroutines.TryGetValue(sfxTag, out var task)) task.Stop();
        RemoveLoopingSFXCoroutine(sfxTag);
    }

    public void StopAllLoopingSFXCoroutines()
    {
        foreach (var tag in _loopingSFXCoroutines.Keys.ToArray()) StopLoopingSFXCoroutine(tag);
    }

    /// <summary>Removes the coroutine from the list without stopping it.</summary>
    public void RemoveLoopingSFXCoroutine(string sfxTag) => _loopingSFXCoroutines.Remove(sfxTag);
}
