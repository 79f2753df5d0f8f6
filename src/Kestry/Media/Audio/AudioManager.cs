using Kestry.Pausing;

namespace Kestry.Audio;

/// <summary>
/// All sound that comes from no place in the world: music, effects, voices and films. There is one for the whole program, made on first use and
/// kept across scenes; once it is destroyed there is none any more, so that last steps of other things don't bring it back.
/// </summary>
[UnscaledTime]
public sealed partial class AudioManager : Component
{
    public const string DefaultSFXPath = "Audio/SFX/", DefaultVOPath = "Audio/VO/", DefaultMusicPath = "Audio/Music/";

    private const Sounds Own = Sounds.All & ~(Sounds.Narrator | Sounds.Others);

    private static readonly object s_lostWindow = new();
    private static AudioManager? s_instance;
    private static bool s_isDestroyed;

    [Authored] private float _defaultFadeTime = 1, _fadeTime = 1;
    [Authored] private float _musicVolume = 1, _uiMusicVolume = 1, _backgroundMusicVolume = 1, _sfxVolume = 1, _vosfxVolume = 1;
    [Authored] private int _maxSFXAudioSource = 10;

    private AudioSource? _narratorAudioSource, _uisfxAudioSource, _vosfxAudioSource, _videoAudioSource;
    private Action<bool>? _onMusicStatusChanged, _onSFXStatusChanged;

    static AudioManager() => Statics.Resetting += static () =>
    {
        s_instance = null;
        s_isDestroyed = false;
    };

    /// <summary>Null once it has ended: ask <see cref="IsInstanceNull"/> first wherever the program may be closing.</summary>
    public static AudioManager Instance
    {
        get
        {
            if (s_isDestroyed) return null!;
            if (s_instance is not null) return s_instance;
            var carrier = Objects.Find(nameof(AudioManager)) ?? Objects.New(nameof(AudioManager));
            s_instance = carrier.Get<AudioManager>() ?? carrier.Add<AudioManager>();
            carrier.KeepAcrossScenes();
            return s_instance;
        }
    }

    public static bool IsInstanceNull => s_instance is null;

    /// <summary>Whether music is muted now. Who subscribes twice is called once.</summary>
    public event Action<bool> OnMusicStatusChanged
    {
        add => _onMusicStatusChanged = _onMusicStatusChanged - value + value;
        remove => _onMusicStatusChanged -= value;
    }

    /// <summary>Whether effects are muted now. Who subscribes twice is called once.</summary>
    public event Action<bool> OnSFXStatusChanged
    {
        add => _onSFXStatusChanged = _onSFXStatusChanged - value + value;
        remove => _onSFXStatusChanged -= value;
    }

    public event Action<bool>? ApplicationFocusChanged;
    public event Action? PostAwake, PreDestroy, PostDestroy;

    // ---- Volumes and switches: what sounds already keeps its volume ----

    public float MusicVolume
    {
        get => _musicVolume;
        set
        {
            if (value is >= 0 and <= 1) _musicVolume = value;
        }
    }

    public float SFXVolume
    {
        get => _sfxVolume;
        set
        {
            if (value is >= 0 and <= 1) _sfxVolume = value;
        }
    }

    public float VOSFXVolume { get => _vosfxVolume; set => _vosfxVolume = Math.Clamp(value, 0, 1); }

    /// <summary>In seconds; also for fades under way.</summary>
    public float FadeTime
    {
        get => _fadeTime;
        set
        {
            if (value > 0) _fadeTime = value;
        }
    }

    public void ResetFadeTime() => _fadeTime = _defaultFadeTime;

    /// <summary>Beside all volumes, which go on changing unheard. <see cref="MuteMusic"/> also tells of it.</summary>
    public bool IsMusicMuted
    {
        get;
        set
        {
            field = value;
            foreach (var channel in MusicChannels) channel.Source.Mute = value;
        }
    }

    /// <summary>As <see cref="IsMusicMuted"/>. <see cref="MuteSFX"/> also tells of it.</summary>
    public bool IsSFXMuted
    {
        get;
        set
        {
            field = value;
            _vosfxAudioSource!.Mute = _uisfxAudioSource!.Mute = value;
            foreach (var source in _sfxAudioSourceList) source.Mute = value;
            foreach (var effect in LoopingSFXs.Values) effect.Mute(value);
        }
    }

    /// <summary>Only the flag: <see cref="EnableVO"/> also ends what is being said.</summary>
    public bool IsVOEnabled { get; set; } = true;

    /// <summary>Everything falls silent while the program has no focus, also what has a source of its own.</summary>
    public bool ShouldHandleFocusChange
    {
        get;
        set
        {
            field = value;
            AudioOutput.IsHeardInBackground = !value;
            if (value && App.IsFocused) AudioPause.Release(s_lostWindow);             // it may have come back unnoticed
        }
    }

    /// <summary>Voices speak through it, one after the other.</summary>
    public AudioSource? NarratorAudioSource { get => _narratorAudioSource; set => _narratorAudioSource = value; }
    public AudioSource? VideoAudioSource => _videoAudioSource;

    public void Initialize() => UseLocalizedVO = true;

