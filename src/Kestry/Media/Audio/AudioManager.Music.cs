namespace Kestry.Audio;

// Background music, which cross-fades between two sources, and music for the user interface, which has its own source.
// Both kinds of music have low-pass filters.
public sealed partial class AudioManager
{
    private MusicChannel _first = null!, _second = null!, _uiMusic = null!;
    // Volume that was requested for the current piece; null stands for _musicVolume.
    private float? _pieceVolume;

    public AudioSource? MusicAudioSource1 => _first?.Source;
    public AudioSource? MusicAudioSource2 => _second?.Source;
    public AudioSource? UIMusicAudioSource => _uiMusic?.Source;

    public bool MusicPaused { get => AudioPause.IsPaused(Sounds.Music); set => Pause(Sounds.Music, value); }

    public bool IsPlayingMusic => _first.Source.IsPlaying || _second.Source.IsPlaying;
    /// <summary>During a cross-fade, this is the source that fades in.</summary>
    public AudioSource PlayingMusicAudioSource => Playing.Source;
    public AudioClip? PlayingMusicClip => PlayingMusicAudioSource.Clip;
    public string PlayingMusicClipName => PlayingMusicClip?.Name ?? "";

    private MusicChannel[] MusicChannels => [_first, _second, _uiMusic];
    private MusicChannel Playing => _second is { IsEnding: false, Source.IsPlayingOrPaused: true } ? _second : _first;
    /// <summary>
    /// The channel for the next piece: one that is silent or, if both are playing, the one that is already fading out.
    /// </summary>
    private MusicChannel Spare
    {
        get
        {
            if (!_first.Source.IsPlayingOrPaused) return _first;
            return _first.IsEnding && _second.Source.IsPlayingOrPaused ? _first : _second;
        }
    }

    private void AddMusicSources()
    {
        var sources = Objects.New("MusicSources", Transform).Transform;
        _first = NewChannel("Music1", _musicVolume, Sounds.Music);
        _second = NewChannel("Music2", _musicVolume, Sounds.Music);
        _uiMusic = NewChannel("UIMusic", _uiMusicVolume, Sounds.UIMusic);
        _uiMusic.Source.Loop = true;

        MusicChannel NewChannel(string name, float volume, Sounds kind)
        {
            var channelObject = Objects.New(name, sources);
            var filter = channelObject.Add<LowPass>();
            filter.Enabled = false;
            return new(this, NewSource(channelObject, volume, kind), filter);
        }
    }

    // ---- Play ----

    public void PlayMusic(AudioClip? audioClip) => PlayMusic(audioClip, true, _musicVolume, false);
    public void PlayMusic(AudioClip? audioClip, bool crossFade) => PlayMusic(audioClip, crossFade, _musicVolume, false);
    public void PlayMusic(AudioClip? audioClip, float volume) => PlayMusic(audioClip, true, volume, false);
    public void PlayMusic(string path) => PlayMusic(path, true, _musicVolume);
    public void PlayMusic(string path, float volume) => PlayMusic(path, true, volume);
    public void PlayMusic(string path, bool crossFade) => PlayMusic(path, crossFade, _musicVolume);
    public void PlayMusic(string path, bool crossFade, float volume) =>
        PlayMusic(FindMusic(path), crossFade, volume, false);

    /// <summary>If the clip is already playing, it continues undisturbed.</summary>
    /// <remarks>If it is fading out, it starts again.</remarks>
    /// <param name="playOneShot">
    /// Plays the clip only once, even if <see cref="SetMusicAsLooping"/> has turned looping on.
    /// </param>
    /// <param name="timeSamples">The start position in samples.</param>
    public void PlayMusic(AudioClip? audioClip, bool crossFade, float volume, bool playOneShot, int timeSamples = 0)
    {
        if (audioClip is null) return;
        _pieceVolume = volume == _musicVolume ? null : volume;
        if (IsMusicPlaying(audioClip)) return;
        _duckTask?.Stop();
        _nextPieceTask?.Stop();
        if (crossFade && !MusicPaused && !IsMusicMuted)
        {
            var next = Spare;
            (next == _first ? _second : _first).FadeOut();
            next.SetClip(audioClip, 0, timeSamples);
            next.FadeTo(volume, playOneShot);
            return;
        }
        _second.Stop();
        _first.SetClip(audioClip, volume, timeSamples);
        if (playOneShot) _first.Source.PlayOneShot(audioClip);
        else _first.Source.Play();
    }

    public void PlayMusicAtTime(string path, float time)
    {
        if (FindMusic(path) is { } clip) PlayMusic(clip, false, 1, false, (int)(clip.Frequency * time));
    }

