namespace Kestry.Vellox.Audio;

/// <summary>All that sounds in the game goes through here. Each place has its own music and its own noises.</summary>
public interface IAudioService
{
    /// <summary>The next place; its music begins once the place stands, too.</summary>
    void LoadLocationAudioData(string locationID);
    void OnStageLoaded();
    /// <summary>Back to the music of the place.</summary>
    void PlayInGameMusic();
    void PauseAmbienceAudio();
    void ResumeAmbienceAudio();
    /// <param name="sfxTag">By which it is stopped again.</param>
    void PlayLoopingSFX(string sfxTag, AudioClip? beginClip, AudioClip? loopClip, AudioClip? endClip, float volume = 1, bool fadeIn = false);
    void PlayMusic(AudioClip? audioClip, bool crossFade);
    void PlayMusic(AudioClip? audioClip, bool crossFade, float volume, bool playOneShot, int timeSamples);
    /// <param name="maxClipCount">Not if more than that many of them sound already; -1 for no limit.</param>
    /// <param name="isStageSFX">Only while a place is on the screen, not under the map or a dialog.</param>
    void PlayRandomSFX(AudioClip?[]? clips, int maxClipCount, bool isStageSFX);
    void PlaySFX(AudioClip? clip, bool isStageSFX);
    void PauseMusic();
    void ResumeMusic();
    void StopSFX(AudioClip? clip);
    void SetLoopingSFXVolume(string sfxTag, float volume);
    void StopLoopingSFX(string sfxTag, bool fadeOut);
    void StopLoopingAudio(bool fadeOut);
    void StopVoiceovers();
}
