using System.Globalization;

namespace Kestry.Audio;

// Music by its name, an introduction before its loop, and music that makes room for something else.
public sealed partial class AudioManager
{
    private DuckMusicParams _sDuckingParams;
    private bool _sDuckingActive;
    private TaskHandle? _duck, _introduction;

    public void PlayBackgroundMusic(string aMusicName) => PlayBackgroundMusic(aMusicName, _backgroundMusicVolume, 0);
    public void PlayBackgroundMusic(string aMusicName, string aVolumeAdjustmentPercentage) =>
        PlayBackgroundMusic(aMusicName, _backgroundMusicVolume, string.IsNullOrEmpty(aVolumeAdjustmentPercentage) ? 0 : ParseFloat(aVolumeAdjustmentPercentage));

    /// <param name="aVolumeAdjustmentPercentage">From 0 to 1; anything else leaves the volume as it is.</param>
    public void PlayBackgroundMusic(string musicName, float aVolume, float aVolumeAdjustmentPercentage) =>
        PlayMusic(musicName, true, aVolumeAdjustmentPercentage is > 0 and <= 1 ? aVolume * aVolumeAdjustmentPercentage : aVolume);

    /// <summary>In place of another piece; where there is no music, there stays none.</summary>
    public void ResetBackgroundMusic(string musicName)
    {
        if (IsOther(MusicAudioSource1!) || IsOther(MusicAudioSource2!)) PlayMusic(musicName, true, _backgroundMusicVolume);

        bool IsOther(AudioSource source) => source.Clip is { } clip && clip.Name != musicName;
    }

    public void PlayTwoBackgroundMusic(string musicPlayOnce, string musicPlayLoop) =>
        PlayIntroduction(musicPlayOnce, musicPlayLoop, _backgroundMusicVolume, _backgroundMusicVolume);

    public void PlayTwoBackgroundMusic(string musicPlayOnce, string musicPlayLoop, string volumeMusicOnceStr, string volumeMusicLoopStr) =>
        PlayIntroduction(musicPlayOnce, musicPlayLoop, ParseFloat(volumeMusicOnceStr), ParseFloat(volumeMusicLoopStr));

    public void PlayTwoBackgroundMusicPercentAdjust(string aMusicPlayOnce, string aMusicPlayLoop, string aPercentVolumeMusicOnceStr, string aPercentVolumeMusicLoopStr)
    {
        PlayIntroduction(aMusicPlayOnce, aMusicPlayLoop, Adjusted(aPercentVolumeMusicOnceStr), Adjusted(aPercentVolumeMusicLoopStr));

        float Adjusted(string share) => string.IsNullOrEmpty(share) ? _backgroundMusicVolume : _backgroundMusicVolume * ParseFloat(share);
    }

    public void PlayBackgroundMusicOnce(string musicPlayOnce)
    {
        _introduction?.Stop();
        PlayMusic(FindMusic(musicPlayOnce), true, _backgroundMusicVolume, true);
    }

    public static float ParseFloat(string value) => float.Parse(value, CultureInfo.InvariantCulture);

    private void PlayIntroduction(string once, string loop, float volumeOnce, float volumeLoop)
    {
        _introduction?.Stop();
        _introduction = StartTask(Play());

        IEnumerator Play()
        {
            if (FindMusic(once) is not { } clip) yield break;
            PlayMusic(clip, true, volumeOnce, true);
            for (float left = clip.Length; left > 0 && IsMusicPlaying(clip); left -= MusicPaused ? 0 : Clock.Delta) yield return null;
            // Somebody may have stopped it, or chosen another piece.
            if (Holds(MusicAudioSource1!, clip) || Holds(MusicAudioSource2!, clip)) PlayMusic(loop, true, volumeLoop);
        }
    }

    // ---- Room for something else ----

    /// <summary>Plays an effect while the music steps back.</summary>
    public void PlaySFXWithMusicDucking(AudioClip? clip, float duckedVolume, float volumeChangePerSecond = 2)
    {
        if (clip is null)
        {
            Log.Warning("Requested to play null clip!");
            return;
        }
        DuckMusic(duckedVolume, clip.Length, volumeChangePerSecond);
        PlaySFX(clip, 0, _sfxVolume);
    }

    /// <param name="duckingInterval">In seconds, with the ways down and up.</param>
    public void DuckMusic(float duckedVolume, float duckingInterval, float volumeChangePerSecond)
    {
        if (IsMusicMuted) return;
        // It comes back to what it was meant to be, not to the middle of another way there.
        CancelMusicDuckingCoroutine();
        _musicFadeIn.Complete();
        float volume = PlayingMusicAudioSource.Volume, transition = (volume - duckedVolume) / volumeChangePerSecond;
        DuckMusic(new DuckMusicParams
        {
            InitialVolume = volume,
            TransitionTime = transition,
            DuckedTime = duckingInterval - 2 * transition,
            DuckedVolume = duckedVolume,
            VolumeChangePerSecond = volumeChangePerSecond
        });
    }

    public void DuckMusic(DuckMusicParams duckingParams)
    {
        CancelMusicDuckingCoroutine();
        _sDuckingParams = duckingParams;
        _duck = StartTask(Duck(duckingParams));
    }

    /// <summary>The music is as loud as before, at once.</summary>
    public void CancelMusicDuckingCoroutine()
    {
        if (!_sDuckingActive) return;
        SetMusicVolume(_sDuckingParams.InitialVolume);
        _duck?.Stop();
        _sDuckingActive = false;
    }

    private IEnumerator Duck(DuckMusicParams duck)
    {
        _sDuckingActive = true;
        float time = Clock.Delta;
        for (; time < duck.TransitionTime; time += Clock.Delta)
        {
            SetMusicVolume(float.Lerp(duck.InitialVolume, duck.DuckedVolume, Math.Clamp(time / duck.TransitionTime, 0, 1)));
            yield return null;
        }
        SetMusicVolume(duck.DuckedVolume);
        time += duck.DuckedTime;
        yield return Wait.Seconds(duck.DuckedTime);
        for (time += Clock.Delta; time < duck.DuckedTime + 2 * duck.TransitionTime; time += Clock.Delta)
        {
            SetMusicVolume(float.Lerp(duck.DuckedVolume, duck.InitialVolume, Math.Clamp((time - duck.DuckedTime - duck.TransitionTime) / duck.TransitionTime, 0, 1)));
            yield return null;
        }
        SetMusicVolume(duck.InitialVolume);
        _sDuckingActive = false;
    }
}
