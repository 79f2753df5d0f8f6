using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Activities.TreasureHunt;

/// <summary>Somebody who has lost something: names it, shows its picture, and takes it back.</summary>
public sealed class TreasureHuntNpcSpotHandler : ActivityMissionNPCSpotHandler
{
    private const float SecondsToPicture = 0.5f, SecondsToTake = 0.5f, SecondsToGo = 1.5f;

    /// <summary>Where the thing is held on its way back.</summary>
    [Authored] private Transform? _huntObjectMover = null;
    private MarkerVisuals? _markerVisuals;

    public Texture? ItemIcon { get; set; }
    /// <summary>The name of the mare's line.</summary>
    public string ItemIntroVoiceover { get; set; } = "";
    public TreasureItemController? AssociatedItem { get; set; }

    protected override float CollidedToStartDelayTime => 1;
    protected override float CollidedToCompleteDelayTime => 1;
    protected override bool ShowMarkerOnActivated => true;

    protected override void PrepareIntro()
    {
        IntroSequence?.SetVoiceover(SpeakerVoice.Intro, SpeakerVoice.LineOf(NPCSpot, ItemIntroVoiceover));
        After(SecondsToPicture, () =>
        {
            _markerVisuals = NPCSpot?.Marker?.Get<MarkerVisuals>();
            if (_markerVisuals != null) _markerVisuals.ChangeIcon(ItemIcon);
        });
    }

    protected override void PrepareOutro()
    {
        CoreServices.Get<IAudioService>()?.StopLoopingAudio(fadeOut: true);
        SetVisuals(true, false);
        OutroSequence?.ChooseRandomVoiceoverClipByVariant(SpeakerVoice.Outro, SpeakerVoice.MarkOf(NPCSpot));
        After(SecondsToTake, () =>
        {
            if (AssociatedItem != null && _huntObjectMover != null) AssociatedItem.GiveTo(_huntObjectMover);
        });
        After(SecondsToGo, () => SetVisuals(false, false));
    }

    public override void ResetSpot()
    {
        base.ResetSpot();
        if (_markerVisuals != null) _markerVisuals.ResetIcon();
        SetVisuals(false, true);
    }
}
