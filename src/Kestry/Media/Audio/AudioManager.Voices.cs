using Kestry.Types.Coroutines;

namespace Kestry.Audio;

public delegate void VOSFXCompleteDelegate();

// A voice beside those of the narrator: says one thing at a time.
public sealed partial class AudioManager
{
    private AddressableAudioClip? _addressableVOSFX;
    private StoppableCoroutine? _vosfxUpdate;
    private bool _isTellingEnd;

    /// <summary>Whenever something ends, is stopped, or makes room for the next.</summary>
    public VOSFXCompleteDelegate? VOSFXComplete;

    public bool UseAddressableVO { get; set; }
    public bool UseLocalizedVO { get; set; }
    public bool IsVOSFXPaused => AudioPause.IsPaused(Sounds.Voices);

    public bool IsVOSFXPlaying() => _vosfxAudioSource!.IsPlaying;

    public void PlayVOSFX(string path)
    {
        if (!IsVOEnabled) Speak(null, 0, null);              // and nothing is loaded
        else if (UseAddressableVO && FindAddressableVO(path, UseLocalizedVO) is { Audio: not null } held) PlayVOSFX(held);
        else PlayVOSFX(FindVO(path, UseLocalizedVO));        // the same in all languages; what is nowhere is told
    }

    /// <summary>Gives the clip back as soon as it has been heard.</summary>
    public void PlayVOSFX(AddressableAudioClip? audioClip) => Speak(audioClip?.Audio, _vosfxVolume, audioClip);
    public void PlayVOSFX(AudioClip? audioClip) => PlayVOSFX(audioClip, 1);
    public void PlayVOSFX(AudioClip? audioClip, float aPercentVolumeAdjustment) => Speak(audioClip, _vosfxVolume * aPercentVolumeAdjustment, null);

    public void StopVOSFX() => StopVOSFX(false);

    /// <param name="fadeOut">Voices always end at once.</param>
    public void StopVOSFX(bool fadeOut)
    {
        FallSilent();
        if (_isTellingEnd) return;                           // who says the next thing on hearing of it knows
        _isTellingEnd = true;
        Guard.CallEach(VOSFXComplete, static listener => listener());
        _isTellingEnd = false;
    }

    private void FallSilent()
    {
        _vosfxAudioSource!.Stop();
        _addressableVOSFX?.Unload();
        _vosfxUpdate?.Stop();
        (_addressableVOSFX, _vosfxUpdate) = (null, null);
        _vosfxAudioSource.Clip = null;
    }

    public void PauseVOSFX() => AudioPause.Request(this, Sounds.Voices);
    public void ResumeVOSFX() => AudioPause.Release(this, Sounds.Voices);

    /// <summary>What nobody can hear is over in the next frame, and told to be: somebody may wait for it. During a pause it waits.</summary>
    private void Speak(AudioClip? clip, float volume, AddressableAudioClip? held)
    {
        if (clip is null && _vosfxAudioSource!.IsPlayingOrPaused) return;               // the end of another one will be told
        StopVOSFX(false);
        FallSilent();                                        // whoever heard of it may have begun something else
        (_vosfxAudioSource!.Clip, _vosfxAudioSource.Volume) = (clip, volume);
        if (IsVOEnabled) _vosfxAudioSource.Play();
        _addressableVOSFX = held;
        _vosfxUpdate = this.StartStoppableCoroutine(AwaitEnd(held), isPausable: true);
    }

    private IEnumerator AwaitEnd(AddressableAudioClip? held)
    {
        do
        {
            yield return null;
            if (held is not null && IsVOSFXPlaying()) held.CurrentTime += Clock.Delta;
        }
        while (IsVOSFXPlaying() || IsVOSFXPaused);
        StopVOSFX(false);
    }

    // ---- Where clips are ----

    public AudioClip? FindVO(string path, bool isLocalized = false) =>
        (isLocalized ? LoadLocalizedResource<AudioClip>(DefaultVOPath + "{0}/" + path) : null) ?? Find(DefaultVOPath, path);

    /// <summary>Without a clip when there is none.</summary>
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
