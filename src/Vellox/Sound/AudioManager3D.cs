using Kestry.Audio;
using Kestry.Debugging;
using Kestry.Patterns.Singleton;

namespace Kestry.Vellox.Audio;

/// <summary>Plays positional sounds, which get louder as the player character comes closer.</summary>
/// <remarks>
/// Every object that makes sounds has an <see cref="AudioSource3DHandler"/>.
/// Muting and pausing in the <see cref="AudioManager"/> also affects these sounds.
/// </remarks>
[UnscaledTime]
public sealed class AudioManager3D : SingletonComponent<AudioManager3D>
{
    public const string TracewellTag = "Audio";

    private readonly Dictionary<SceneObject, AudioSource3DHandler> _audioSources = [];
    private bool _isMusicMuted, _isSFXMuted;

    private static AudioManager? Manager => AudioManager.IsInstanceNull ? null : AudioManager.Instance;

    public override void Initialize()
    {
        base.Initialize();
        if (Manager is not { } manager) return;
        manager.OnMusicStatusChanged += MuteMusic;
        manager.OnSFXStatusChanged += MuteSFX;
        MuteMusic(manager.IsMusicMuted);
        MuteSFX(manager.IsSFXMuted);
    }

    public override void Clear()
    {
        base.Clear();
        _audioSources.Clear();
        if (Manager is not { } manager) return;
        manager.OnMusicStatusChanged -= MuteMusic;
        manager.OnSFXStatusChanged -= MuteSFX;
    }

    // ---- Registration ----

    public void RegisterAudioSource(SceneObject? owner, AudioSource3DHandler audioSource3DHandler)
    {
        ArgumentNullException.ThrowIfNull(owner);
        if (!_audioSources.TryAdd(owner, audioSource3DHandler))
            Tracewell.LogWarning(TracewellTag, $"[AudioManager3D] Didn't add audio source {owner.Name} since it was already registered!");
    }

    public void UnregisterAudioSource(SceneObject owner) => _audioSources.Remove(owner);

    /// <summary>Returns whether the owner uses this handler.</summary>
    /// <remarks>If several handlers were registered for the same owner, only the first one is used.</remarks>
    internal bool IsRegistered(SceneObject owner, AudioSource3DHandler handler) =>
        ReferenceEquals(_audioSources.GetValueOrDefault(owner), handler);

    private AudioSource3DHandler? Find(SceneObject? owner)
    {
        if (owner is not null && _audioSources.TryGetValue(owner, out var handler)) return handler;
        Log.Warning("[AudioManager3D] Cannot find the Owner with an AudioSource.");
        return null;
    }

    // ---- Playback ----

    public void PlayMusic(SceneObject? owner, AudioClip? audioClip, bool playOneShot, int timeSamples)
    {
        if (audioClip is null || Find(owner) is not { } handler) return;
        var source = handler.MusicAudioSource;
        source.Stop();
        (source.Volume, source.Clip) = (_isMusicMuted ? 0 : AudioSource3DHandler.MusicVolume, audioClip);
        if (playOneShot)
        {
            source.PlayOneShot(audioClip);
            return;
        }
        source.TimeSamples = timeSamples;
        source.Play();
    }

    public void StopMusic(SceneObject? owner)
    {
        if (Find(owner) is not { } handler) return;
        handler.MusicAudioSource.Stop();
        handler.MusicAudioSource.Clip = null;
    }

    public void PlaySFX(SceneObject? owner, AudioClip? audioClip)
    {
        if (audioClip is null || Find(owner) is not { } handler || AudioPause.IsPaused(Sounds.Effects)) return;
        var source = handler.SFXAudioSource;
        source.Stop();
        (source.Clip, source.Volume, source.Pitch) = (audioClip, _isSFXMuted ? 0 : AudioSource3DHandler.SFXVolume, 1);
        source.Play();
    }

    public void PlayRandomSFX(SceneObject? owner, AudioClip[] audioClips)
    {
        if (audioClips is { Length: > 0 }) PlaySFX(owner, Dice.Pick(audioClips));
    }

    public void PlayLoopingSFX(SceneObject? owner, AudioClip? beginClip, AudioClip? loopClip, AudioClip? endClip)
    {
        if (loopClip is null || Find(owner) is not { } handler) return;
        var loop = handler.LoopingSFX;
        loop.BeginAudioSource!.Clip = beginClip;
        loop.LoopAudioSource!.Clip = loopClip;
        loop.EndAudioSource!.Clip = endClip;
        loop.Mute(_isSFXMuted);
        loop.Play();
    }

    /// <summary>Stops the loop and plays its end clip.</summary>
    /// <remarks>If the owner is inactive, the sound stops without the end clip.</remarks>
    public void StopLoopingSFX(SceneObject? owner)
    {
        if (Find(owner) is not { } handler) return;
        if (owner!.ActiveInHierarchy) handler.LoopingSFX.Stop();
        else handler.LoopingSFX.Kill();
    }

    // ---- Mute ----

    public void MuteMusic(bool mute)
    {
        if (mute == _isMusicMuted) return;
        _isMusicMuted = mute;
        foreach (var handler in _audioSources.Values)
            handler.SetMusicVolume(mute ? 0 : AudioSource3DHandler.MusicVolume);
    }

    public void MuteSFX(bool mute)
    {
        if (mute == _isSFXMuted) return;
        _isSFXMuted = mute;
        foreach (var handler in _audioSources.Values) handler.SetSFXVolume(mute ? 0 : AudioSource3DHandler.SFXVolume);
    }
}
