using Kestry.Audio;
using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Settings.Configurations;
using Kestry.Vellox.Locations;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Audio;

/// <summary>Plays the music and the ambience of the current location. The music can begin with an intro.</summary>
/// <remarks>
/// The music and the ambience start when the stage and the audio data of the location have been loaded. Until then, the
/// previous music fades out.
/// </remarks>
public sealed class AudioService : IAudioService, IDisposable
{
    /// <summary>Folder with a <see cref="LocationAudioData"/> named after each location.</summary>
    /// <remarks>A location without one has no music and no ambience.</remarks>
    private const string LocationDataFolder = "Audio/Locations/";

    private string _ambienceSFXTag = "";
    private Handle<LocationAudioData>? _dataReferenceAssetHandle;
    private bool _isStageLoaded;
    private LocationAudioData? _locationMusic;

    private static AudioManager? Manager => AudioManager.IsInstanceNull ? null : AudioManager.Instance;

    public void Dispose()
    {
        if (Manager is { } manager)
        {
            manager.StopMusic(true);
            manager.StopLoopingSFX(_ambienceSFXTag, true);
        }
        _dataReferenceAssetHandle?.Release();
    }

    // ---- Location music and ambience ----

    public void LoadLocationAudioData(string locationID)
    {
        _dataReferenceAssetHandle?.Release();
        _dataReferenceAssetHandle = null;
        (_isStageLoaded, _locationMusic) = (false, null);
        _ambienceSFXTag = "AmbienceSFX_" + locationID;
        var dataPath = LocationDataFolder + LocationInfo.GetCanonicalName(locationID);
        if (!Content.Has(dataPath)) return;
        _dataReferenceAssetHandle = Content.Load<LocationAudioData>(dataPath);
        _dataReferenceAssetHandle.Completed += handle =>
        {
            if (handle.Result is not { } data) return;
            _locationMusic = data;
            PlayInGameMusic();
        };
    }

    public void OnStageLoaded()
    {
        _isStageLoaded = true;
        PlayInGameMusic();
    }

    public void PlayInGameMusic()
    {
        if (!_isStageLoaded || _locationMusic is not { } data || Manager is not { } manager)
        {
            StopLoopingAudio(true);
            return;
        }
        if (data is { AmbienceIntro: { } beginClip, AmbienceLoop: { } loopClip, AmbienceEnd: { } endClip }
            && (!manager.IsLoopingSFXPlaying(_ambienceSFXTag) || manager.IsLoopingSFXEnding(_ambienceSFXTag)))
            PlayLoopingSFX(_ambienceSFXTag, beginClip, loopClip, endClip, 1, fadeIn: true);
        manager.SetMusicAsLooping(true);
        if (data.GameMusicIntro is { } intro) manager.PlayIntroduction(intro, data.GameMusicLoop, data.GameMusicVolume);
        else if (data.GameMusicLoop is { } music) manager.PlayMusic(music, data.GameMusicVolume);
        else manager.StopMusic(false);
    }

    public void PauseAmbienceAudio()
    {
        if (_ambienceSFXTag.Length > 0) Manager?.PauseLoopingSFX(_ambienceSFXTag);
    }

    public void ResumeAmbienceAudio()
    {
        if (_ambienceSFXTag.Length > 0) Manager?.ResumeLoopingSFX(_ambienceSFXTag);
    }

    // ---- Other music, until the next call of PlayInGameMusic ----

    public void PlayMusic(AudioClip? audioClip, bool crossFade)
    {
        PrepareForOtherMusic();
        Manager?.PlayMusic(audioClip, crossFade);
    }

    public void PlayMusic(AudioClip? audioClip, bool crossFade, float volume, bool playOneShot, int timeSamples)
    {
        PrepareForOtherMusic();
        Manager?.PlayMusic(audioClip, crossFade, volume, playOneShot, timeSamples);
    }

    private void PrepareForOtherMusic()
    {
        if (Manager is not { } manager) return;
        // If the player has switched off the music, the other music is inaudible, and the ambience continues.
        if (UserPreferences.MusicEnabled) manager.StopLoopingSFX(_ambienceSFXTag, true);
        manager.SetMusicAsLooping(true);
    }

    public void PauseMusic() => Manager?.PauseMusic();
    public void ResumeMusic() => Manager?.PlayMusic();

    // ---- Effects ----

    public void PlaySFX(AudioClip? clip, bool isStageSFX)
    {
        if (clip is not null && (!isStageSFX || IsStageShowing)) Manager?.PlaySFX(clip);
    }

    public void PlayRandomSFX(AudioClip?[]? clips, int maxClipCount, bool isStageSFX)
    {
        if (clips is null || isStageSFX && !IsStageShowing || Manager is not { } manager) return;
        if (maxClipCount != -1)
        {
            int count = manager.SFXAudioSourceList.Count(source => source.IsPlaying && clips.Contains(source.Clip));
            if (count > maxClipCount) return;
        }
        manager.PlayRandomSFX(clips);
    }

    public void StopSFX(AudioClip? clip)
    {
        if (clip is not null) Manager?.StopSFX(clip);
    }

    /// <summary>
    /// False while a loading screen or another view, such as the map or a dialog, covers the stage.
    /// </summary>
    /// <remarks>
    /// Behind the loading screen, props settle down. Without this check, all crates and barrels would knock at once.
    /// </remarks>
    private static bool IsStageShowing
    {
        get
        {
            if (CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true }) return false;
            return !FlowManager.IsInstanceNull && FlowManager.Instance.CurrentView is Theatre.StageView;
        }
    }

    // ---- Looping sounds ----

    public void PlayLoopingSFX(
        string sfxTag,
        AudioClip? beginClip,
        AudioClip? loopClip,
        AudioClip? endClip,
        float volume = 1,
        bool fadeIn = false)
    {
        if (Manager is not { } manager) return;
        manager.RemoveLoopingSFX(sfxTag);
        manager.PlayLoopingSFX(sfxTag, beginClip, loopClip, endClip, volume, fadeIn);
    }

    public void SetLoopingSFXVolume(string sfxTag, float volume)
    {
        if (Manager is not { } manager || manager.IsLoopingSFXEnding(sfxTag)) return;
        if (manager.LoopingSFXs.GetValueOrDefault(sfxTag) is not { } playing) return;
        manager.StopLoopingSFXCoroutine(sfxTag);             // otherwise, a fade-in would continue to the old volume
        playing.Volume = volume;
        playing.RestoreVolume();
    }

    public void StopLoopingSFX(string sfxTag, bool fadeOut) => Manager?.StopLoopingSFX(sfxTag, fadeOut);

    public void StopLoopingAudio(bool fadeOut)
    {
        if (Manager is not { } manager) return;
        manager.StopMusic(fadeOut);
        manager.StopAllLoopingSFX();
    }

    public void StopVoiceovers()
    {
        if (!VoiceoverManager.IsInstanceNull) VoiceoverManager.Instance.Stop();
    }
}
