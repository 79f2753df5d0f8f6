using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;

namespace Kestry.Vellox.Characters;

/// <summary>Activates a character when the player touches it.</summary>
/// <remarks>
/// If several characters are behind each other, the nearest one is activated. A finger that is dragged away from the
/// character leads it.
/// </remarks>
public sealed class CharacterSwitcher : Component, ITouchable
{
    [Authored] private Component? _characterBehaviour = null;
    private TouchableComponent? _touchable;
    private bool _isTouchable;

    /// <summary>The ID of the touch that has activated the character, until it ends or leaves the character.</summary>
    public int? TouchId { get; private set; }

    /// <summary>Has no effect while the controls are locked.</summary>
    /// <remarks><see cref="CharacterUtilities"/> calls this method again when the last lock is released.</remarks>
    public void ActivateTouching()
    {
        if (_isTouchable || !Enabled || CharacterUtilities.IsControlsLocked || _touchable is null) return;
        _isTouchable = true;
        if (TouchId is null) _touchable.RegisterTouchComponent(TouchPriority.High);
    }

    public void DeactivateTouching()
    {
        _isTouchable = false;
        // The touch that activates the character continues, because it may go on to lead the character.
        if (TouchId is null) _touchable?.UnregisterTouchComponent();
    }

    protected override void OnWake() =>
        _touchable = new(this, swallowsTouches: true) { TouchHandler = { Keeps = KeptTouches.Strokes } };

    protected override void OnEnabled() => ActivateTouching();

    protected override void OnDisabled()
    {
        TouchId = null;
        DeactivateTouching();
    }

    public bool OnTouchBegan(TouchEvent touch)
    {
        if (!_isTouchable || !this.IsMeantBy(touch)) return false;
        TouchId = touch.FingerId;
        if (CoreServices.Get<ICharactersService>() is { } characters)
            characters.ActiveCharacter = (ICharacter)_characterBehaviour!;
        return true;
    }

    /// <summary>Also called when the finger leaves the character. The ground then receives the touch.</summary>
    public void OnTouchEnded(TouchEvent touch)
    {
        TouchId = null;
        if (!_isTouchable) DeactivateTouching();
    }

    public void OnTouchMoved(TouchEvent touch) { }
}