    /// <summary>
    /// Starts the clip at the playback position of the current music, for example to switch to another arrangement of
    /// the same piece.
    /// </summary>
    public void PlayMusicInSync(AudioClip? audioClip, bool crossFade)
    {
        float time = Playing.Source is { IsPlayingOrPaused: true } before ? before.Time : 0;
        PlayMusic(audioClip, crossFade, _musicVolume, false);
        if (PlayingMusicClip?.Length >= time) PlayingMusicAudioSource.Time = time;
    }

    /// <summary>Also true while the music is paused, but false while the clip is fading out.</summary>
    public bool IsMusicPlaying(AudioClip clip) => _first.Plays(clip) || _second.Plays(clip);

    private static AudioClip? FindMusic(string path) => Find(DefaultMusicPath, path);

    // ---- Pause and stop ----

    public void PauseMusic() => AudioPause.Request(this, Sounds.Music);

    /// <summary>Resumes the music after <see cref="PauseMusic"/>.</summary>
    /// <remarks>If another piece was requested during the pause, that piece is played.</remarks>
    public void PlayMusic() => AudioPause.Release(this, Sounds.Music);

    public void StopMusic() => StopMusic(true);

    public void StopMusic(bool fadeOut)
    {
        _duckTask?.Stop();
        _nextPieceTask?.Stop();
        foreach (var channel in (MusicChannel[])[_first, _second])
            if (fadeOut && !IsMusicMuted && !MusicPaused) channel.FadeOut();
            else channel.Stop();
    }

    /// <summary>Off by default: music then stops at its end, even the loop that follows an introduction.</summary>
    public void SetMusicAsLooping(bool loop) => _first.Source.Loop = _second.Source.Loop = loop;

    /// <summary>Changes the volume of the current piece. The next piece has its own volume.</summary>
    public void SetMusicVolume(float aVolume)
    {
        _duckTask?.Stop();
        Playing.Volume = aVolume;
    }

    /// <summary>Sets the initial volume immediately, and fades from there.</summary>
    public void FadeMusicVolume(float initialVolume, float fadeVolume)
    {
        SetMusicVolume(initialVolume);
        FadeMusicVolume(fadeVolume);
    }

    /// <summary>Fades from the current volume, so it can be called while another fade is running.</summary>
    public void FadeMusicVolume(float fadeVolume)
    {
        _duckTask?.Stop();
        if (IsPlayingMusic) Playing.FadeTo(fadeVolume);
        else Playing.Volume = fadeVolume;                    // FadeTo would restart a piece that has already ended
    }

    // ---- Music for the UI ----

    public void PlayUIMusic(string path) => PlayUIMusic(path, true);
    public void PlayUIMusic(string path, bool fadeIn) => PlayUIMusic(FindMusic(path), fadeIn);
    public void PlayUIMusic(AudioClip? audioClip) => PlayUIMusic(audioClip, true);

    public void PlayUIMusic(AudioClip? audioClip, bool fadeIn)
    {
        if (audioClip is null) return;
        if (_uiMusic.IsEnding || _uiMusic.Source.Clip?.Name != audioClip.Name)
        {
            bool fades = fadeIn && !IsMusicMuted;
            _uiMusic.SetClip(audioClip, fades ? 0 : _uiMusic.Volume);
            if (fades) _uiMusic.FadeTo(_uiMusicVolume);
        }
        PlayUIMusic();
    }

    public void PlayUIMusic()
    {
        AudioPause.Release(this, Sounds.UIMusic);
        if (UIMusicAudioSource is { Clip: not null, IsPlaying: false }) UIMusicAudioSource.Play();
    }

    public void PauseUIMusic() => AudioPause.Request(this, Sounds.UIMusic);
    public void StopUIMusic() => StopUIMusic(true);

    public void StopUIMusic(bool fadeOut)
    {
        if (fadeOut && !IsMusicMuted && !AudioPause.IsPaused(Sounds.UIMusic)) _uiMusic.FadeOut();
        else _uiMusic.Stop();
    }

    public void SetUIMusicVolume(float aVolume) => _uiMusic.Volume = aVolume;

    // ---- Low-pass filters ----

    /// <param name="cutoffFrequency">In Hz.</param>
    public void EnableMusicLowPassFilter(float cutoffFrequency = 5000, float lowpassResonanceQ = 1)
    {
        Enable(_first.Filter, cutoffFrequency, lowpassResonanceQ);
        Enable(_second.Filter, cutoffFrequency, lowpassResonanceQ);
    }

    public void DisableMusicLowPassFilter() => _first.Filter.Enabled = _second.Filter.Enabled = false;

    public void EnableUIMusicLowPassFilter(float cutoffFrequency = 5000, float lowpassResonanceQ = 1) =>
        Enable(_uiMusic.Filter, cutoffFrequency, lowpassResonanceQ);
    public void DisableUIMusicLowPassFilter() => _uiMusic.Filter.Enabled = false;

    private static void Enable(LowPass filter, float cutoff, float resonance) =>
        (filter.Cutoff, filter.Resonance, filter.Enabled) = (cutoff, resonance, true);
}
