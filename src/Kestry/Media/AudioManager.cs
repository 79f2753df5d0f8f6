using Kestry.Patterns.Singleton;

namespace Kestry.Audio;

/// <summary>Plays sounds that come from no place in the world.</summary>
public sealed class AudioManager : SingletonComponent<AudioManager>
{
    private AudioSource? _sfxAudioSource, _uisfxAudioSource;

    protected override void OnWake()
    {
        base.OnWake();
        (_sfxAudioSource, _uisfxAudioSource) = (NewSource(), NewSource());
    }

    public void PlaySFX(AudioClip? audioClip) => _sfxAudioSource!.PlayOneShot(audioClip);

    /// <param name="playOneShot">It lies over the one before, which otherwise ends.</param>
    public void PlayUISFX(AudioClip? audioClip, bool playOneShot = true)
    {
        if (audioClip == null) return;
        _uisfxAudioSource!.Clip = audioClip;
        if (playOneShot) _uisfxAudioSource.PlayOneShot(audioClip);
        else _uisfxAudioSource.Play();
    }

    private AudioSource NewSource()
    {
        var made = Object.Add<AudioSource>();
        made.PlayOnStart = false;
        return made;
    }
}
