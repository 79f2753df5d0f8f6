using Kestry.Audio;

namespace Kestry.Vellox.Audio;

/// <summary>The loudspeakers of a thing in the world: for music, for short sounds, and for one that goes on. Each is made when it is first needed.</summary>
public sealed class AudioSource3DHandler : Component
{
    [Authored] private SceneObject? _owner = null;
    [Authored] private float _minDistance = 1, _maxDistance = 10;

    private readonly List<AudioSource> _sfxAudioSources = [];
    private AudioSource? _musicAudioSource;
    private SceneObject? _sfxSourceContainer;
    private LoopingSFX? _loopingSFX;

    /// <summary>Of all loudspeakers that are still to be made: up to here they are at full volume.</summary>
    public float MinDistance { get => _minDistance; set => _minDistance = value; }
    /// <summary>From here on nothing is heard.</summary>
    public float MaxDistance { get => _maxDistance; set => _maxDistance = value; }

    internal static float MusicVolume => AudioManager.IsInstanceNull ? 1 : AudioManager.Instance.MusicVolume;
    internal static float SFXVolume => AudioManager.IsInstanceNull ? 1 : AudioManager.Instance.SFXVolume;

    // ---- Whose it is ----

    public void Initialize(SceneObject? owner)
    {
        if (owner is null) throw new NullReferenceException("_owner is null.");
        Clear();
        _owner = owner;
        AudioManager3D.Instance.RegisterAudioSource(owner, this);
    }

    public void Clear()
    {
        if (_owner is not null && !AudioManager3D.IsInstanceNull && AudioManager3D.Instance.IsRegistered(_owner, this)) AudioManager3D.Instance.UnregisterAudioSource(_owner);
    }

    protected override void OnDestroyed() => Clear();

    // ---- Loudspeakers ----

    public AudioSource MusicAudioSource => _musicAudioSource ??= NewSource(NewContainer("MusicSource"), loops: true, MusicVolume, Sounds.Music);

    /// <summary>One that is free.</summary>
    public AudioSource SFXAudioSource
    {
        get
        {
            foreach (var source in _sfxAudioSources)
                if (!source.IsPlaying) return source;
            var made = NewSource(_sfxSourceContainer ??= NewContainer("SFXSource"), loops: false, SFXVolume, Sounds.Effects);
            _sfxAudioSources.Add(made);
            return made;
        }
    }

    public LoopingSFX LoopingSFX
    {
        get
        {
            if (_loopingSFX is not null) return _loopingSFX;
            var container = NewContainer("LoopingSFX");
            float volume = SFXVolume;
            return _loopingSFX = new(_owner?.Name ?? Name, NewPart(loops: false), NewPart(loops: true), NewPart(loops: false), volume);

            AudioSource NewPart(bool loops) => NewSource(container, loops, volume, Sounds.Loops);
        }
    }

    private SceneObject NewContainer(string name) => Objects.New(name, Transform).KeepOutOfCopies();

    private AudioSource NewSource(SceneObject container, bool loops, float volume, Sounds kind)
    {
        var made = container.Add<AudioSource>();
        made.Group = Silence.GroupOf(kind);
        (made.PlayOnStart, made.SpatialBlend, made.MinDistance, made.MaxDistance, made.Loop, made.Volume) = (false, 1, _minDistance, _maxDistance, loops, volume);
        return made;
    }

    // ---- Volume and pause of what is there, beside those of all other sounds ----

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
