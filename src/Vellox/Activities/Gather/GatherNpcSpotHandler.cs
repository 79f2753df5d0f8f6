using System.Globalization;
using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Activities.Gather;

/// <summary>The spot of an NPC that wants many items of one kind.</summary>
/// <remarks>Shows the item and the number, and counts the items when the player brings them.</remarks>
public sealed class GatherNpcSpotHandler : ActivityMissionNPCSpotHandler
{
    private const float SecondsToIcon = 0.5f, SecondsToHide = 4;

    private GatherActivityMarkerVisuals? _markerVisuals;

    private Action? _onIntroPrepared;

    /// <summary>Raised when the NPC and the item are known.</summary>
    /// <remarks>A handler that subscribes twice is called only once.</remarks>
    public event Action? OnIntroPrepared
    {
        add => _onIntroPrepared = _onIntroPrepared - value + value;
        remove => _onIntroPrepared -= value;
    }

    public GatherActivityManager? ActivityManager { private get; set; }
    public Texture? ItemIcon { get; set; }
    /// <summary>Template of the items that the NPC wants.</summary>
    public GatherItemController? AssociatedItem { get; set; }
    public GatherThemeData ThemeData { get; set; } = null!;

    protected override float CollidedToStartDelayTime => 1;
    protected override float CollidedToCompleteDelayTime => 1;
    /// <summary>With a time limit, the items belong to the NPC and are flying away.</summary>
    /// <remarks>Without one, the NPC has lost nothing, and only wants some items.</remarks>
    public override bool HasLostSomething => ThemeData.IsTimed;
    protected override bool ShowMarkerOnActivated => true;

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        _onIntroPrepared = null;
    }

    protected override void PrepareIntro()
    {
        SetVoiceover(IntroSequence, SpeakerVoice.Intro, ThemeData.ItemIntroVoiceOver);
        After(SecondsToIcon, () =>
        {
            _markerVisuals = NPCSpot?.Marker?.Get<GatherActivityMarkerVisuals>();
            if (_markerVisuals == null || ItemIcon == null) return;
            _markerVisuals.ChangeIcon(ItemIcon);
            if (ActivityManager is not { } mission) return;
            int number = ThemeData.IsTimed ? (int)ThemeData.TimeDuration : mission.Goal;
            _markerVisuals.SetIconAnchorRight(ThemeData.IsTimed, number);
        });
        Guard.Raise(_onIntroPrepared);
    }

    protected override void OnIntroSequenceCompleted()
    {
        base.OnIntroSequenceCompleted();
        if (_markerVisuals != null) _markerVisuals.SetIconAnchorCenter();
    }

    /// <summary>
    /// Provides the values for the animation in which icons of the gathered items fly from the counter to the NPC.
    /// </summary>
    protected override void OnMissionCompleted(bool isMarkerActive)
    {
        var assets = CoreServices.Get<IGatherService>()?.AssetHelper;
        if (CoreServices.Get<Kestry.UI.IUIService>() is UI.UIService service && assets?.GatherUI is { } counter)
        {
            int count = ActivityManager?.CollectedCount ?? 0;
            service.SetGatherOutroValues(count, counter.Icon, counter.CurrentAmountText, assets.GatherTallySFX);
        }
        base.OnMissionCompleted(true);
    }

    protected override void PrepareOutro()
    {
        int tier = ThemeData.IsTimed ? ThemeData.TierOf(ActivityManager?.CollectedCount ?? 0) : 1;
        var voiceover = tier switch
        {
            3 => ThemeData.Tier3OutroVoiceover,
            2 => ThemeData.Tier2OutroVoiceover,
            _ => ThemeData.ItemOutroVoiceOver
        };
        SetVoiceover(OutroSequence, SpeakerVoice.Outro, voiceover);
        CoreServices.Get<IAudioService>()?.StopLoopingAudio(fadeOut: true);
        SetVisuals(true, false);
        After(SecondsToHide, () => SetVisuals(false, false));
    }

    private void SetVoiceover(
        Cutscenes.SequenceHandler? sequence, string description, Voiceovers.AddressableVoiceover? voiceover)
    {
        if (sequence is null) return;
        var spoken = voiceover == null ? null : SpeakerVoice.FindVoiceover(NPCSpot, voiceover.ResourceName);
        sequence.SetVoiceover(description, spoken);
    }

    public override void ResetSpot()
    {
        base.ResetSpot();
        if (_markerVisuals == null) return;
        _markerVisuals.ResetIcon();
        _markerVisuals.SetIconAnchorCenter();
    }
}

/// <summary>
/// A marker with space for a number beside its icon: the number of items, or the time limit in seconds.
/// </summary>
public sealed class GatherActivityMarkerVisuals : MarkerVisuals
{
    [Authored] private Transform? _centerIconAnchor = null, _rightIconAnchor = null;
    [Authored] private TextMesh? _amountText = null;
    /// <summary>Clock symbol for the time limit.</summary>
    [Authored] private SceneObject? _timer = null;
    [Authored] private TextMesh? _timerText = null;

    protected override void OnEnabled()
    {
        base.OnEnabled();
        SetIconAnchorCenter();
    }

    public void SetIconAnchorCenter()
    {
        _timer?.SetActive(false);
        _amountText?.Object.SetActive(false);
        ChangeIconAnchor(_centerIconAnchor);
    }

    public void SetIconAnchorRight(bool isTimed, int numberToDisplay)
    {
        var text = isTimed ? _timerText : _amountText;
        if (isTimed) _timer?.SetActive(true);
        else text?.Object.SetActive(true);
        text?.Value = numberToDisplay.ToString(CultureInfo.InvariantCulture);
        ChangeIconAnchor(_rightIconAnchor);
    }

    public void ChangeIconAnchor(Transform? newAnchor)
    {
        if (IconRenderer is not { } icon || newAnchor == null) return;
        icon.Transform.SetParent(newAnchor, keepWorld: false);
        icon.Transform.LocalPosition = Vector3.Zero;
        icon.Transform.LocalScale = Vector3.One;
    }
}
