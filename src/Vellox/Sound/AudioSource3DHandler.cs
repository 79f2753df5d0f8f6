using Kestry.Audio;

namespace Kestry.Vellox.Audio;

/// <summary>
/// The positional audio sources of an object: for music, for sound effects, and for one looping sound. Each is created
/// on first use.
/// </summary>
public sealed class AudioSource3DHandler : Component
{
    [Authored] private SceneObject? _owner = null;
    [Authored] private float _minDistance = 1, _maxDistance = 10;

    private readonly List<AudioSource> _sfxAudioSources = [];
    private AudioSource? _musicAudioSource;
    private SceneObject? _sfxSourceContainer;
    private LoopingSFX? _loopingSFX;

    /// <summary>
    /// In metres. Up to this distance, sounds have their full volume. Does not affect audio sources that exist already.
    /// </summary>
    public float MinDistance { get => _minDistance; set => _minDistance = value; }
    /// <summary>
    /// In metres. From this distance on, sounds are inaudible. Does not affect audio sources that exist already.
    /// </summary>
    public float MaxDistance { get => _maxDistance; set => _maxDistance = value; }

    internal static float MusicVolume => AudioManager.IsInstanceNull ? 1 : AudioManager.Instance.MusicVolume;
    internal static float SFXVolume => AudioManager.IsInstanceNull ? 1 : AudioManager.Instance.SFXVolume;

    // ---- Owner ----

    public void Initialize(SceneObject? owner)
    {
        if (owner is null) throw new NullReferenceException("_owner is null.");
        Clear();
        _owner = owner;
        AudioManager3D.Instance.RegisterAudioSource(owner, this);
    }

    public void Clear()
    {
        if (_owner is not null && !AudioManager3D.IsInstanceNull && AudioManager3D.Instance.IsRegistered(_owner, this))
            AudioManager3D.Instance.UnregisterAudioSource(_owner);
    }

    protected override void OnDestroyed() => Clear();

    // ---- Audio sources ----

    public AudioSource MusicAudioSource =>
        _musicAudioSource ??= NewSource(NewContainer("MusicSource"), loops: true, MusicVolume, Sounds.Music);

    /// <summary>Returns an audio source that is not playing, and creates one if all are busy.</summary>
    public AudioSource SFXAudioSource
    {
        get
        {
            foreach (var source in _sfxAudioSources)
                if (!source.IsPlaying) return source;
            var newSource = NewSource(_sfxSourceContainer ??= NewContainer("SFXSource"), loops: false, SFXVolume, Sounds.Effects);
            _sfxAudioSources.Add(newSource);
            return newSource;
        }
    }

    public LoopingSFX LoopingSFX
    {
        get
        {
            if (_loopingSFX is not null) return _loopingSFX;
            var container = NewContainer("LoopingSFX");
            float volume = SFXVolume;
            _loopingSFX = new(
                _owner?.Name ?? Name,
                NewPart(loops: false),
                NewPart(loops: true),
                NewPart(loops: false),
                volume);
            return _loopingSFX;

            AudioSource NewPart(bool loops) => NewSource(container, loops, volume, Sounds.Loops);
        }
    }

    private SceneObject NewContainer(string name) => Objects.New(name, Transform).KeepOutOfCopies();

    private AudioSource NewSource(SceneObject container, bool loops, float volume, Sounds kind)
    {
        var source = container.Add<AudioSource>();
        source.Group = AudioPause.GroupOf(kind);
        (source.PlayOnStart, source.SpatialBlend, source.MinDistance, source.MaxDistance, source.Loop, source.Volume) =
            (false, 1, _minDistance, _maxDistance, loops, volume);
        return source;
    }

    // ---- Volume and pause of this object only ----

    public void SetMusicVolume(float volume)
    {
        if (_musicAudioSource is not null) _musicAudioSource.Volume = volume;
    }

    public void SetSFXVolume(float volume)
    {
        foreach (var source in _sfxAudioSources) source.Volume = volume;
        _loopingSFX?.Mute(volume == 0);
    }

    public void PauseMusic(bool pause)
    {
        if (_musicAudioSource is not null) Pause(_musicAudioSource, pause);
    }

    public void PauseSFX(bool pause)
    {
        foreach (var source in _sfxAudioSources) Pause(source, pause);
    }

    public void PauseLoopingSFX(bool pause)
    {
        if (pause) _loopingSFX?.Pause();
        else _loopingSFX?.Resume();
    }

    private static void Pause(AudioSource source, bool pause)
    {
        if (pause) source.Pause();
        else source.UnPause();
    }
}
