using Kestry.TouchInput;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Props;

/// <summary>
/// Sends the player character to a marker or a quest giver when the player touches it. The <see cref="IApproachTarget"/> on this object or on one of its
/// parents provides the destination. If the destination is part of a prop, the touch is forwarded to that prop instead.
/// </summary>
public sealed class ApproachOnTouch : Prop
{
    [Authored] private TouchPriority _touchPriority = TouchPriority.High;
    /// <summary>
    /// Determines what happens when a finger touches this object and is then dragged away. If true, the player character follows the finger, like after a touch
    /// on the ground. If false, the character only follows the finger if <see cref="_tapTimeout"/> is set.
    /// </summary>
    [Authored] private bool _isWalkTarget = true;
    /// <summary>
    /// Maximum duration of a tap in seconds. After that, or if the finger is dragged away, the touch leads the player character around, as if it had begun on
    /// the ground. Null for no limit. Not used if <see cref="_isWalkTarget"/> is true.
    /// </summary>
    [Authored] private float? _tapTimeout = null;

    private TouchableComponent? _touchable;
    private IApproachTarget? _approachTarget;

    private TouchableComponent Touchable => _touchable ??= new(this, swallowsTouches: true) { TouchHandler = { IsWalkTarget = _isWalkTarget, TapTimeout = _tapTimeout } };

    protected override void OnEnabled()
    {
        _approachTarget = Object.InParents<IApproachTarget>();
        Register(Touchable, _touchPriority);
    }

    protected override void OnDisabled() => Unregister(Touchable);

    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (!StageVisibility.IsStageVisible || _approachTarget?.Goal is not { } goal || IsInWorld && (this.IsOccludedAt(touch) || this.IsBehindCarryableProp(touch))) return false;
        if (!IsInWorld && _approachTarget.CallCharacter()) return base.OnTouchBegan(touch);
        if (FindProp(goal) is { } prop)
        {
            prop.OnTouchBegan(default);
            prop.OnTouchEnded(default);
        }
        else if (CharacterUtilities.ActiveNavigator is not { } character
            || !Navigation.Nearest(goal.Position, float.PositiveInfinity, Navigation.AllAreas, out var ground) || !character.SetDestination(ground.Point, overrideControlLock: false)) return false;
        _approachTarget.BeginApproach();
        return base.OnTouchBegan(touch);
    }

    /// <summary>
    /// Returns the prop that contains the destination, or null. If the destination is attached to the player character, returns the component that handles
    /// touches on the character.
    /// </summary>
    private static Prop? FindProp(Transform goal) =>
        CharacterUtilities.ActiveCharacter?.SceneObject is { } character && goal.IsChildOf(character.Transform) ? character.InChildren<PlayerCharacterTouch>() : goal.Object.InParents<Prop>();

    /// <summary>False for markers, which have no colliders and are drawn in front of everything else.</summary>
    private bool IsInWorld => Colliders.Length > 0;
}
