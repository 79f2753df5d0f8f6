using Kestry.Pausing;

namespace Kestry.Audio;

/// <summary>
/// Plays all sounds that have no position in the world: music, effects, voices and the sound of videos.
/// </summary>
/// <remarks>The only instance is created on first use and kept across scenes.</remarks>
[UnscaledTime]
public sealed partial class AudioManager : Component
{
    public const string DefaultSFXPath = "Audio/SFX/", DefaultVOPath = "Audio/VO/", DefaultMusicPath = "Audio/Music/";

    private const Sounds OwnSounds = Sounds.All & ~(Sounds.Narrator | Sounds.Others);

    private static readonly object s_focusLoss = new();
    private static AudioManager? s_instance;
    // Prevents Instance from creating a new manager when other objects use it during their cleanup.
    private static bool s_isDestroyed;

    [Authored] private float _defaultFadeTime = 1, _fadeTime = 1;
    /// <summary>
    /// Default volumes. <c>_backgroundMusicVolume</c> is for methods like PlayBackgroundMusic, and <c>_musicVolume</c>
    /// for PlayMusic.
    /// </summary>
    [Authored] private float _musicVolume = 1, _uiMusicVolume = 1, _backgroundMusicVolume = 1, _sfxVolume = 1, _vosfxVolume = 1;
    [Authored] private int _maxSFXAudioSource = 10;

    private AudioSource? _narratorAudioSource, _uisfxAudioSource, _vosfxAudioSource, _videoAudioSource;
    private Action<bool>? _onMusicStatusChanged, _onSFXStatusChanged;

    static AudioManager() => Statics.Resetting += static () =>
    {
        s_instance = null;
        s_isDestroyed = false;
    };

    /// <summary>Null after the manager has been destroyed.</summary>
    /// <remarks>Check <see cref="IsInstanceNull"/> first in code that may run while the app is closing.</remarks>
    public static AudioManager Instance
    {
        get
        {
            if (s_isDestroyed) return null!;
            if (s_instance is not null) return s_instance;
            var managerObject = Objects.Find(nameof(AudioManager)) ?? Objects.New(nameof(AudioManager));
            s_instance = managerObject.Get<AudioManager>() ?? managerObject.Add<AudioManager>();
            managerObject.KeepAcrossScenes();
            return s_instance;
        }
    }

    public static bool IsInstanceNull => s_instance is null;

    /// <summary>Raised with true when music has been muted, and with false when it is audible again.</summary>
    /// <remarks>Subscribing twice has no effect.</remarks>
    public event Action<bool> OnMusicStatusChanged
    {
        add => _onMusicStatusChanged = _onMusicStatusChanged - value + value;
        remove => _onMusicStatusChanged -= value;
    }

    /// <summary>
    /// Raised with true when sound effects have been muted, and with false when they are audible again. Subscribing
    /// twice has no effect.
    /// </summary>
    public event Action<bool> OnSFXStatusChanged
    {
        add => _onSFXStatusChanged = _onSFXStatusChanged - value + value;
        remove => _onSFXStatusChanged -= value;
    }

    public event Action<bool>? ApplicationFocusChanged;
    public event Action? PostAwake, PreDestroy, PostDestroy;

    // ---- Volumes and switches: a new volume applies to sounds that start later ----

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

    /// <summary>In seconds. A change also affects fades that are already running.</summary>
    public float FadeTime
    {
        get => _fadeTime;
        set
        {
            if (value > 0) _fadeTime = value;
        }
    }

    public void ResetFadeTime() => _fadeTime = _defaultFadeTime;

    /// <summary>Mutes all music without changing its volume.</summary>
    /// <remarks>Does not raise <see cref="OnMusicStatusChanged"/>, unlike <see cref="MuteMusic"/>.</remarks>
    public bool IsMusicMuted
    {
        get;
        set
        {
            field = value;
            foreach (var channel in MusicChannels) channel.Source.Mute = value;
        }
    }

