using Kestry.Vellox.Markers;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Activities.TreasureHunt;

/// <summary>Loads the assets that all treasure hunts share.</summary>
/// <remarks>For each hunt, creates a marker and the spot where the player character meets the NPC.</remarks>
public sealed class TreasureHuntAssetHelper() : QuestAssets<TreasureHuntAssetData>("Quests/TreasureHunts")
{
    private readonly Dictionary<string, VoiceoverResource> _voiceoverResources = [];
    private TreasureHuntNpcSpotHandler? _hotspot;
    private MarkerTarget? _markerTarget;

    public override bool IsDoneLoading => _hotspot != null && _markerTarget != null;
    /// <summary>Marker above the player character during a search. It is the same for all items.</summary>
    public MarkerTarget? MarkerTargetSearch { get => field.OrNull(); private set; }
    public AssetReference? TrotlingReference => AssetData?.TrotlingReference;
    public AudioClip? ItemFoundSFX => AssetData?.ItemFoundSFX;
    public AudioClip? TreasureHuntMusicLoop => AssetData?.TreasureHuntMusicLoop;

    protected override void Load(TreasureHuntAssetData data)
    {
        foreach (var voiceover in data.Voiceovers)
            if (voiceover != null) _voiceoverResources[voiceover.ResourceName] = voiceover;
        WhenLoaded<MarkerTarget>(data.MarkerTargetReference?.Load<SceneObject>(), marker => _markerTarget = marker);
        WhenLoaded<TreasureHuntNpcSpotHandler>(data.HotspotReference?.Load<SceneObject>(), spot => _hotspot = spot);
        var searchMarker = data.MarkerTargetSearchReference?.Instantiate();
        WhenLoaded<MarkerTarget>(searchMarker, marker => MarkerTargetSearch = marker);
    }

    public TreasureHuntNpcSpotHandler? CreateNPCSpot() => _hotspot == null ? null : Objects.Copy(_hotspot);
    public MarkerTarget? CreateMarkerTarget() => _markerTarget == null ? null : Objects.Copy(_markerTarget);

    public void PlayVoiceOver(string voiceoverName)
    {
        if (_voiceoverResources.TryGetValue(voiceoverName, out var voiceover))
            VoiceoverManager.Instance.Play(voiceover);
    }
}
