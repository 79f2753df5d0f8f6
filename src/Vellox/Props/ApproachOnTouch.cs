using Kestry.TouchInput;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Props;

/// <summary>
/// A touch on a sign means what the sign stands for, and a touch on somebody who asks for something sends the friend there. Belongs to the
/// <see cref="IApproachTarget"/> above it.
/// </summary>
public sealed class ApproachOnTouch : Prop
{
    [Authored] private TouchPriority _touchPriority = TouchPriority.High;
    /// <summary>Off, whoever pulls means it, too.</summary>
    [Authored] private bool _isWalkTarget = true;
    /// <summary>Seconds; a finger that stays longer, or moves away, leads her on, as everywhere on the ground.</summary>
    [Authored] private float? _tapTimeout = null;

    private TouchableComponent? _touchable;
    private IApproachTarget? _inviter;

    private TouchableComponent Touchable => _touchable ??= new(this, swallowsTouches: true) { TouchHandler = { IsWalkTarget = _isWalkTarget, TapTimeout = _tapTimeout } };

    protected override void OnEnabled()
    {
        _inviter = Object.InParents<IApproachTarget>();
        Register(Touchable, _touchPriority);
    }

    protected override void OnDisabled() => Unregister(Touchable);

    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (!StageVisibility.IsStageVisible || _inviter?.Goal is not { } goal || IsInTheWorld && (this.IsOccludedAt(touch) || this.IsBehindCarryableProp(touch))) return false;
        if (!IsInTheWorld && _inviter.CallCharacter()) return base.OnTouchBegan(touch);
        if (FindThing(goal) is { } thing)
        {
            thing.OnTouchBegan(default);
            thing.OnTouchEnded(default);
        }
        else if (CharacterUtilities.ActiveNavigator is not { } friend
            || !Navigation.Nearest(goal.Position, float.PositiveInfinity, Navigation.AllAreas, out var ground) || !friend.SetDestination(ground.Point, overrideControlLock: false)) return false;
        _inviter.BeginApproach();
        return base.OnTouchBegan(touch);
    }

    /// <summary>What floats over the friend whom the child plays means her.</summary>
    private static Prop? FindThing(Transform goal) =>
        CharacterUtilities.ActiveCharacter?.SceneObject is { } friend && goal.IsChildOf(friend.Transform) ? friend.InChildren<PlayerCharacterTouch>() : goal.Object.InParents<Prop>();

    /// <summary>Signs lie flat on the screen, before everything.</summary>
    private bool IsInTheWorld => Colliders.Length > 0;
}
