using System.Collections;
using Kestry.TouchInput;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Activities.TreasureHunt;

/// <summary>
/// Receives taps on a lost item before its owner has asked for it. A tap sends the player character to the owner.
/// </summary>
/// <remarks>
/// The character only leaves a second later. It stays if the player touches anything else until then, or drums on the
/// item.
/// </remarks>
public sealed class LostItemTouch : TouchableProp
{
    /// <summary>Seconds between the last tap and the departure of the character.</summary>
    private const float Delay = 1;
    /// <summary>Taps without a pause. Children who only drum on the item for fun tap more often.</summary>
    private const int MaxTaps = 5;

    protected override void OnEnabled()
    {
        base.OnEnabled();
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.OnTouchBegan += Stay;
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.OnTouchBegan -= Stay;
        // The player may have tapped the item while the NPC was asking for it.
        StopAllTasks();
    }

    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (!base.OnTouchBegan(touch)) return false;
        if (touch.TapCount <= MaxTaps) StartTask(GoToOwner());
        return true;
    }

    /// <summary>Called for each new touch on the screen, before the touched object receives it.</summary>
    private void Stay(TouchEvent touch) => StopAllTasks();

    private IEnumerator GoToOwner()
    {
        yield return Wait.Seconds(Delay);
        // If a finger has stayed on the screen, the character follows it.
        if (!Input.IsTouched) FindOwner()?.OnTouchBegan(default);
    }

    /// <summary>
    /// Returns the component that receives touches on the owner. Null while another mission is running.
    /// </summary>
    private ApproachOnTouch? FindOwner()
    {
        var item = Get<TreasureItemController>();
        var spots = Objects.FindActive<TreasureHuntNpcSpotHandler>();
        return Array.Find(spots, spot => spot.AssociatedItem == item)?.NPCSpot?.Object.InChildren<ApproachOnTouch>();
    }
}
