namespace Kestry.Audio;

// One piece of music at a time, on two sources that take turns; the music of screens; and the door that muffles both.
public sealed partial class AudioManager
{
    private MusicFade _musicFadeIn = null!, _musicFadeOut = null!, _uiMusicFadeIn = null!, _uiMusicFadeOut = null!;
    private LowPass _musicLowPassFilter1 = null!, _musicLowPassFilter2 = null!, _uiMusicLowPassFilter = null!;

    /// <summary>The volume of the piece that plays, when it isn't the usual one.</summary>
    private float _customMusicVolume;
    private bool _isPlayingCustomMusicVolume;

    public AudioSource? MusicAudioSource1 { get; private set; }
    public AudioSource? MusicAudioSource2 { get; private set; }
    public AudioSource? UIMusicAudioSource { get; private set; }

    public bool MusicPaused { get => Silence.Covers(Sounds.Music); set => Pause(Sounds.Music, value); }

    public bool IsPlayingMusic => MusicAudioSource1!.IsPlaying || MusicAudioSource2!.IsPlaying;
    /// <summary>During a cross-fade the one that comes.</summary>
    public AudioSource PlayingMusicAudioSource => MusicAudioSource2!.IsUnderWay && !IsLeaving(MusicAudioSource2) ? MusicAudioSource2 : MusicAudioSource1!;
    public AudioClip? PlayingMusicClip => PlayingMusicAudioSource.Clip;
    public string PlayingMusicClipName => PlayingMusicClip?.Name ?? "";

    private float PlayingMusicVolume => _isPlayingCustomMusicVolume ? _customMusicVolume : _musicVolume;

    /// <summary>During a cross-fade both play, and then the second one fades in.</summary>
    private bool OnlyFirstPlays => MusicAudioSource1!.IsPlaying && !MusicAudioSource2!.IsPlaying;

    private void AddMusicSources()
    {
        var sources = Objects.New("MusicSources", Transform).Transform;
        (MusicAudioSource1, _musicLowPassFilter1) = NewMusicSource("Music1", _musicVolume, Sounds.Music);
        (MusicAudioSource2, _musicLowPassFilter2) = NewMusicSource("Music2", _musicVolume, Sounds.Music);
        (UIMusicAudioSource, _uiMusicLowPassFilter) = NewMusicSource("UIMusic", _uiMusicVolume, Sounds.ScreenMusic);
        UIMusicAudioSource.Loop = true;
        (_musicFadeIn, _musicFadeOut, _uiMusicFadeIn, _uiMusicFadeOut) = (new(this), new(this), new(this), new(this));

        (AudioSource, LowPass) NewMusicSource(string name, float volume, Sounds kind)
        {
            var carrier = Objects.New(name, sources);
            var source = NewSource(carrier, volume, kind);
            var filter = carrier.Add<LowPass>();
            filter.Enabled = false;
            return (source, filter);
        }
    }

    // ---- Play ----

    public void PlayMusic(AudioClip? audioClip) => PlayMusic(audioClip, true, _musicVolume, false);
    public void PlayMusic(AudioClip? audioClip, bool crossFade) => PlayMusic(audioClip, crossFade, _musicVolume, false);
    public void PlayMusic(AudioClip? audioClip, float volume) => PlayMusic(audioClip, true, volume, false);
    public void PlayMusic(string path) => PlayMusic(path, true, _musicVolume);
    public void PlayMusic(string path, float volume) => PlayMusic(path, true, volume);
    public void PlayMusic(string path, bool crossFade) => PlayMusic(path, crossFade, _musicVolume);
    public void PlayMusic(string path, bool crossFade, float volume) => PlayMusic(FindMusic(path), crossFade, volume, false);

