using Kestry.Pausing;

namespace Kestry.Audio;

/// <summary>While the game is paused, its effects stand still; the music goes on.</summary>
public sealed class AudioManagerPauseHandler : PausableBehaviour
{
    private AudioManager? _audioManager;

    protected override void OnWake() => _audioManager = Get<AudioManager>();

    protected override void OnPaused()
    {
        if (_audioManager is null) return;
        _audioManager.PauseSFX();
        _audioManager.PauseAllLoopingSFX();
        _audioManager.PauseVOSFX();
    }

    protected override void OnResumed()
    {
        if (_audioManager is null) return;
        _audioManager.ResumeSFX();
        _audioManager.ResumeAllLoopingSFX();
        _audioManager.ResumeVOSFX();
    }
}
