using Kestry.Vellox.Locations;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Stages;

/// <summary>Points to a way out as long as there is something new where it leads.</summary>
public sealed class StageHotspotMarker : Component
{
    private const float SecondsBetweenLooks = 0.5f;

    [Authored] private StageHotspot? _stageHotspot = null;
    /// <summary>Where it leads, for one that is no way to another place.</summary>
    [Authored] private string _locationID = "";
    [Authored] private MarkerTarget? _newMarkerTarget = null;
    private float _untilNextLook;

    protected override void OnEnabled() => Look();

    protected override void Update()
    {
        _untilNextLook -= Clock.Delta;
        if (_untilNextLook <= 0) Look();
    }

    private void Look()
    {
        _untilNextLook = SecondsBetweenLooks;
        if (_newMarkerTarget == null) return;
        if (_stageHotspot != null) _newMarkerTarget.IsMarkersActive = LocationNotifications.HasNotifications(_stageHotspot.DestinationLocationID);
        else if (_locationID.Length > 0) _newMarkerTarget.IsMarkersActive = LocationNotifications.HasNotifications(_locationID);
    }
}
