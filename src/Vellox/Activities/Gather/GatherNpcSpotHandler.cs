using System.Globalization;
using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Activities.Gather;

/// <summary>Somebody who wants many of a kind: says of what, shows how many, and counts them when they are brought.</summary>
public sealed class GatherNpcSpotHandler : ActivityMissionNPCSpotHandler
{
    private const float SecondsToPicture = 0.5f, SecondsToGo = 4;

    private GatherActivityMarkerVisuals? _markerVisuals;

    private Action? _onIntroPrepared;

    /// <summary>Who speaks is known, and of what. Whoever listens twice hears of it once.</summary>
    public event Action? OnIntroPrepared
    {
        add => _onIntroPrepared = _onIntroPrepared - value + value;
        remove => _onIntroPrepared -= value;
    }

    public GatherActivityManager? ActivityManager { private get; set; }
    public Texture? ItemIcon { get; set; }
    /// <summary>What is wanted.</summary>
    public GatherItemController? AssociatedItem { get; set; }
    public GatherThemeData ThemeData { get; set; } = null!;

    protected override float CollidedToStartDelayTime => 1;
    protected override float CollidedToCompleteDelayTime => 1;
    protected override bool ShowMarkerOnActivated => true;

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        _onIntroPrepared = null;
    }

    protected override void PrepareIntro()
    {
        Say(IntroSequence, SpeakerVoice.Intro, ThemeData.ItemIntroVoiceOver);
        After(SecondsToPicture, () =>
        {
            _markerVisuals = NPCSpot?.Marker?.Get<GatherActivityMarkerVisuals>();
            if (_markerVisuals == null || ItemIcon == null) return;
            _markerVisuals.ChangeIcon(ItemIcon);
            if (ActivityManager is { } mission) _markerVisuals.SetIconAnchorRight(ThemeData.IsTimed, ThemeData.IsTimed ? (int)ThemeData.TimeDuration : mission.Goal);
        });
        Guard.Raise(_onIntroPrepared);
    }

    protected override void OnIntroSequenceCompleted()
    {
        base.OnIntroSequenceCompleted();
        if (_markerVisuals != null) _markerVisuals.SetIconAnchorCenter();
    }

    /// <summary>What was gathered flies from its counter to whoever wanted it.</summary>
    protected override void OnMissionCompleted(bool isMarkerActive)
    {
        var assets = CoreServices.Get<IGatherService>()?.AssetHelper;
        if (CoreServices.Get<Kestry.UI.IUIService>() is UI.UIService service && assets?.GatherUI is { } counter)
            service.SetGatherOutroValues(ActivityManager?.CollectedCount ?? 0, counter.Icon, counter.CurrentAmountText, assets.GatherTallySFX);
        base.OnMissionCompleted(true);
    }

    protected override void PrepareOutro()
    {
        int tier = ThemeData.IsTimed ? ThemeData.TierOf(ActivityManager?.CollectedCount ?? 0) : 1;
        Say(OutroSequence, SpeakerVoice.Outro, tier == 3 ? ThemeData.Tier3OutroVoiceover : tier == 2 ? ThemeData.Tier2OutroVoiceover : ThemeData.ItemOutroVoiceOver);
        CoreServices.Get<IAudioService>()?.StopLoopingAudio(fadeOut: true);
        SetVisuals(true, false);
        After(SecondsToGo, () => SetVisuals(false, false));
    }

    private void Say(Cutscenes.SequenceHandler? scene, string description, Voiceovers.AddressableVoiceover? line) =>
        scene?.SetVoiceover(description, line == null ? null : SpeakerVoice.LineOf(NPCSpot, line.ResourceName));

    public override void ResetSpot()
    {
        base.ResetSpot();
        if (_markerVisuals == null) return;
        _markerVisuals.ResetIcon();
        _markerVisuals.SetIconAnchorCenter();
    }
}

/// <summary>A mark with room for a number beside its icon: how many are wanted, or how many seconds there are.</summary>
public sealed class GatherActivityMarkerVisuals : MarkerVisuals
{
    [Authored] private Transform? _centerIconAnchor = null, _rightIconAnchor = null;
    [Authored] private TextMesh? _amountText = null;
    /// <summary>A small clock.</summary>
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
