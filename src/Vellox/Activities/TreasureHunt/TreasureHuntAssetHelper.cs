using Kestry.Vellox.Markers;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Activities.TreasureHunt;

/// <summary>Loads what the hunts of a place share, and makes their spots and marks.</summary>
public sealed class TreasureHuntAssetHelper : IDisposable
{
    private const string AssetDataPath = "Quests/TreasureHunts";

    private readonly Handle<TreasureHuntAssetData> _assetDataHandle;
    private readonly List<Handle<SceneObject>> _handles = [];
    private readonly Dictionary<string, VoiceoverResource> _voiceoverResources = [];
    private TreasureHuntAssetData? _assetData;
    private TreasureHuntNpcSpotHandler? _hotspot;
    private MarkerTarget? _markerTarget;

    public event Action? AssetsLoaded;

    public TreasureHuntAssetHelper()
    {
        _assetDataHandle = Content.Load<TreasureHuntAssetData>(AssetDataPath);
        _assetDataHandle.WhenLoaded(OnAssetDataLoaded);
    }

    public bool IsDoneLoading => _hotspot != null && _markerTarget != null;
    /// <summary>Over the friend who searches, whatever that is.</summary>
    public MarkerTarget? MarkerTargetSearch { get; private set; }
    public AssetReference? TrotlingReference => _assetData?.TrotlingReference;
    public AudioClip? ItemFoundSFX => _assetData?.ItemFoundSFX;
    public AudioClip? TreasureHuntMusicLoop => _assetData?.TreasureHuntMusicLoop;

    private void OnAssetDataLoaded(TreasureHuntAssetData data)
    {
        _assetData = data;
        foreach (var line in data.Voiceovers)
            if (line != null) _voiceoverResources[line.ResourceName] = line;
        Take<MarkerTarget>(data.MarkerTargetReference?.Load<SceneObject>(), found => _markerTarget = found);
        Take<TreasureHuntNpcSpotHandler>(data.HotspotReference?.Load<SceneObject>(), found => _hotspot = found);
        Take<MarkerTarget>(data.MarkerTargetSearchReference?.Instantiate(), found => MarkerTargetSearch = found);
    }

    private void Take<T>(Handle<SceneObject>? handle, Action<T?> use) where T : class
    {
        if (handle is null) return;
        _handles.Add(handle);
        handle.WhenDone<T>(found =>
        {
            bool wasDone = IsDoneLoading;
            use(found);
            if (IsDoneLoading && !wasDone) AssetsLoaded?.Invoke();
        });
    }

    public TreasureHuntNpcSpotHandler? CreateNPCSpot() => _hotspot == null ? null : Objects.Copy(_hotspot);
    public MarkerTarget? CreateMarkerTarget() => _markerTarget == null ? null : Objects.Copy(_markerTarget);

    public void PlayVoiceOver(string voiceoverName)
    {
        if (_voiceoverResources.TryGetValue(voiceoverName, out var line)) VoiceoverManager.Instance.Play(line);
    }

    public void Dispose()
    {
        foreach (var handle in _handles) handle.Release();
        _assetDataHandle.Release();
        (_assetData, _hotspot, _markerTarget, MarkerTargetSearch) = (null, null, null, null);
    }
}
