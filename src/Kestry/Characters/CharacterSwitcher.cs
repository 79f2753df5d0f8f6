using Kestry.Core;
using Kestry.TouchInput;

namespace Kestry.Characters;

public interface ICharacterSwitcher
{
    void ActivateTouching();
    void DeactivateTouching();
}

/// <summary>Activates its character after a short tap on it. A longer touch may have another purpose.</summary>
public sealed class CharacterSwitcher : Component, ICharacterSwitcher, ITouchable
{
    private const float MaxTapSeconds = 0.25f;

    /// <summary>If not authored, the character on the same object is used.</summary>
    [Authored] private CharacterBehaviour? _characterBehaviour = null;
    /// <summary>Exists for content that sets a priority.</summary>
    /// <remarks>The value is ignored, because all characters have the same priority.</remarks>
    [Authored] internal TouchPriority _priority = TouchPriority.High;
    private TouchableComponent? _touchable;
    private double _touchStartTime;

    protected override void OnWake()
    {
        _touchable = new(this, swallowsTouches: true);
        ActivateTouching();
    }

    protected override void OnDestroyed()
    {
        DeactivateTouching();
        _touchable = null;
    }

    public void ActivateTouching() => _touchable?.RegisterTouchComponent(TouchPriority.High);
    public void DeactivateTouching() => _touchable?.UnregisterTouchComponent();

    public bool OnTouchBegan(TouchEvent touch)
    {
        _touchStartTime = Clock.UnscaledTime;
        return true;
    }

    public void OnTouchMoved(TouchEvent touch) { }

    public void OnTouchEnded(TouchEvent touch)
    {
        if (Clock.UnscaledTime - _touchStartTime < MaxTapSeconds) SwitchTo(_characterBehaviour, this);
    }

    internal static void SwitchTo(CharacterBehaviour? character, Component component)
    {
        if (CoreServices.Get<ICharactersService>() is { } characters)
            characters.ActiveCharacter = character != null ? character : component.Get<ICharacter>();
    }
}

/// <summary>Makes a character the active one as soon as the player touches the object with this component.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class InstantCharacterSwitcher : Component, ICharacterSwitcher, ITouchable
{
    /// <summary>If not authored, the character on the same object is used.</summary>
    [Authored] private CharacterBehaviour? _characterBehaviour = null;
    private TouchableComponent? _touchable;

    protected override void OnWake() => _touchable = new(this, swallowsTouches: false);
    protected override void OnEnabled() => ActivateTouching();
    protected override void OnDisabled() => DeactivateTouching();
    protected override void OnDestroyed() => _touchable = null;

    public void ActivateTouching() => _touchable?.RegisterTouchComponent(TouchPriority.High);
    public void DeactivateTouching() => _touchable?.UnregisterTouchComponent();

    public bool OnTouchBegan(TouchEvent touch)
    {
        CharacterSwitcher.SwitchTo(_characterBehaviour, this);
        return true;
    }

    public void OnTouchMoved(TouchEvent touch) { }
    public void OnTouchEnded(TouchEvent touch) { }
}
