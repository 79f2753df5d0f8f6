using System.Globalization;

namespace Kestry.Audio;

// Music that is selected by name, introductions that precede a loop, interludes, and ducking (lowering the music during
// other sounds).
public sealed partial class AudioManager
{
    private DuckMusicParams _duckingParams;
    private TaskHandle? _duckTask, _nextPieceTask;
    private Piece _nextPiece;

    public void PlayBackgroundMusic(string aMusicName) => PlayBackgroundMusic(aMusicName, _backgroundMusicVolume, 0);

    public void PlayBackgroundMusic(string aMusicName, string volumeFactor)
    {
        float factor = string.IsNullOrEmpty(volumeFactor) ? 0 : ParseFloat(volumeFactor);
        PlayBackgroundMusic(aMusicName, _backgroundMusicVolume, factor);
    }

    /// <param name="volumeFactor">A factor for the volume, above 0 and up to 1. Other values are ignored.</param>
    public void PlayBackgroundMusic(string musicName, float aVolume, float volumeFactor) =>
        PlayMusic(musicName, true, volumeFactor is > 0 and <= 1 ? aVolume * volumeFactor : aVolume);

    /// <summary>Replaces the current music with this piece, unless it is already playing.</summary>
    /// <remarks>Does nothing if there is no current music.</remarks>
    public void ResetBackgroundMusic(string musicName)
    {
        if (IsOther(MusicAudioSource1!) || IsOther(MusicAudioSource2!))
            PlayMusic(musicName, true, _backgroundMusicVolume);

        bool IsOther(AudioSource source) => source.Clip is { } clip && clip.Name != musicName;
    }

    public void PlayTwoBackgroundMusic(string musicPlayOnce, string musicPlayLoop) =>
        PlayIntroduction(musicPlayOnce, musicPlayLoop, _backgroundMusicVolume, _backgroundMusicVolume);

    public void PlayTwoBackgroundMusic(
        string musicPlayOnce, string musicPlayLoop, string volumeMusicOnceStr, string volumeMusicLoopStr) =>
        PlayIntroduction(musicPlayOnce, musicPlayLoop, ParseFloat(volumeMusicOnceStr), ParseFloat(volumeMusicLoopStr));

    /// <summary>The factors are multiplied by the default volume of background music.</summary>
    /// <remarks>An empty text stands for 1.</remarks>
    public void PlayTwoBackgroundMusicPercentAdjust(
        string aMusicPlayOnce, string aMusicPlayLoop, string volumeFactorOnce, string volumeFactorLoop)
    {
        PlayIntroduction(aMusicPlayOnce, aMusicPlayLoop, Adjusted(volumeFactorOnce), Adjusted(volumeFactorLoop));

        float Adjusted(string factor) =>
            string.IsNullOrEmpty(factor) ? _backgroundMusicVolume : _backgroundMusicVolume * ParseFloat(factor);
    }

    public void PlayBackgroundMusicOnce(string musicPlayOnce)
    {
        _nextPieceTask?.Stop();
        PlayMusic(FindMusic(musicPlayOnce), true, _backgroundMusicVolume, true);
    }

    public static float ParseFloat(string value) => float.Parse(value, CultureInfo.InvariantCulture);

    private void PlayIntroduction(string once, string loop, float volumeOnce, float volumeLoop)
    {
        if (FindMusic(once) is { } clip) PlayOnce(clip, volumeOnce, true, new(FindMusic(loop), volumeLoop, true));
    }

    // ---- Introductions and interludes ----

    /// <param name="Clip">Null stops the music.</param>
    private readonly record struct Piece(AudioClip? Clip, float Volume, bool CrossFades);

    /// <summary>Plays the introduction once, directly followed by the loop.</summary>
    /// <remarks>The loop is skipped if other music has been chosen by then.</remarks>
    /// <param name="loop">If null, the music stops after the introduction.</param>
    public void PlayIntroduction(AudioClip introduction, AudioClip? loop, float volume) =>
        PlayOnce(introduction, volume, true, new(loop, volume, false));

    /// <summary>Interrupts the current music to play the clip once. The music starts again afterwards.</summary>
    public void PlayInterlude(AudioClip clip)
    {
        var before = PlayingMusicClip is { } playing && IsMusicPlaying(playing) ? playing : null;
        // If the interlude interrupts an introduction, continue with the loop that belongs to the introduction.
        PlayOnce(clip, 1, false, _nextPieceTask is { IsDone: false } ? _nextPiece : new(before, UnduckedVolume, true));
    }

    /// <summary>Ends the interlude early and restarts the music that it interrupted.</summary>
    public void EndInterlude(AudioClip clip)
    {
        if (_nextPieceTask is { IsDone: false } && IsMusicPlaying(clip)) Play(_nextPiece);
    }

    private void PlayOnce(AudioClip clip, float volume, bool crossFade, Piece next)
    {
        PlayMusic(clip, crossFade, volume, playOneShot: true);
        _nextPieceTask?.Stop();
        _nextPiece = next;
        _nextPieceTask = StartTask(PlayAfterwards());

        IEnumerator PlayAfterwards()
        {
            while (IsMusicPlaying(clip)) yield return null;          // also true while the music is paused
            Play(next);
        }
    }

    private void Play(Piece piece)
    {
        if (piece.Clip is null) StopMusic(piece.CrossFades);
        else PlayMusic(piece.Clip, piece.CrossFades, piece.Volume, false);
    }

    // ---- Ducking ----

    /// <summary>Plays a sound effect and lowers the music for as long as it lasts.</summary>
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

    /// <param name="duckingInterval">
    /// The whole duration in seconds, including the time for lowering and raising the volume.
    /// </param>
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
        _duckTask?.Stop();
        _duckingParams = duckingParams;
        _duckTask = StartTask(Duck(duckingParams));
    }

    /// <summary>Restores the volume of the music immediately, without a fade.</summary>
    public void CancelMusicDuckingCoroutine()
    {
        if (_duckTask is { IsDone: false }) SetMusicVolume(_duckingParams.InitialVolume);
    }

    /// <summary>The volume to return to after ducking. During a fade, this is the target volume of the fade.</summary>
    private float UnduckedVolume => _duckTask is { IsDone: false } ? _duckingParams.InitialVolume : Playing.Volume;

    private IEnumerator Duck(DuckMusicParams duck)
    {
        yield return ChangeVolume(duck.DuckedVolume);
        yield return Wait.Seconds(duck.DuckedTime);
        yield return ChangeVolume(duck.InitialVolume);

        IEnumerator ChangeVolume(float volume)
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
