using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Props.Audio;

/// <summary>
/// Replaces the music of the room while this component is enabled. Only one music player can play at a time: switching
/// one on turns the previous one off.
/// </summary>
public sealed class MusicPlayerAudioHandler : Component
{
    private static MusicPlayerAudioHandler? s_activeMusicPlayer;

    [Authored] private EditModeToggleProp? _toggleProp = null;
    [Authored] private AudioClip? _musicLoop = null;

    static MusicPlayerAudioHandler() => Statics.Resetting += static () => s_activeMusicPlayer = null;

    protected override void OnEnabled()
    {
        var previous = s_activeMusicPlayer;
        s_activeMusicPlayer = this;
        previous?.DisablePlayer();
        CoreServices.Get<IAudioService>()?.PlayMusic(_musicLoop, crossFade: true);
    }

    protected override void OnDisabled()
    {
        if (!ReferenceEquals(s_activeMusicPlayer, this)) return;
        s_activeMusicPlayer = null;
        CoreServices.Get<IAudioService>()?.PlayInGameMusic();
    }

    /// <summary>Switches the music player off, as if it had been tapped.</summary>
    public void DisablePlayer()
    {
        if (_toggleProp != null) _toggleProp.PropTapped();
    }
}
