using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;

namespace Kestry.Vellox.Characters;

/// <summary>A tap on a character has the child play it.</summary>
public sealed class CharacterSwitcher : Component, ITouchable
{
    [Authored] private Component? _characterBehaviour = null;
    private TouchableComponent? _touchable;

    public void ActivateTouching() => _touchable?.RegisterTouchComponent(TouchPriority.High);
    public void DeactivateTouching() => _touchable?.UnregisterTouchComponent();

    protected override void OnWake() => _touchable = new(this, false);
    protected override void OnEnabled() => ActivateTouching();
    protected override void OnDisabled() => DeactivateTouching();

    public bool OnTouchBegan(TouchEvent touch)
    {
        if (CoreServices.Get<ICharactersService>() is { } characters && _characterBehaviour is ICharacter character) characters.ActiveCharacter = character;
        return true;
    }

    public void OnTouchMoved(TouchEvent touch) { }
    public void OnTouchEnded(TouchEvent touch) { }
}

public sealed class CharacterAudioReaction : Component
{
    [Authored] private AudioClip? _characterPoofInClip = null;

    public void PlayCharacterPoofIn() => CoreServices.Get<Audio.IAudioService>()?.PlaySFX(_characterPoofInClip, isStageSFX: false);
}
