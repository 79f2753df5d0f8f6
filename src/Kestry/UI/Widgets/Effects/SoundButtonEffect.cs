using Kestry.Audio;

namespace Kestry.UI;

/// <summary>Plays sounds when the button is pressed and released.</summary>
public class SoundButtonEffect : KUIButtonEffect
{
    [Authored] private AudioClip? _pressedSoundEffect = null, _releasedSoundEffect = null;

    public AudioClip? PressedSoundEffect { get => _pressedSoundEffect; set => _pressedSoundEffect = value; }
    public AudioClip? ReleasedSoundEffect { get => _releasedSoundEffect; set => _releasedSoundEffect = value; }

    protected override void OnButtonPressed(IKUIButton button)
    {
        base.OnButtonPressed(button);
        AudioManager.Instance.PlayUISFX(_pressedSoundEffect);
    }

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        AudioManager.Instance.PlayUISFX(_releasedSoundEffect);
    }
}
