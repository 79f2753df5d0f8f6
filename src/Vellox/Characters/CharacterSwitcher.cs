using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;

namespace Kestry.Vellox.Characters;

/// <summary>Activates a character when the player taps it.</summary>
/// <remarks>If several characters are behind each other, the nearest one is activated.</remarks>
public sealed class CharacterSwitcher : Component, ITouchable
{
    [Authored] private Component? _characterBehaviour = null;
    private TouchableComponent? _touchable;
    private bool _isTouchable;

    /// <summary>Has no effect while the controls are locked.</summary>
    /// <remarks><see cref="CharacterUtilities"/> calls this method again when the last lock is released.</remarks>
    public void ActivateTouching()
    {
        if (_isTouchable || !Enabled || CharacterUtilities.IsControlsLocked || _touchable is null) return;
        _isTouchable = true;
        _touchable.RegisterTouchComponent(TouchPriority.High);
    }

    public void DeactivateTouching()
    {
        if (!_isTouchable) return;
        _isTouchable = false;
        _touchable?.UnregisterTouchComponent();
    }

    protected override void OnWake() => _touchable = new(this, swallowsTouches: true);
    protected override void OnEnabled() => ActivateTouching();
    protected override void OnDisabled() => DeactivateTouching();

    public bool OnTouchBegan(TouchEvent touch)
    {
        if (!this.IsMeantBy(touch)) return false;
        if (CoreServices.Get<ICharactersService>() is { } characters)
            characters.ActiveCharacter = (ICharacter)_characterBehaviour!;
        return true;
    }

    public void OnTouchMoved(TouchEvent touch) { }
    public void OnTouchEnded(TouchEvent touch) { }
}
