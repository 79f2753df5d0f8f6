using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;

namespace Kestry.Vellox.Characters;

/// <summary>A tap on a character has the child play it: the nearest one, if there are several behind each other.</summary>
public sealed class CharacterSwitcher : Component, ITouchable
{
    [Authored] private Component? _characterBehaviour = null;
    private TouchableComponent? _touchable;
    private bool _isTouchable;

    /// <summary>As long as somebody holds a lock it waits for the end of that.</summary>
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
        if (CoreServices.Get<ICharactersService>() is { } characters) characters.ActiveCharacter = (ICharacter)_characterBehaviour!;
        return true;
    }

    public void OnTouchMoved(TouchEvent touch) { }
    public void OnTouchEnded(TouchEvent touch) { }
}
