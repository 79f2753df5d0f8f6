using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Props;

/// <summary>Makes an NPC laugh and greet the player character again when the player taps it.</summary>
/// <remarks>
/// During a mission, NPCs don't greet, so the player hears what to do instead.
/// While the player character is further away, the touch reaches the ground instead. The character then walks to the
/// NPC, which greets it.
/// </remarks>
public sealed class TownsfolkTouch : TouchableProp
{
    private const float MaxDistance = 2.5f;                 // metres between the player character and the NPC

    private NonPlayableTrotling? _npc;

    protected override void OnWake() => _npc = Object.InParents<NonPlayableTrotling>();

    /// <summary>The model belongs to the NPC, not to this object.</summary>
    protected override bool IsTouched(TouchEvent touch) => !this.IsOccludedAt(touch);

    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (_npc is not { } npc || CharacterUtilities.ActiveCharacter?.SceneObject is not { } character) return false;
        if (Vector3.Distance(character.Transform.Position, npc.Transform.Position) > MaxDistance) return false;
        if (!base.OnTouchBegan(touch)) return false;
        // A character that is passing by would otherwise walk on, for example through an exit.
        if (CharacterUtilities.ActiveNavigator is { IsControllable: true } navigator) navigator.Stop();
        npc.Get<CharacterAnimator>()?.MainAnimator?.PlayGesture(IdleGesture.Giggle);
        // While the controls are locked, somebody is already speaking about the mission.
        var mission = CoreServices.Get<IActivitiesService>()?.ActiveMission as IActivityMission;
        if (mission is not null && !CharacterUtilities.IsControlsLocked) mission.SayWhatToDo();
        else npc.Interact();
        return true;
    }
}
