using Kestry.Vellox.Markers;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Activities.TreasureHunt;

/// <summary>Has what the hunts of a place share, and makes their spots and marks.</summary>
public sealed class TreasureHuntAssetHelper() : QuestAssets<TreasureHuntAssetData>("Quests/TreasureHunts")
{
    private readonly Dictionary<string, VoiceoverResource> _voiceoverResources = [];
    private TreasureHuntNpcSpotHandler? _hotspot;
    private MarkerTarget? _markerTarget;

    public override bool IsDoneLoading => _hotspot != null && _markerTarget != null;
    /// <summary>Over the friend who searches, whatever that is.</summary>
    public MarkerTarget? MarkerTargetSearch { get => field == null ? null : field; private set; }
    public AssetReference? TrotlingReference => AssetData?.TrotlingReference;
    public AudioClip? ItemFoundSFX => AssetData?.ItemFoundSFX;
    public AudioClip? TreasureHuntMusicLoop => AssetData?.TreasureHuntMusicLoop;

    protected override void Load(TreasureHuntAssetData data)
    {
        foreach (var line in data.Voiceovers)
            if (line != null) _voiceoverResources[line.ResourceName] = line;
        WhenLoaded<MarkerTarget>(data.MarkerTargetReference?.Load<SceneObject>(), found => _markerTarget = found);
        WhenLoaded<TreasureHuntNpcSpotHandler>(data.HotspotReference?.Load<SceneObject>(), found => _hotspot = found);
        WhenLoaded<MarkerTarget>(data.MarkerTargetSearchReference?.Instantiate(), found => MarkerTargetSearch = found);
    }

    public TreasureHuntNpcSpotHandler? CreateNPCSpot() => _hotspot == null ? null : Objects.Copy(_hotspot);
    public MarkerTarget? CreateMarkerTarget() => _markerTarget == null ? null : Objects.Copy(_markerTarget);

    public void PlayVoiceOver(string voiceoverName)
    {
        if (_voiceoverResources.TryGetValue(voiceoverName, out var line)) VoiceoverManager.Instance.Play(line);
    }
}
