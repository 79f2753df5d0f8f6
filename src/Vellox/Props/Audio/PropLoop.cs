using Kestry.Audio;
using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Props.Audio;

/// <summary>Plays a looping sound until it is stopped. Several objects can play the same clip independently.</summary>
internal sealed class PropLoop(Component owner)
{
    private string? _tag;
    private string Tag => _tag ??= $"{owner.Name} {System.Runtime.CompilerServices.RuntimeHelpers.GetHashCode(owner)}";

    /// <summary>True from the start until <see cref="Stop"/> is called.</summary>
    public bool IsPlaying { get; private set; }
    /// <summary>
    /// Like <see cref="IsPlaying"/>, but also false if all sounds were stopped together, for example because a quest
    /// has started.
    /// </summary>
    public bool IsAudible =>
        IsPlaying && !AudioManager.IsInstanceNull && AudioManager.Instance.IsLoopingSFXPlaying(Tag);

    public void Start(AudioClip? begin, AudioClip? loop, AudioClip? end)
    {
        if (IsPlaying || loop is null || CoreServices.Get<IAudioService>() is not { } audio) return;
        IsPlaying = true;
        audio.PlayLoopingSFX(Tag, begin, loop, end, volume: 1, fadeIn: true);
    }

    public void Start(AudioClip? loop) => Start(null, loop, null);

    public void Stop(bool fadeOut)
    {
        if (IsPlaying) CoreServices.Get<IAudioService>()?.StopLoopingSFX(Tag, fadeOut);
        IsPlaying = false;
    }
}