    // ---- Life ----

    protected override void OnWake()
    {
        if (s_instance is not null) return;                  // a second one stays without sources
        s_instance = this;
        ShouldHandleFocusChange = true;
        AddMusicSources();
        _vosfxAudioSource = NewSource(Object, _vosfxVolume, Sounds.Voices);
        _uisfxAudioSource = NewSource(Object, _sfxVolume, Sounds.Buttons);
        _narratorAudioSource = NewSource(Object, _sfxVolume);
        _videoAudioSource = NewSource(Object, _musicVolume);
        Object.KeepAcrossScenes();
        Guard.Raise(PostAwake);
    }

    protected override void OnFocused(bool focused)
    {
        if (!ShouldHandleFocusChange || s_instance != this) return;
        if (focused) AudioPause.Release(s_lostWindow);
        else if (!PauseManager.Instance.IsPaused) AudioPause.Request(s_lostWindow, Own);
        Guard.Raise(ApplicationFocusChanged, focused);
    }

    protected override void OnQuit()
    {
        if (s_instance != this) return;
        RemoveAllLoopingSFX();
        (s_isDestroyed, s_instance) = (true, null);
    }

    protected override void OnDestroyed()
    {
        if (_videoAudioSource is null) return;               // a second one, which never did anything
        Guard.Raise(PreDestroy);
        StopVOSFX(false);
        StopAllTasks();
        StopAllLoopingSFX();
        (s_isDestroyed, s_instance) = (true, null);
        _narratorAudioSource = _uisfxAudioSource = _vosfxAudioSource = _videoAudioSource = null;
        _sfxAudioSourceList.Clear();
        _onMusicStatusChanged = _onSFXStatusChanged = null;
        Guard.Raise(PostDestroy);
    }

    private static AudioSource NewSource(SceneObject on, float volume, Sounds kind = 0, bool isMuted = false)
    {
        var made = on.Add<AudioSource>();
        made.PlayOnStart = false;
        (made.Volume, made.Mute) = (volume, isMuted);
        made.Group = kind == 0 ? null : AudioPause.GroupOf(kind);
        return made;
    }

    // ---- Mute ----

    /// <summary>Afterwards all music is as loud as its piece was asked for, whatever had lowered it.</summary>
    public void MuteMusic(bool mute = true)
    {
        if (mute == IsMusicMuted) return;
        IsMusicMuted = mute;
        if (!mute)
            foreach (var channel in MusicChannels)
                if (!channel.IsFading) channel.Volume = _pieceVolume ?? _musicVolume;
        Guard.Raise(_onMusicStatusChanged, mute);
    }

    /// <summary>Afterwards buttons are heard fully.</summary>
    public void MuteSFX(bool mute = true)
    {
        if (mute == IsSFXMuted) return;
        IsSFXMuted = mute;
        if (!mute) _uisfxAudioSource!.Volume = 1;
        Guard.Raise(_onSFXStatusChanged, mute);
    }

    public void EnableVO(bool enable = true)
    {
        if (enable == IsVOEnabled) return;
        IsVOEnabled = enable;
        if (!enable && _vosfxAudioSource!.IsPlayingOrPaused) StopVOSFX(false);
    }

    /// <summary>Back to the usual volumes. What is muted stays so.</summary>
    public void ResetVolume()
    {
        _first.Volume = _second.Volume = _musicVolume;
        _uiMusic.Volume = _uiMusicVolume;
        _vosfxAudioSource!.Volume = _vosfxVolume;
        _uisfxAudioSource!.Volume = _narratorAudioSource!.Volume = _sfxVolume;
        foreach (var source in _sfxAudioSourceList) source.Volume = _sfxVolume;
    }

    // ---- Everything together ----

    public void PauseAll() => AudioPause.Request(this, Own);
    public void ResumeAll() => AudioPause.Release(this);
    public void PauseAllSFX(bool aIsPaused) => Pause(Sounds.Effects | Sounds.Buttons | Sounds.Voices, aIsPaused);

    /// <summary>For whoever calls this manager. Others keep their own silence.</summary>
    private void Pause(Sounds sounds, bool isPaused)
    {
        if (isPaused) AudioPause.Request(this, sounds);
        else AudioPause.Release(this, sounds);
    }

    public void StopAllAudio()
    {
        StopAllLoopingSFX();
        StopSFX();
        StopMusic(false);
        StopUIMusic(false);
    }

    /// <summary>Also while it is paused.</summary>
    public bool IsAudioSourcePlaying(AudioSource? source) => source is { IsPlayingOrPaused: true };

    // ---- The sound of films ----

    public void PlayVideoSource(AudioClip? clip, bool looping = false)
    {
        if (_videoAudioSource is null) return;
        (_videoAudioSource.Clip, _videoAudioSource.Loop, _videoAudioSource.Time) = (clip, looping, 0);
        _videoAudioSource.Play();
    }

    public void StopVideoSource() => _videoAudioSource?.Stop();
    public void PauseVideoSource() => _videoAudioSource?.Pause();
    public void ResumeVideoSource() => _videoAudioSource?.UnPause();
}
