using Kestry.Types.Coroutines;

namespace Kestry.Audio;

// Sounds that go on until they are stopped, each under a tag of its own.
public sealed partial class AudioManager
{
    private readonly Dictionary<string, StoppableCoroutine> _loopingSFXCoroutines = [];

    public Dictionary<string, LoopingSFX> LoopingSFXs { get; } = [];
    public bool IsPausedLoopingSFX { get => AudioPause.IsPaused(Sounds.Loops); set => Pause(Sounds.Loops, value); }

    /// <summary>Also while it is paused or ending.</summary>
    public bool IsLoopingSFXPlaying(string sfxName) => LoopingSFXs.ContainsKey(sfxName);

    /// <summary>It was told to end.</summary>
    public bool IsLoopingSFXEnding(string sfxTag) => LoopingSFXs.GetValueOrDefault(sfxTag) is { IsEnding: true };

    // ---- Play ----

    public void PlayLoopingSFX(string sfxTag, AudioClip? loopClip, float volume, bool fadeIn = true) => PlayLoopingSFX(sfxTag, null, loopClip, null, volume, fadeIn);
    public void PlayLoopingSFX(string sfxTag, string path, float volume) => PlayLoopingSFX(sfxTag, path, volume, true);
    public void PlayLoopingSFX(string sfxTag, string path, float volume, bool fadeIn) => PlayLoopingSFX(sfxTag, null, FindSFX(path), null, volume, fadeIn);
    public void PlayLoopingSFX(string sfxTag, string? beginPath, string? loopPath, string? endPath, float volume = 1, bool fadeIn = false) =>
        PlayLoopingSFX(sfxTag, FindSFX(beginPath), FindSFX(loopPath), FindSFX(endPath), volume, fadeIn);

    /// <param name="sfxTag">One that plays already begins again, with its own clips; one on its way out makes room for another sound.</param>
    /// <param name="fadeIn">The loop alone, without beginning and end.</param>
    public void PlayLoopingSFX(string sfxTag, AudioClip? beginClip, AudioClip? loopClip, AudioClip? endClip, float volume, bool fadeIn)
    {
        if (loopClip is null) return;
        var known = LoopingSFXs.GetValueOrDefault(sfxTag);
        if (known is { IsEnding: true } && known.LoopAudioSource?.Clip != loopClip) RemoveLoopingSFX(sfxTag);
        else if (known is not null)
        {
            if (known.IsEnding) known.Volume = volume;
            else Log.Warning($"Can't play the looping SFX, \"{sfxTag}\" already exists in the AudioManager.");
            known.Kill();
            Begin(known, volume, fadeIn);
            return;
        }
        var made = LoopingSFXs[sfxTag] = new LoopingSFX(sfxTag, fadeIn ? null : NewLoopSource(beginClip), NewLoopSource(loopClip), fadeIn ? null : NewLoopSource(endClip), volume);
        made.LoopAudioSource!.Loop = true;
        Begin(made, volume, fadeIn);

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
        effect.RestoreVolume();                              // a fade may have left it faint
        effect.Play();
    }

    // ---- Stop ----

    public void StopLoopingSFX(string sfxTag, bool fadeOut)
    {
        if (!LoopingSFXs.TryGetValue(sfxTag, out var effect) || effect.IsEnding) return;
        effect.IsEnding = true;
        if (fadeOut && IsPausedLoopingSFX) RemoveLoopingSFX(sfxTag);             // nobody would hear it fade
        else if (fadeOut && !IsSFXMuted) StartLoopingSFXCoroutine(sfxTag, SFXFadeOut(new(sfxTag, effect.LoopAudioSource, effect.LoopAudioSource!.Volume, 0, true)));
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

    /// <summary>It stays so when all others go on.</summary>
    public void PauseLoopingSFX(string sfxTag) => LoopingSFXs.GetValueOrDefault(sfxTag)?.Pause();

    public void ResumeLoopingSFX(string sfxTag) => LoopingSFXs.GetValueOrDefault(sfxTag)?.Resume();

    public void PauseAllLoopingSFX() => AudioPause.Request(this, Sounds.Loops);
    public void ResumeAllLoopingSFX() => AudioPause.Release(this, Sounds.Loops);
    public void PlayAllLoopingSFX() => ResumeAllLoopingSFX();

    // ---- Of each tag one task is under way: a fade, or the watch for its end ----

    /// <summary>In place of the one before. It stands still while the game is paused.</summary>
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

    /// <summary>Forgets it and lets it run.</summary>
    public void RemoveLoopingSFXCoroutine(string sfxTag) => _loopingSFXCoroutines.Remove(sfxTag);
}
