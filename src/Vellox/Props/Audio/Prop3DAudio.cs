using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Props.Audio;

/// <summary>Plays a looping sound, such as humming or crackling, while the object is enabled.</summary>
/// <remarks>It can only be heard nearby.</remarks>
public sealed class Prop3DAudio : Component
{
    /// <summary>The object under which the audio source is registered in the <see cref="AudioManager3D"/>.</summary>
    /// <remarks>Has to be set.</remarks>
    [Authored] private SceneObject? _owner = null;
    [Authored] private AudioClip? _loopClipStart = null, _loopClipLoop = null, _loopClipEnd = null;
    [Authored] private AudioSource3DHandler? _audioSource3DHandler = null;

    protected override void OnWake()
    {
        if (_audioSource3DHandler != null) _audioSource3DHandler.Initialize(_owner);
    }

    protected override void OnEnabled() =>
        AudioManager3D.Instance?.PlayLoopingSFX(_owner, _loopClipStart, _loopClipLoop, _loopClipEnd);

    protected override void OnDisabled()
    {
        if (!AudioManager3D.IsInstanceNull) AudioManager3D.Instance.StopLoopingSFX(_owner);
    }

    protected override void OnDestroyed() => _audioSource3DHandler?.Clear();
}
