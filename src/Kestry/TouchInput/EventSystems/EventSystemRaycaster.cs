namespace Kestry.EventSystems.Behaviours;

/// <summary>
/// Base class of raycasters that send pointer events to a fixed object if the pointer is not over anything else.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public abstract class EventSystemRaycaster : Raycaster
{
    /// <summary>The camera on this component's object, unless the scene file sets another.</summary>
    /// <remarks>If this is null, the main camera is used.</remarks>
    [Authored] private Camera? _camera = null;
    /// <summary>The object of this component, unless the scene file sets another.</summary>
    [Authored] private SceneObject? _eventReceiver = null;

    public override Camera? Camera => GetOrFallback(_camera, Engine.Camera.Main);

    protected override void OnFieldsRestored()
    {
        _camera ??= Get<Camera>();
        _eventReceiver ??= Object;
    }

    public override void Raycast(PointerEvent eventData, List<RayResult> results)
    {
        ArgumentNullException.ThrowIfNull(eventData);
        ArgumentNullException.ThrowIfNull(results);
        // While the player travels to another location, there may be no main camera for a moment.
        if (_eventReceiver == null || Camera is not { } camera) return;
        if (!TryGetEventPosition(camera, eventData, out var position, out int display)) return;
        if (!camera.PixelRect.Contains(position.XY())) return;
        if (!TryGetHit(camera, camera.ScreenRay(position.XY()), out var hit)) return;
        results.Add(hit with
        {
            Object = _eventReceiver,
            Raycaster = this,
            Index = results.Count,
            ScreenPosition = eventData.Position,
            DisplayIndex = display
        });
    }

    /// <summary>Finds what the ray hits.</summary>
    /// <remarks>The result has to contain the sorting order, by which the hits of all raycasters are sorted.</remarks>
    protected abstract bool TryGetHit(Camera camera, Ray ray, out RayResult hit);

    /// <summary>Returns the pointer's position on the camera's display.</summary>
    /// <remarks>False if the pointer is on another display.</remarks>
    protected static bool TryGetEventPosition(
        Camera camera, PointerEvent eventData, out Vector3 position, out int display)
    {
        ArgumentNullException.ThrowIfNull(camera);
        ArgumentNullException.ThrowIfNull(eventData);
        position = RelativeMouseAtScaled(eventData.Position);
        display = (int)position.Z;
        return display == camera.TargetDisplay;
    }

    /// <summary>Converts a pointer position to a position on the display under the pointer.</summary>
    /// <remarks>The result's z is the index of that display.</remarks>
    public static Vector3 RelativeMouseAtScaled(Vector2 position) => Display.Locate(position);

    protected static T? GetOrFallback<T>(T? target, T? fallback) where T : EngineObject =>
        target != null ? target : fallback;
}

/// <summary>Finds the point under the pointer on the camera's far clip plane.</summary>
/// <remarks>Finds nothing if a collider is in front of it.</remarks>
public sealed class FarClipPlaneRaycaster : EventSystemRaycaster
{
    /// <summary>Layers whose colliders block the ray.</summary>
    [Authored] private LayerMask _layerMask = LayerMask.None;
    [Authored] private TriggerMode _queryTriggerInteraction = TriggerMode.Global;

    protected override bool TryGetHit(Camera camera, Ray ray, out RayResult hit)
    {
        hit = default;
        if (!TryRaycastFarClipPlane(camera, ray, _layerMask, _queryTriggerInteraction, out var planeHit)) return false;
        hit = new()
        {
            Distance = planeHit.Distance,
            SortingOrder = int.MinValue,
            WorldPosition = planeHit.Point,
            WorldNormal = planeHit.Normal
        };
        return true;
    }

    public static bool TryRaycastFarClipPlane(
        Camera camera,
        Ray ray,
        int layerMask,
        TriggerMode triggers,
        out (Vector3 Point, Vector3 Normal, float Distance) hit)
    {
        ArgumentNullException.ThrowIfNull(camera);
        hit = default;
        var plane = CalculateFarClipPlane(camera);
        if (Physics.Raycast(ray, out _, camera.Far, layerMask, triggers) || !ray.Intersects(plane, out float distance))
            return false;
        hit = (ray.At(distance), plane.Normal, distance);
        return true;
    }

    public static Plane CalculateFarClipPlane(Camera camera)
    {
        ArgumentNullException.ThrowIfNull(camera);
        var forward = camera.Transform.Forward;
        return new Plane(-forward, Vector3.Dot(forward, camera.Transform.Position + forward * camera.Far));
    }
}

/// <summary>
/// Finds the point under the pointer on the walkable ground, to determine where the player wants to go.
/// </summary>
public sealed class NavMeshRaycaster : EventSystemRaycaster
{
    /// <summary>
    /// Maximum distance in metres between the point on the ground under the pointer and the nearest walkable point.
    /// </summary>
    [Authored] private float _sampleDistance = 1;
    [Authored] private int _sortingLayer = 0;
    /// <summary>Sorting order of the ground among all objects under the pointer.</summary>
    /// <remarks>The default value sorts the ground behind all others.</remarks>
    [Authored] private int _sortingOrder = -int.MaxValue;

    protected override bool TryGetHit(Camera camera, Ray ray, out RayResult hit)
    {
        hit = default;
        if (!TryRaycastSamplePosition(ray, _sampleDistance, Navigation.AllAreas, out var groundHit)) return false;
        hit = new()
        {
            Distance = groundHit.Distance,
            SortingLayer = _sortingLayer,
            SortingOrder = _sortingOrder,
            WorldPosition = groundHit.Point,
            WorldNormal = groundHit.Normal
        };
        return true;
    }

    /// <summary>
    /// Finds the walkable point nearest to where the ray hits the ground, which is expected at height 0.
    /// </summary>
    public static bool TryRaycastSamplePosition(Ray ray, float maxDistance, int areaMask, out NavigationHit hit)
    {
        hit = default;
        return ray.Intersects(new Plane(Vector3.UnitY, 0), out float distance)
            && Navigation.Nearest(ray.At(distance), maxDistance, areaMask, out hit);
    }
}