    /// <summary>Mutes sound effects and voices.</summary>
    /// <remarks><see cref="MuteSFX"/> also raises <see cref="OnSFXStatusChanged"/>.</remarks>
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

    /// <summary>Sets only the flag. <see cref="EnableVO"/> also stops the voice clip that is playing.</summary>
    public bool IsVOEnabled { get; set; } = true;

    /// <summary>
    /// Silences all sounds while the app has no focus, including those that this manager does not play itself.
    /// </summary>
    public bool ShouldHandleFocusChange
    {
        get;
        set
        {
            field = value;
            AudioOutput.IsHeardInBackground = !value;
            // The app may have regained focus while this property was false.
            if (value && App.IsFocused) AudioPause.Release(s_focusLoss);
        }
    }

    /// <summary>
    /// The default source of <see cref="Voiceovers.VoiceoverManager"/>, which plays one voiceover at a time.
    /// </summary>
    public AudioSource? NarratorAudioSource { get => _narratorAudioSource; set => _narratorAudioSource = value; }
    public AudioSource? VideoAudioSource => _videoAudioSource;

    /// <summary>Not needed to use the manager: this only makes voice clips depend on the player's language.</summary>
    public void Initialize() => UseLocalizedVO = true;

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        if (s_instance is not null) return;                  // there already is a manager, so this one is not set up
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
        if (focused) AudioPause.Release(s_focusLoss);
        else if (!PauseManager.Instance.IsPaused) AudioPause.Request(s_focusLoss, OwnSounds);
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
        if (_videoAudioSource is null) return;               // this is a second manager, which was never set up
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

    /// <param name="kind">0 for a source that <see cref="AudioPause"/> never pauses.</param>
    private static AudioSource NewSource(SceneObject on, float volume, Sounds kind = 0, bool isMuted = false)
    {
        var source = on.Add<AudioSource>();
        source.PlayOnStart = false;
        (source.Volume, source.Mute) = (volume, isMuted);
        source.Group = kind == 0 ? null : AudioPause.GroupOf(kind);
        return source;
    }

    // ---- Mute ----

    /// <summary>Unmuting restores the volume that was requested when the current piece was started.</summary>
    /// <remarks>Later changes of the volume are lost.</remarks>
    public void MuteMusic(bool mute = true)
    {
        if (mute == IsMusicMuted) return;
        IsMusicMuted = mute;
        if (!mute)
            foreach (var channel in MusicChannels)
                if (!channel.IsFading) channel.Volume = _pieceVolume ?? _musicVolume;
        Guard.Raise(_onMusicStatusChanged, mute);
    }

    /// <summary>Unmuting sets UI sounds to full volume.</summary>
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

    /// <summary>Resets music, effects and voices to their default volumes. Muted sounds stay muted.</summary>
    public void ResetVolume()
    {
        _first.Volume = _second.Volume = _musicVolume;
        _uiMusic.Volume = _uiMusicVolume;
        _vosfxAudioSource!.Volume = _vosfxVolume;
        _uisfxAudioSource!.Volume = _narratorAudioSource!.Volume = _sfxVolume;
        foreach (var source in _sfxAudioSourceList) source.Volume = _sfxVolume;
    }

    // ---- All sounds ----

    public void PauseAll() => AudioPause.Request(this, OwnSounds);
    public void ResumeAll() => AudioPause.Release(this);
    public void PauseAllSFX(bool aIsPaused) => Pause(Sounds.Effects | Sounds.Buttons | Sounds.Voices, aIsPaused);

    /// <summary>Pauses or resumes sounds on behalf of this manager.</summary>
    /// <remarks>If other objects have also paused them, they stay paused.</remarks>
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

    /// <summary>Also true while the source is paused.</summary>
    public bool IsAudioSourcePlaying(AudioSource? source) => source is { IsPlayingOrPaused: true };

    // ---- The sound of videos ----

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
