using Kestry.Audio;
using Kestry.Flow;
using Kestry.Settings.Configurations;
using Kestry.Vellox.Locations;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Audio;

/// <summary>
/// Each place has music, begun by an intro if it has one, and ambience. Both begin when the place stands and its sounds are there, whichever comes
/// last; until then what was heard before fades out.
/// </summary>
public sealed class AudioService : IAudioService, IDisposable
{
    /// <summary>How each place sounds lies here by its name. One without is silent.</summary>
    private const string Places = "Audio/Locations/";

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

    // ---- The sounds of a place ----

    public void LoadLocationAudioData(string locationID)
    {
        _dataReferenceAssetHandle?.Release();
        _dataReferenceAssetHandle = null;
        (_isStageLoaded, _locationMusic) = (false, null);
        _ambienceSFXTag = "AmbienceSFX_" + locationID;
        var sounds = Places + Place.Spell(locationID);
        if (!Content.Has(sounds)) return;
        _dataReferenceAssetHandle = Content.Load<LocationAudioData>(sounds);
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
        if (data is { AmbienceIntro: { } begin, AmbienceLoop: { } loop, AmbienceEnd: { } end }
            && (!manager.IsLoopingSFXPlaying(_ambienceSFXTag) || manager.IsLoopingSFXLeaving(_ambienceSFXTag)))
            PlayLoopingSFX(_ambienceSFXTag, begin, loop, end, 1, fadeIn: true);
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

    // ---- Other music, in whose place that of the place comes back with PlayInGameMusic ----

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
        if (maxClipCount == -1 || manager.SFXAudioSourceList.Count(source => source.IsPlaying && clips.Contains(source.Clip)) <= maxClipCount) manager.PlayRandomSFX(clips);
    }

    public void StopSFX(AudioClip? clip)
    {
        if (clip is not null) Manager?.StopSFX(clip);
    }

    /// <summary>Not the map or a dialog lies over it.</summary>
    private static bool IsStageShowing => !FlowManager.IsInstanceNull && FlowManager.Instance.CurrentView is Theatre.StageView;

    // ---- Sounds that go on ----

    public void PlayLoopingSFX(string sfxTag, AudioClip? beginClip, AudioClip? loopClip, AudioClip? endClip, float volume = 1, bool fadeIn = false)
    {
        if (Manager is not { } manager) return;
        manager.RemoveLoopingSFX(sfxTag);
        manager.PlayLoopingSFX(sfxTag, beginClip, loopClip, endClip, volume, fadeIn);
    }

    public void SetLoopingSFXVolume(string sfxTag, float volume)
    {
        if (Manager is not { } manager || manager.IsLoopingSFXLeaving(sfxTag) || manager.LoopingSFXs.GetValueOrDefault(sfxTag) is not { } playing) return;
        manager.StopLoopingSFXCoroutine(sfxTag);             // it may still rise to the volume before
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
