using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Props.Audio;

/// <summary>While it is on, its tune plays in place of the room's. There is one tune at a time: a second player turns the first one off.</summary>
public sealed class MusicPlayerAudioHandler : Component
{
    private static MusicPlayerAudioHandler? s_activeMusicPlayer;

    [Authored] private EditModeToggleProp? _toggleProp = null;
    [Authored] private AudioClip? _musicLoop = null;

    static MusicPlayerAudioHandler() => Statics.Resetting += static () => s_activeMusicPlayer = null;

    protected override void OnEnabled()
    {
        var before = s_activeMusicPlayer;
        s_activeMusicPlayer = this;
        before?.DisablePlayer();
        CoreServices.Get<IAudioService>()?.PlayMusic(_musicLoop, crossFade: true);
    }

    protected override void OnDisabled()
    {
        if (!ReferenceEquals(s_activeMusicPlayer, this)) return;
        s_activeMusicPlayer = null;
        CoreServices.Get<IAudioService>()?.PlayInGameMusic();
    }

    /// <summary>As a tap would.</summary>
    public void DisablePlayer()
    {
        if (_toggleProp != null) _toggleProp.PropTapped();
    }
}
