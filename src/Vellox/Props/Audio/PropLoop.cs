using Kestry.Audio;
using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Props.Audio;

/// <summary>Plays a looping sound until it is stopped. Several objects can play the same clip independently.</summary>
internal sealed class PropLoop(Component owner)
{
    private string? _tag;
    private string Tag => _tag ??= $"{owner.Name} {System.Runtime.CompilerServices.RuntimeHelpers.GetHashCode(owner)}";

    private static AudioManager? Manager => AudioManager.IsInstanceNull ? null : AudioManager.Instance;

    /// <summary>False if all sounds were stopped together, for example because a quest has started.</summary>
    public bool IsPlaying => Manager is { } manager
        && manager.IsLoopingSFXPlaying(Tag)
        && !manager.IsLoopingSFXEnding(Tag);
    /// <summary>Like <see cref="IsPlaying"/>, but false if sound effects are switched off.</summary>
    public bool IsAudible => IsPlaying && !AudioManager.Instance.IsSFXMuted;

    public void Start(AudioClip? begin, AudioClip? loop, AudioClip? end)
    {
        if (IsPlaying) return;
        CoreServices.Get<IAudioService>()?.PlayLoopingSFX(Tag, begin, loop, end, volume: 1, fadeIn: true);
    }

    public void Start(AudioClip? loop) => Start(null, loop, null);

    public void Stop(bool fadeOut) => CoreServices.Get<IAudioService>()?.StopLoopingSFX(Tag, fadeOut);
}
