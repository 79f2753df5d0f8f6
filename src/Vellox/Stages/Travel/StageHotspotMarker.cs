using Kestry.Vellox.Characters;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Stages;

/// <summary>
/// Marks a way out as long as there is something new where it leads. From afar only a few are pointed to, or somebody new would see nothing but
/// arrows: first those with something to fetch, then the nearest.
/// </summary>
public sealed class StageHotspotMarker : Component
{
    private const float SecondsBetweenLooks = 0.5f;
    private const int MostPointedTo = 2;
    private const float Detour = 100, Loyalty = 2;          // metres that something to fetch is worth, and being pointed to already

    private static readonly List<StageHotspotMarker> s_all = [];

    [Authored] private StageHotspot? _stageHotspot = null;
    /// <summary>Where it leads, for one that is no way to another place.</summary>
    [Authored] private string _locationID = "";
    [Authored] private MarkerTarget? _newMarkerTarget = null;
    private float _untilNextLook, _far;

    static StageHotspotMarker() => Statics.Resetting += s_all.Clear;

    protected override void OnEnabled()
    {
        s_all.Add(this);
        Look();
    }

    protected override void OnDisabled() => s_all.Remove(this);

    protected override void Update()
    {
        _untilNextLook -= Clock.Delta;
        if (_untilNextLook <= 0) Look();
    }

    private void Look()
    {
        _untilNextLook = SecondsBetweenLooks;
        if (_newMarkerTarget == null || _stageHotspot == null && _locationID.Length == 0) return;
        ELocationID place = _stageHotspot != null ? _stageHotspot.DestinationLocationID : _locationID;
        _newMarkerTarget.IsMarkersActive = LocationNotifications.HasNotifications(place);
        _far = Vector3.Distance(Transform.Position, CharacterUtilities.ActiveCharacter?.SceneObject?.Transform.Position ?? default);
        if (LocationNotifications.HasNewItems(place)) _far -= Detour;
        if (_newMarkerTarget.IsMarkedOffScreen) _far -= Loyalty;
        int before = 0;
        foreach (var other in s_all)
            if (other._far < _far && other._newMarkerTarget is { IsMarkersActive: true }) before++;
        _newMarkerTarget.IsMarkedOffScreen = before < MostPointedTo;
    }
}
