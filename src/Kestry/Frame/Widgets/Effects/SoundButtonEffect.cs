using Kestry.Audio;

namespace Kestry.UI;

/// <summary>Lets the button be heard.</summary>
public class SoundButtonEffect : KUIButtonEffect
{
    [Authored] private AudioClip? _pressedSoundEffect = null, _releasedSoundEffect = null;

    public AudioClip? PressedSoundEffect { get => _pressedSoundEffect; set => _pressedSoundEffect = value; }
    public AudioClip? ReleasedSoundEffect { get => _releasedSoundEffect; set => _releasedSoundEffect = value; }

    protected override void OnButtonPressed(IKUIButton button)
    {
        base.OnButtonPressed(button);
        Play(_pressedSoundEffect);
    }

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        Play(_releasedSoundEffect);
    }

    private static void Play(AudioClip? sound)
    {
        if (sound != null) AudioManager.Instance.PlayUISFX(sound);
    }
}
