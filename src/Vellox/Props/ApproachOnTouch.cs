using Kestry.TouchInput;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Props;

/// <summary>Sends the player character to a marker or a quest giver when the player touches it.</summary>
/// <remarks>
/// The character walks to the destination of the <see cref="IApproachTarget"/> on this object or on one of its parents.
/// If this destination is part of a prop, that prop handles the touch instead.
/// </remarks>
public sealed class ApproachOnTouch : Prop
{
    [Authored] private TouchPriority _touchPriority = TouchPriority.High;
    /// <summary>The touches that this object keeps. During all others, the character follows the finger.</summary>
    [Authored] private KeptTouches _keeps = KeptTouches.TapsToWalk;

    private TouchableComponent? _touchable;
    private IApproachTarget? _approachTarget;

    private TouchableComponent Touchable =>
        _touchable ??= new(this, swallowsTouches: true) { TouchHandler = { Keeps = _keeps } };

    protected override void OnEnabled()
    {
        _approachTarget = Object.InParents<IApproachTarget>();
        Register(Touchable, _touchPriority);
    }

    protected override void OnDisabled() => Unregister(Touchable);

    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (!StageVisibility.IsStageVisible || _approachTarget?.Goal is not { } goal) return false;
        if (IsInWorld && (this.IsOccludedAt(touch) || this.IsBehindCarryableProp(touch))) return false;
        // Children who drum on a toy must not leave the location because one tap hits the marker of an exit.
        if (!IsInWorld && TouchManager.Instance.TryIgnoreStrayTap(touch)) return true;
        if (!IsInWorld && _approachTarget.CallCharacter()) return base.OnTouchBegan(touch);
        if (FindProp(goal) is { } prop)
        {
            prop.OnTouchBegan(default);
            prop.OnTouchEnded(default);
        }
        else if (!TryWalkTo(goal.Position)) return false;
        _approachTarget.BeginApproach();
        return base.OnTouchBegan(touch);
    }

    /// <summary>Returns the prop that contains the destination, or null. Ignores disabled props.</summary>
    /// <remarks>
    /// If the destination is on the player character, returns the <see cref="PlayerCharacterTouch"/> of the character.
    /// </remarks>
    private static Prop? FindProp(Transform goal)
    {
        var character = CharacterUtilities.ActiveCharacter?.SceneObject;
        if (character is not null && goal.IsChildOf(character.Transform))
            return character.InChildren<PlayerCharacterTouch>();
        return goal.Object.InParents<Prop>() is { Enabled: true } prop ? prop : null;
    }

    private static bool TryWalkTo(Vector3 goal)
    {
        if (CharacterUtilities.ActiveNavigator is not { } character) return false;
        return Navigation.Nearest(goal, float.PositiveInfinity, Navigation.AllAreas, out var ground)
            && character.SetDestination(ground.Point, overrideControlLock: false);
    }

    /// <summary>False for markers, which have no colliders and are drawn in front of everything else.</summary>
    private bool IsInWorld => Colliders.Length > 0;
}
