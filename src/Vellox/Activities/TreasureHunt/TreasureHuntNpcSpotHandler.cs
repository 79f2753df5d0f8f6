using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Activities.TreasureHunt;

/// <summary>
/// Controls the spot of an NPC that has lost an item. The NPC names the item there, its icon is shown, and the player
/// returns the item to the NPC.
/// </summary>
public sealed class TreasureHuntNpcSpotHandler : ActivityMissionNPCSpotHandler
{
    private const float SecondsToIcon = 0.5f, SecondsToReturnItem = 0.5f, SecondsToHide = 1.5f;

    /// <summary>Parent of the item while it moves back to the NPC.</summary>
    [Authored] private Transform? _huntObjectMover = null;
    private MarkerVisuals? _markerVisuals;

    public Texture? ItemIcon { get; set; }
    /// <summary>Name of the voiceover in which the NPC says what it has lost.</summary>
    /// <remarks>
    /// Always the name of the voiceover for mares, even if the NPC is a stallion. The name of the voiceover for
    /// stallions is derived from it.
    /// </remarks>
    public string ItemIntroVoiceover { get; set; } = "";
    public TreasureItemController? AssociatedItem { get; set; }

    protected override float CollidedToStartDelayTime => 1;
    protected override float CollidedToCompleteDelayTime => 1;
    public override bool HasLostSomething => true;
    protected override bool ShowMarkerOnActivated => true;

    protected override void PrepareIntro()
    {
        IntroSequence?.SetVoiceover(SpeakerVoice.Intro, SpeakerVoice.FindVoiceover(NPCSpot, ItemIntroVoiceover));
        After(SecondsToIcon, () =>
        {
            _markerVisuals = NPCSpot?.Marker?.Get<MarkerVisuals>();
            if (_markerVisuals != null) _markerVisuals.ChangeIcon(ItemIcon);
        });
    }

    protected override void PrepareOutro()
    {
        CoreServices.Get<IAudioService>()?.StopLoopingAudio(fadeOut: true);
        SetVisuals(true, false);
        OutroSequence?.ChooseRandomVoiceoverClipByVariant(SpeakerVoice.Outro, SpeakerVoice.GetVoiceID(NPCSpot));
        After(SecondsToReturnItem, () =>
        {
            if (AssociatedItem != null && _huntObjectMover != null) AssociatedItem.GiveTo(_huntObjectMover);
        });
        After(SecondsToHide, () => SetVisuals(false, false));
    }

    public override void ResetSpot()
    {
        base.ResetSpot();
        if (_markerVisuals != null) _markerVisuals.ResetIcon();
        SetVisuals(false, true);
    }
}