    /// <summary>What plays already goes on undisturbed, unless it is on its way out.</summary>
    /// <param name="playOneShot">To its end and no further, whatever <see cref="SetMusicAsLooping"/> says.</param>
    /// <param name="timeSamples">Where it begins.</param>
    public void PlayMusic(AudioClip? audioClip, bool crossFade, float volume, bool playOneShot, int timeSamples = 0)
    {
        if (audioClip is null) return;
        _isPlayingCustomMusicVolume = volume != _musicVolume;
        if (_isPlayingCustomMusicVolume) _customMusicVolume = volume;
        if (IsMusicPlaying(audioClip)) return;

        CancelMusicDuckingCoroutine();
        if (!crossFade || MusicPaused || IsMusicMuted) Exchange(audioClip, volume, playOneShot, timeSamples);
        else CrossFade(audioClip, volume, playOneShot, timeSamples);
    }

    public void PlayMusicAtTime(string path, float time)
    {
        if (FindMusic(path) is { } clip) PlayMusic(clip, false, 1, false, (int)(clip.Frequency * time));
    }

    /// <summary>From where the piece before it has come to: another arrangement takes over.</summary>
    public void PlayMusicInSync(AudioClip? audioClip, bool crossFade)
    {
        float time = MusicAudioSource1!.IsUnderWay ? MusicAudioSource1.Time : MusicAudioSource2!.IsUnderWay ? MusicAudioSource2.Time : 0;
        PlayMusic(audioClip, crossFade, _musicVolume, false);
        foreach (var source in (AudioSource[])[MusicAudioSource1, MusicAudioSource2!])
            if (source.Clip?.Length >= time) source.Time = time;
    }

    /// <summary>Also during a pause, but no longer when it is on its way out.</summary>
    public bool IsMusicPlaying(AudioClip clip) =>
        MusicAudioSource1!.IsUnderWay && Holds(MusicAudioSource1, clip) || MusicAudioSource2!.IsUnderWay && Holds(MusicAudioSource2, clip);

    private bool Holds(AudioSource source, AudioClip clip) => source.Clip == clip && !IsLeaving(source);
    private bool IsLeaving(AudioSource source) => _musicFadeOut.IsRunning && _musicFadeOut.Params.Source == source;

    private void Exchange(AudioClip clip, float volume, bool playOneShot, int timeSamples)
    {
        // A fade of what played before would take the new piece with it.
        _musicFadeIn.Cancel();
        _musicFadeOut.Cancel();
        var source = MusicAudioSource1!;
        if (!IsMusicMuted) source.Volume = volume;
        source.Stop();
        source.Clip = clip;
        if (!playOneShot) source.TimeSamples = timeSamples;
        if (playOneShot) source.PlayOneShot(clip);
        else source.Play();
        MusicAudioSource2!.Stop();
        MusicAudioSource2.Clip = null;
    }

    private void CrossFade(AudioClip clip, float volume, bool playOneShot, int timeSamples)
    {
        bool wasPlaying = IsPlayingMusic;
        var (coming, going) = OnlyFirstPlays ? (MusicAudioSource2!, MusicAudioSource1!) : (MusicAudioSource1!, MusicAudioSource2!);
        _musicFadeOut.Cancel();                              // it may be that of the source which is to come
        coming.Stop();
        coming.Clip = clip;
        coming.TimeSamples = timeSamples;
        if (wasPlaying) _musicFadeOut.Out(going, going.Volume);
        else going.Clip = null;
        _musicFadeIn.In(coming, 0, volume, playOneShot);
    }

    private static AudioClip? FindMusic(string path) => Find(DefaultMusicPath, path);

    // ---- Pause and stop ----

    public void PauseMusic() => Silence.Take(this, Sounds.Music);

    /// <summary>Goes on after a pause, with the piece that was chosen last.</summary>
    public void PlayMusic() => Silence.LetGo(this, Sounds.Music);

    public void StopMusic() => StopMusic(true);

    public void StopMusic(bool fadeOut)
    {
        if (!fadeOut || IsMusicMuted || MusicPaused)
        {
            _musicFadeIn.Cancel();
            _musicFadeOut.Cancel();
            foreach (var source in (AudioSource[])[MusicAudioSource1!, MusicAudioSource2!])
            {
                source.Stop();
                source.Clip = null;
            }
            return;
        }
        bool wasPlaying = IsPlayingMusic;
        var (going, other) = OnlyFirstPlays ? (MusicAudioSource1!, MusicAudioSource2!) : (MusicAudioSource2!, MusicAudioSource1!);
        other.Stop();
        other.Clip = null;
        if (wasPlaying) _musicFadeOut.Out(going, going.Volume);
    }

