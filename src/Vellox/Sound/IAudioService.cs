namespace Kestry.Vellox.Audio;

/// <summary>Plays the game's music, ambience and sound effects. Each location has its own music and ambience.</summary>
public interface IAudioService
{
    /// <summary>Loads the music and ambience of the next location.</summary>
    /// <remarks>They start playing once <see cref="OnStageLoaded"/> has also been called.</remarks>
    void LoadLocationAudioData(string locationID);
    void OnStageLoaded();
    /// <summary>Returns to the location's music and ambience after other music.</summary>
    void PlayInGameMusic();
    void PauseAmbienceAudio();
    void ResumeAmbienceAudio();
    /// <param name="sfxTag">
    /// Identifies the sound, for example to stop it. A sound that is already playing under this tag is replaced.
    /// </param>
    void PlayLoopingSFX(
        string sfxTag,
        AudioClip? beginClip,
        AudioClip? loopClip,
        AudioClip? endClip,
        float volume = 1,
        bool fadeIn = false);
    void PlayMusic(AudioClip? audioClip, bool crossFade);
    /// <param name="playOneShot">If true, the music does not loop.</param>
    /// <param name="timeSamples">The start position in samples.</param>
    void PlayMusic(AudioClip? audioClip, bool crossFade, float volume, bool playOneShot, int timeSamples);
    /// <param name="maxClipCount">
    /// Nothing is played while more than this number of sounds from <paramref name="clips"/> are playing. -1 for no
    /// limit.
    /// </param>
    /// <param name="isStageSFX">
    /// If true, plays nothing while a loading screen or another view, such as the map or a dialog, covers the stage.
    /// </param>
    void PlayRandomSFX(AudioClip?[]? clips, int maxClipCount, bool isStageSFX);
    void PlaySFX(AudioClip? clip, bool isStageSFX);
    void PauseMusic();
    void ResumeMusic();
    void StopSFX(AudioClip? clip);
    void SetLoopingSFXVolume(string sfxTag, float volume);
    void StopLoopingSFX(string sfxTag, bool fadeOut);
    /// <summary>Stops the music and all looping sounds.</summary>
    /// <param name="fadeOut">Only affects the music. The other sounds stop immediately.</param>
    void StopLoopingAudio(bool fadeOut);
    void StopVoiceovers();
}
