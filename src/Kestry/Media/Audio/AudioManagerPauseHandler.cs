using Kestry.Pausing;

namespace Kestry.Audio;

/// <summary>While the game is paused, its effects stand still; the music goes on.</summary>
public sealed class AudioManagerPauseHandler : PausableBehaviour
{
    protected override void OnPaused() => Silence.Take(this, Sounds.Effects | Sounds.Loops | Sounds.Voices);
    protected override void OnResumed() => Silence.LetGo(this);

    protected override void OnDisabled()
    {
        base.OnDisabled();
        Silence.LetGo(this);
    }
}
