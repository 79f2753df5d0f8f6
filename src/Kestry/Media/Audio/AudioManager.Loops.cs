using Kestry.Types.Coroutines;

namespace Kestry.Audio;

// Sounds that go on until they are stopped, each under a tag of its own.
public sealed partial class AudioManager
{
    private readonly Dictionary<string, StoppableCoroutine> _loopingSFXCoroutines = [];
    private readonly HashSet<string> _fadingSfXs = [];       // on their way out

    /// <summary>Those begun during a pause, and whether they are to fade in after it.</summary>
    private readonly Dictionary<string, bool> _waitingSFXs = [];

    /// <summary>Those that were paused alone stay so when all go on.</summary>
    private readonly HashSet<string> _heldSFXs = [];

    public Dictionary<string, LoopingSFX> LoopingSFXs { get; } = [];
    public bool IsPausedLoopingSFX { get; set; }

    /// <summary>Also while it is paused or ending.</summary>
    public bool IsLoopingSFXPlaying(string sfxName) => LoopingSFXs.ContainsKey(sfxName);

    // ---- Play ----

    public void PlayLoopingSFX(string sfxTag, AudioClip? loopClip, float volume, bool fadeIn = true) => PlayLoopingSFX(sfxTag, null, loopClip, null, volume, fadeIn);
    public void PlayLoopingSFX(string sfxTag, string path, float volume) => PlayLoopingSFX(sfxTag, path, volume, true);
    public void PlayLoopingSFX(string sfxTag, string path, float volume, bool fadeIn) => PlayLoopingSFX(sfxTag, null, FindSFX(path), null, volume, fadeIn);
    public void PlayLoopingSFX(string sfxTag, string? beginPath, string? loopPath, string? endPath, float volume = 1, bool fadeIn = false) =>
        PlayLoopingSFX(sfxTag, FindSFX(beginPath), FindSFX(loopPath), FindSFX(endPath), volume, fadeIn);

    /// <param name="sfxTag">One that plays already begins again, with its own clips.</param>
    /// <param name="fadeIn">The loop alone, without beginning and end.</param>
    public void PlayLoopingSFX(string sfxTag, AudioClip? beginClip, AudioClip? loopClip, AudioClip? endClip, float volume, bool fadeIn)
    {
        if (loopClip is null) return;
        if (LoopingSFXs.TryGetValue(sfxTag, out var known))
        {
            if (!IsPausedLoopingSFX)
            {
                known.Kill();
                Begin(known, volume, fadeIn);
            }
            Log.Warning($"Can't play the looping SFX, \"{sfxTag}\" already exists in the AudioManager.");
            return;
        }
        var made = LoopingSFXs[sfxTag] = new LoopingSFX(sfxTag, fadeIn ? null : NewLoopSource(beginClip), NewLoopSource(loopClip), fadeIn ? null : NewLoopSource(endClip), volume);
        made.LoopAudioSource!.Loop = true;
        if (IsPausedLoopingSFX) _waitingSFXs[sfxTag] = fadeIn;
        else Begin(made, volume, fadeIn);

        AudioSource? NewLoopSource(AudioClip? clip)
        {
            if (clip is null) return null;
            var source = NewSource(Object, IsSFXMuted ? 0 : volume);
            source.Clip = clip;
            return source;
        }
    }

    private void Begin(LoopingSFX effect, float volume, bool fadeIn)
    {
        _heldSFXs.Remove(effect.Tag);
        if (fadeIn && !IsSFXMuted)
        {
            StartLoopingSFXCoroutine(effect.Tag, SFXFadeIn(new(effect.Tag, effect.LoopAudioSource, 0, volume, false)));
            return;
        }
        StopLoopingSFXCoroutine(effect.Tag);
        if (!IsSFXMuted) effect.RestoreVolume();             // a fade may have left it faint
        effect.Play();
    }

    // ---- Stop ----

    public void StopLoopingSFX(string sfxTag, bool fadeOut)
    {
        if (!LoopingSFXs.TryGetValue(sfxTag, out var effect) || _fadingSfXs.Contains(sfxTag)) return;
        if (_waitingSFXs.ContainsKey(sfxTag)) RemoveLoopingSFX(sfxTag);          // nobody has heard it yet
        else if (fadeOut && !IsSFXMuted) StartLoopingSFXCoroutine(sfxTag, SFXFadeOut(new(sfxTag, effect.LoopAudioSource, effect.Volume, 0, true)));
        else
        {
            effect.Stop();
            if (IsPausedLoopingSFX) effect.Pause();          // its end comes after the pause
            StartLoopingSFXCoroutine(sfxTag, RemoveWhenSilent(effect));
        }
    }

    public void RemoveLoopingSFX(string sfxTag)
    {
        if (!LoopingSFXs.Remove(sfxTag, out var effect)) return;
        StopLoopingSFXCoroutine(sfxTag);
        _waitingSFXs.Remove(sfxTag);
        _heldSFXs.Remove(sfxTag);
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
        while (IsPausedLoopingSFX || effect.IsSounding) yield return null;
        RemoveLoopingSFX(effect.Tag);
    }

    // ---- Pause ----

    public void PauseLoopingSFX(string sfxTag)
    {
        if (!LoopingSFXs.TryGetValue(sfxTag, out var effect)) return;
        _heldSFXs.Add(sfxTag);
        effect.Pause();
    }

    public void ResumeLoopingSFX(string sfxTag)
    {
        bool waitsForOthers = _heldSFXs.Remove(sfxTag) && IsPausedLoopingSFX;
        if (!waitsForOthers && LoopingSFXs.TryGetValue(sfxTag, out var effect)) GoOn(effect);
    }

    public void PauseAllLoopingSFX()
    {
        if (IsPausedLoopingSFX) return;
        IsPausedLoopingSFX = true;
        foreach (var effect in LoopingSFXs.Values) effect.Pause();
    }

    public void ResumeAllLoopingSFX()
    {
        if (!IsPausedLoopingSFX) return;
        IsPausedLoopingSFX = false;
        foreach (var effect in LoopingSFXs.Values)
        {
            if (!IsSFXMuted) effect.RestoreVolume();
            if (!_heldSFXs.Contains(effect.Tag)) GoOn(effect);
        }
    }

    private void GoOn(LoopingSFX effect)
    {
        if (_waitingSFXs.Remove(effect.Tag, out bool fadeIn)) Begin(effect, effect.Volume, fadeIn);
        else effect.Resume();
    }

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
    public void RemoveLoopingSFXCoroutine(string sfxTag)
    {
        _loopingSFXCoroutines.Remove(sfxTag);
        _fadingSfXs.Remove(sfxTag);
    }
}
