using Kestry.Pausing;

namespace Kestry.Audio;

/// <summary>Pauses sound effects and voices together with the game. Music continues.</summary>
public sealed class AudioManagerPauseHandler : PausableBehaviour
{
    protected override void OnPaused() => AudioPause.Request(this, Sounds.Effects | Sounds.Loops | Sounds.Voices);
    protected override void OnResumed() => AudioPause.Release(this);

    protected override void OnDisabled()
    {
        base.OnDisabled();
        AudioPause.Release(this);
    }
}
