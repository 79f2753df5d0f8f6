using Kestry.Types.Coroutines;

namespace Kestry.Audio;

public delegate void VOSFXCompleteDelegate();

// Plays voice clips ("VOSFX") directly, without VoiceoverManager. Only one of them can play at a time.
public sealed partial class AudioManager
{
    private AddressableAudioClip? _addressableVOSFX;
    private StoppableCoroutine? _vosfxUpdate;
    private bool _isRaisingComplete;

    /// <summary>Called whenever a voice clip ends, is stopped, or is replaced by another one.</summary>
    public VOSFXCompleteDelegate? VOSFXComplete;

    /// <summary>Prefers clips from the content system, which are unloaded after playback.</summary>
    public bool UseAddressableVO { get; set; }
    public bool UseLocalizedVO { get; set; }
    public bool IsVOSFXPaused => AudioPause.IsPaused(Sounds.Voices);

    public bool IsVOSFXPlaying() => _vosfxAudioSource!.IsPlaying;

    public void PlayVOSFX(string path)
    {
        if (!IsVOEnabled)
        {
            PlayVoice(null, 0, null);                        // calls VOSFXComplete without loading the clip
            return;
        }
        var addressable = UseAddressableVO ? FindAddressableVO(path, UseLocalizedVO) : null;
        if (addressable is { Audio: not null }) PlayVOSFX(addressable);
        // FindVO also finds clips that are shared by all languages, and logs a warning for a missing clip.
        else PlayVOSFX(FindVO(path, UseLocalizedVO));
    }

    /// <summary>Plays the clip and unloads it as soon as it has ended.</summary>
    public void PlayVOSFX(AddressableAudioClip? audioClip) => PlayVoice(audioClip?.Audio, _vosfxVolume, audioClip);
    public void PlayVOSFX(AudioClip? audioClip) => PlayVOSFX(audioClip, 1);
    public void PlayVOSFX(AudioClip? audioClip, float volumeFactor) =>
        PlayVoice(audioClip, _vosfxVolume * volumeFactor, null);

    public void StopVOSFX() => StopVOSFX(false);

    /// <param name="fadeOut">Ignored: voice clips always stop immediately.</param>
    public void StopVOSFX(bool fadeOut)
    {
        StopVoice();
        // Called by a VOSFXComplete handler that plays the next clip: don't raise the event again.
        if (_isRaisingComplete) return;
        _isRaisingComplete = true;
        Guard.CallEach(VOSFXComplete, static handler => handler());
        _isRaisingComplete = false;
    }

    private void StopVoice()
    {
        _vosfxAudioSource!.Stop();
        _addressableVOSFX?.Unload();
        _vosfxUpdate?.Stop();
        (_addressableVOSFX, _vosfxUpdate) = (null, null);
        _vosfxAudioSource.Clip = null;
    }

    public void PauseVOSFX() => AudioPause.Request(this, Sounds.Voices);
    public void ResumeVOSFX() => AudioPause.Release(this, Sounds.Voices);

    /// <summary>Plays a voice clip, and calls <see cref="VOSFXComplete"/> when it has ended.</summary>
    /// <remarks>
    /// If there is no clip, or voices are disabled, VOSFXComplete is called in the next frame, because the caller may
    /// be waiting for it. While voices are paused, the call is delayed. If another clip is already playing, a missing
    /// clip is ignored.
    /// </remarks>
    private void PlayVoice(AudioClip? clip, float volume, AddressableAudioClip? addressable)
    {
        // VOSFXComplete will be called when the current clip ends.
        if (clip is null && _vosfxAudioSource!.IsPlayingOrPaused) return;
        StopVOSFX(false);
        // A VOSFXComplete handler may have started another clip in the meantime.
        StopVoice();
        (_vosfxAudioSource!.Clip, _vosfxAudioSource.Volume) = (clip, volume);
        if (IsVOEnabled) _vosfxAudioSource.Play();
        _addressableVOSFX = addressable;
        _vosfxUpdate = this.StartStoppableCoroutine(AwaitEnd(addressable), isPausable: true);
    }

    private IEnumerator AwaitEnd(AddressableAudioClip? addressable)
    {
        do
        {
            yield return null;
            if (addressable is not null && IsVOSFXPlaying()) addressable.CurrentTime += Clock.Delta;
        }
        while (IsVOSFXPlaying() || IsVOSFXPaused);
        StopVOSFX(false);
    }

    // ---- Finding clips ----

    public AudioClip? FindVO(string path, bool isLocalized = false) =>
        (isLocalized ? LoadLocalizedResource<AudioClip>(DefaultVOPath + "{0}/" + path) : null) ?? Find(DefaultVOPath, path);

    /// <summary>Returns an object without an audio clip if none was found.</summary>
    public AddressableAudioClip FindAddressableVO(string path, bool isLocalized)
    {
        AddressableAudioClip found;
        if (isLocalized) found = LoadLocalizedAddressableVO(DefaultVOPath + "{0}/" + path);
        else (found = new()).Load(DefaultVOPath + path);
        if (found.Audio is null) found.Load(path);
        return found;
    }

    public static AddressableAudioClip LoadLocalizedAddressableVO(string pathFormat)
    {
        ArgumentNullException.ThrowIfNull(pathFormat);
        var found = new AddressableAudioClip();
        foreach (var locale in GetFallbackLocaleIdentifiers())
            if (found.Load(pathFormat.Replace("{0}", locale, StringComparison.Ordinal))) break;
        return found;
    }
}
