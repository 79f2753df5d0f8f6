using Kestry.Tagging;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Stages;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Activities.Gather;

/// <summary>Loads the assets that all gather missions share, such as the item counter and the clock.</summary>
/// <remarks>For each mission, creates a marker and the spot where the player character meets the NPC.</remarks>
public sealed class GatherAssetHelper() : QuestAssets<GatherAssetData>("Quests/Gathering")
{
    private readonly TaggedGameObjectLocator _gameObjectLocator = new();
    private GatherNpcSpotHandler? _hotspotHandlerPrefab;
    private MarkerTarget? _markerTarget;
    private bool _isPlayerTimerMarkerInstantiated;

    public override bool IsDoneLoading =>
        _hotspotHandlerPrefab != null && _markerTarget != null && GatherUI is not null;
    /// <summary>The item counter. Also null if it has been destroyed.</summary>
    public GatherUI? GatherUI { get => field.OrNull(); private set; }
    /// <summary>Marker above the player character during a mission with a time limit.</summary>
    public MarkerTarget? PlayerTimerMarkerTarget { get => field.OrNull(); private set; }
    public AssetReference? TrotlingPrefabReference => AssetData?.TrotlingPrefabReference;
    public VoiceoverResource? GatherStartVoiceover => AssetData?.GatherStartVoiceover;
    public VoiceoverResource? CompletionVoiceover => AssetData?.CompletionVoiceover;
    public VoiceoverResource? NotEnoughVoiceover => AssetData?.NotEnoughVoiceover;
    public VoiceoverResource? ReturnVoiceover => AssetData?.ReturnVoiceover;
    public AudioClip? GatheringMusicLoop => AssetData?.GatheringMusicLoop;
    public AudioClip? ItemFoundSFX => AssetData?.ItemFoundSFX;
    public AudioClip? ClockAppearsSFX => AssetData?.ClockAppearsSFX;
    public AudioClip? ClockLoopSFX => AssetData?.ClockLoopSFX;
    public AudioClip? ThreeSecondLeftSFX => AssetData?.ThreeSecondLeftSFX;
    public AudioClip? OutofTimeSFX => AssetData?.OutofTimeSFX;
    public AudioClip? ClockOutSFX => AssetData?.ClockOutSFX;
    public AudioClip? GatherTallySFX => AssetData?.GatherTallySFX;

    protected override void Load(GatherAssetData data)
    {
        WhenLoaded<MarkerTarget>(data.MarkerTargetReference?.Load<SceneObject>(), marker => _markerTarget = marker);
        var spotTemplate = data.HotspotReference?.Load<SceneObject>();
        WhenLoaded<GatherNpcSpotHandler>(spotTemplate, spot => _hotspotHandlerPrefab = spot);
        if (_gameObjectLocator.GetNearest(AdventureStageTags.AdventureUI, Vector3.Zero) is not { } uiRoot)
        {
            Log.Error("No object tagged AdventureUI in this stage, gather missions are disabled");
            return;
        }
        WhenLoaded<GatherUI>(data.UIPrefab?.Instantiate(uiRoot.Transform), component =>
        {
            GatherUI = component;
            component?.Hide(snap: true);
        });
    }

    public GatherNpcSpotHandler? CreateNPCSpot() =>
        _hotspotHandlerPrefab == null ? null : Objects.Copy(_hotspotHandlerPrefab);
    public MarkerTarget? CreateMarkerTarget() => _markerTarget == null ? null : Objects.Copy(_markerTarget);

    public GatherThemeData? GetItem(string key) => AssetData?.ThemeDatas.FirstOrDefault(theme => theme.ItemKey == key);

    public void TryCreatePlayerTimerMarker()
    {
        if (_isPlayerTimerMarkerInstantiated) return;
        _isPlayerTimerMarkerInstantiated = true;
        var timer = AssetData?.PlayerTimerReference?.Instantiate();
        WhenLoaded<MarkerTarget>(timer, marker => PlayerTimerMarkerTarget = marker);
    }
}

/// <summary>Loads the item that the player has to gather, and its icon.</summary>
/// <remarks>The mission places copies of this item in the stage.</remarks>
public sealed class GatherItemDataLoader(GatherThemeData data)
    : QuestItemLoader<GatherItemController>(data.ItemPrefab!.Load<SceneObject>(), data.ItemIconTexture);
