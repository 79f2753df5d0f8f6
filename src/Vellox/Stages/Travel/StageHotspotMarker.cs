using Kestry.Vellox.Characters;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Stages;

/// <summary>
/// Marks an exit if the player has never visited its destination, or if there are new items at the destination.
/// </summary>
/// <remarks>
/// Arrows at the screen edge point to exits outside the screen. Only the most important exits get an arrow, because too
/// many would confuse a new player:
/// first the exits to new items, then the nearest ones.
/// </remarks>
public sealed class StageHotspotMarker : Component
{
    private const float SecondsBetweenUpdates = 0.5f;
    private const int MaxOffScreenMarkers = 2;
    /// <summary>
    /// Exits to new items, and exits that already have an arrow, count as nearer than they are: these metres are
    /// subtracted from their distance.
    /// </summary>
    private const float NewItemsBonus = 100, CurrentMarkerBonus = 2;

    private static readonly List<StageHotspotMarker> s_all = [];

    [Authored] private StageHotspot? _stageHotspot = null;
    /// <summary>ID of the destination, for exits that are not a <see cref="StageHotspot"/>.</summary>
    [Authored] private string _locationID = "";
    [Authored] private MarkerTarget? _newMarkerTarget = null;
    private float _secondsToNextUpdate, _weightedDistance;

    static StageHotspotMarker() => Statics.Resetting += s_all.Clear;

    protected override void OnEnabled()
    {
        s_all.Add(this);
        UpdateMarker();
    }

    protected override void OnDisabled() => s_all.Remove(this);

    protected override void Update()
    {
        _secondsToNextUpdate -= Clock.Delta;
        if (_secondsToNextUpdate <= 0) UpdateMarker();
    }

    private void UpdateMarker()
    {
        _secondsToNextUpdate = SecondsBetweenUpdates;
        if (_newMarkerTarget == null || _stageHotspot == null && _locationID.Length == 0) return;
        ELocationID location = _stageHotspot != null ? _stageHotspot.DestinationLocationID : _locationID;
        bool hasNewItems = LocationNotifications.HasNewItems(location);
        _newMarkerTarget.IsMarkersActive = hasNewItems || !LocationNotifications.IsVisited(location);
        var characterPosition = CharacterUtilities.ActiveCharacter?.SceneObject?.Transform.Position ?? default;
        _weightedDistance = Vector3.Distance(Transform.Position, characterPosition);
        if (hasNewItems) _weightedDistance -= NewItemsBonus;
        if (_newMarkerTarget.IsMarkedOffScreen) _weightedDistance -= CurrentMarkerBonus;
        int betterExitCount = 0;
        foreach (var other in s_all)
            if (other._weightedDistance < _weightedDistance && other._newMarkerTarget is { IsMarkersActive: true })
                betterExitCount++;
        _newMarkerTarget.IsMarkedOffScreen = betterExitCount < MaxOffScreenMarkers;
    }
}
