using Kestry.Core;
using Kestry.TouchInput;

namespace Kestry.Characters;

public interface ICharacterSwitcher
{
    void ActivateTouching();
    void DeactivateTouching();
}

/// <summary>A short tap on its character makes that the active one; a finger that stays may mean something else.</summary>
public sealed class CharacterSwitcher : Component, ICharacterSwitcher, ITouchable
{
    private const float LongestTap = 0.25f;

    /// <summary>Otherwise the character on the same object.</summary>
    [Authored] private CharacterBehaviour? _characterBehaviour = null;
    /// <summary>Content may name one, but all friends have the same turn.</summary>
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
        if (Clock.UnscaledTime - _touchStartTime < LongestTap) SwitchTo(_characterBehaviour, this);
    }

    internal static void SwitchTo(CharacterBehaviour? character, Component carrier)
    {
        if (CoreServices.Get<ICharactersService>() is { } characters) characters.ActiveCharacter = character != null ? character : carrier.Get<ICharacter>();
    }
}

/// <summary>The first touch on its character makes that the active one.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class InstantCharacterSwitcher : Component, ICharacterSwitcher, ITouchable
{
    /// <summary>Otherwise the character on the same object.</summary>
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
