using System.Globalization;

namespace Kestry.Audio;

// Music by its name, an introduction before its loop, and music that makes room for something else.
public sealed partial class AudioManager
{
    private DuckMusicParams _sDuckingParams;
    private TaskHandle? _duck, _afterwards;
    private Piece _next;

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
        _afterwards?.Stop();
        PlayMusic(FindMusic(musicPlayOnce), true, _backgroundMusicVolume, true);
    }

    public static float ParseFloat(string value) => float.Parse(value, CultureInfo.InvariantCulture);

    private void PlayIntroduction(string once, string loop, float volumeOnce, float volumeLoop)
    {
        if (FindMusic(once) is { } clip) PlayOnce(clip, volumeOnce, true, new(FindMusic(loop), volumeLoop, true));
    }

    // ---- Once, and then something else ----

    /// <param name="Clip">None for silence.</param>
    private readonly record struct Piece(AudioClip? Clip, float Volume, bool CrossFades);

    /// <summary>Its loop takes over at once, unless somebody has chosen another piece meanwhile.</summary>
    /// <param name="loop">Without one it is silent afterwards.</param>
    public void PlayIntroduction(AudioClip introduction, AudioClip? loop, float volume) => PlayOnce(introduction, volume, true, new(loop, volume, false));

    /// <summary>In place of what plays, which comes back afterwards.</summary>
    public void PlayInterlude(AudioClip clip)
    {
        var before = PlayingMusicClip is { } playing && IsMusicPlaying(playing) ? playing : null;
        // After an introduction it is its loop that comes back.
        PlayOnce(clip, 1, false, _afterwards is { IsDone: false } ? _next : new(before, UnduckedVolume, true));
    }

    /// <summary>What it has taken the place of comes back now.</summary>
    public void EndInterlude(AudioClip clip)
    {
        if (_afterwards is { IsDone: false } && IsMusicPlaying(clip)) Play(_next);
    }

    private void PlayOnce(AudioClip clip, float volume, bool crossFade, Piece next)
    {
        PlayMusic(clip, crossFade, volume, playOneShot: true);
        _afterwards?.Stop();
        _next = next;
        _afterwards = StartTask(PlayAfterwards());

        IEnumerator PlayAfterwards()
        {
            while (IsMusicPlaying(clip)) yield return null;          // a silence may lie in between
            Play(next);
        }
    }

    private void Play(Piece piece)
    {
        if (piece.Clip is null) StopMusic(piece.CrossFades);
        else PlayMusic(piece.Clip, piece.CrossFades, piece.Volume, false);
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
        float volume = UnduckedVolume, transition = (volume - duckedVolume) / volumeChangePerSecond;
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
        _duck?.Stop();
        _sDuckingParams = duckingParams;
        _duck = StartTask(Duck(duckingParams));
    }

    /// <summary>The music is as loud as before, at once.</summary>
    public void CancelMusicDuckingCoroutine()
    {
        if (_duck is { IsDone: false }) SetMusicVolume(_sDuckingParams.InitialVolume);
    }

    /// <summary>What the music comes back to: what it was meant to be, not the middle of a way there.</summary>
    private float UnduckedVolume => _duck is { IsDone: false } ? _sDuckingParams.InitialVolume : Playing.Volume;

    private IEnumerator Duck(DuckMusicParams duck)
    {
        yield return Lead(duck.DuckedVolume);
        yield return Wait.Seconds(duck.DuckedTime);
        yield return Lead(duck.InitialVolume);

        IEnumerator Lead(float volume)
        {
            float from = PlayingMusicAudioSource.Volume;
            for (float time = Clock.Delta; time < duck.TransitionTime; time += Clock.Delta)
            {
                Playing.Volume = float.Lerp(from, volume, time / duck.TransitionTime);
                yield return null;
            }
            Playing.Volume = volume;
        }
    }
}
