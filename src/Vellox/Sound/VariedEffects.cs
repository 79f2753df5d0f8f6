using Kestry.Audio;

namespace Kestry.Vellox.Audio;

public static class VariedEffects
{
    private const float MaxPitchChange = 0.05f;             // up to 5 % higher or lower

    /// <summary>
    /// Plays a sound effect at a slightly different pitch each time, because the ear notices an exact repetition.
    /// </summary>
    public static void PlayVariedSFX(this IAudioService audio, AudioClip? clip, bool isStageSFX)
    {
        audio.PlaySFX(clip, isStageSFX);
        var manager = AudioManager.IsInstanceNull ? null : AudioManager.Instance;
        if (clip is not null && manager?.GetCurrentSFXAudioSource() is { } source && source.Clip == clip)
            source.Pitch = 1 + Dice.Range(-MaxPitchChange, MaxPitchChange);
    }
}