    public void SetMusicAsLooping(bool loop) => MusicAudioSource1!.Loop = MusicAudioSource2!.Loop = loop;

    /// <summary>Of what plays now; the next piece has its own.</summary>
    public void SetMusicVolume(float aVolume)
    {
        if (!IsMusicMuted) PlayingMusicAudioSource.Volume = aVolume;
    }

    public void FadeMusicVolume(float initialVolume, float fadeVolume)
    {
        if (!IsMusicMuted) _musicFadeIn.In(PlayingMusicAudioSource, initialVolume, fadeVolume);
    }

    // ---- The music of screens ----

    public void PlayUIMusic(string path) => PlayUIMusic(path, true);
    public void PlayUIMusic(string path, bool fadeIn) => PlayUIMusic(FindMusic(path), fadeIn);
    public void PlayUIMusic(AudioClip? audioClip) => PlayUIMusic(audioClip, true);

    public void PlayUIMusic(AudioClip? audioClip, bool fadeIn)
    {
        if (audioClip is null) return;
        var source = UIMusicAudioSource!;
        bool isNew = source.Clip?.Name != audioClip.Name || _uiMusicFadeOut.IsRunning;
        CancelUIMusicStop();
        if (isNew)
        {
            source.Stop();
            source.Clip = audioClip;
            if (fadeIn && !IsMusicMuted) _uiMusicFadeIn.In(source, 0, _uiMusicVolume);
        }
        PlayUIMusic();
    }

    public void PlayUIMusic()
    {
        Silence.LetGo(this, Sounds.ScreenMusic);
        if (UIMusicAudioSource is { Clip: not null, IsPlaying: false }) UIMusicAudioSource.Play();
    }

    public void PauseUIMusic() => Silence.Take(this, Sounds.ScreenMusic);
    public void StopUIMusic() => StopUIMusic(true);

    public void StopUIMusic(bool fadeOut)
    {
        CancelUIMusicStop();
        if (fadeOut && !IsMusicMuted && !Silence.Covers(Sounds.ScreenMusic))
        {
            _uiMusicFadeOut.Out(UIMusicAudioSource, UIMusicAudioSource!.Volume);
            return;
        }
        UIMusicAudioSource!.Stop();
        UIMusicAudioSource.Clip = null;
    }

    /// <summary>Music that was faded out is loud again the next time.</summary>
    private void CancelUIMusicStop()
    {
        if (_uiMusicFadeOut.Params.Source is null) return;
        _uiMusicFadeOut.Cancel();
        SetUIMusicVolume(_uiMusicVolume);
    }

    public void SetUIMusicVolume(float aVolume)
    {
        if (!IsMusicMuted) UIMusicAudioSource!.Volume = aVolume;
    }

    // ---- Muffled ----

    /// <param name="cutoffFrequency">In Hz.</param>
    public void EnableMusicLowPassFilter(float cutoffFrequency = 5000, float lowpassResonanceQ = 1)
    {
        Enable(_musicLowPassFilter1, cutoffFrequency, lowpassResonanceQ);
        Enable(_musicLowPassFilter2, cutoffFrequency, lowpassResonanceQ);
    }

    public void DisableMusicLowPassFilter() => _musicLowPassFilter1.Enabled = _musicLowPassFilter2.Enabled = false;

    public void EnableUIMusicLowPassFilter(float cutoffFrequency = 5000, float lowpassResonanceQ = 1) => Enable(_uiMusicLowPassFilter, cutoffFrequency, lowpassResonanceQ);
    public void DisableUIMusicLowPassFilter() => _uiMusicLowPassFilter.Enabled = false;

    private static void Enable(LowPass filter, float cutoff, float resonance) => (filter.Cutoff, filter.Resonance, filter.Enabled) = (cutoff, resonance, true);
}
