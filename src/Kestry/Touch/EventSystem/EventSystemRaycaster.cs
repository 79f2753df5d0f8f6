namespace Kestry.EventSystems.Behaviours;

/// <summary>Gives pointer events that meet nothing else to a chosen object.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public abstract class EventSystemRaycaster : Raycaster
{
    [Authored] private Camera? _camera = null;
    /// <summary>Its own object, unless content gives another one.</summary>
    [Authored] private SceneObject? _eventReceiver = null;

    public override Camera? Camera => GetOrFallback(_camera, Engine.Camera.Main);

    protected override void OnFieldsRestored() => _eventReceiver ??= Object;

    public override void Raycast(PointerEvent eventData, List<RayResult> results)
    {
        ArgumentNullException.ThrowIfNull(eventData);
        ArgumentNullException.ThrowIfNull(results);
        // Between two places there may be no camera for a moment.
        if (_eventReceiver == null || Camera is not { } camera || !TryGetEventPosition(camera, eventData, out var position, out int display) || !camera.PixelRect.Contains(position.XY())) return;
        if (TryMeet(camera, camera.ScreenRay(position.XY()), out var hit))
            results.Add(hit with { Object = _eventReceiver, Raycaster = this, Index = results.Count, ScreenPosition = eventData.Position, DisplayIndex = display });
    }

    /// <summary>What the ray meets, with its place in the order of all hits.</summary>
    protected abstract bool TryMeet(Camera camera, Ray ray, out RayResult hit);

    /// <summary>Where on the camera's display the pointer is; false on another display.</summary>
    protected static bool TryGetEventPosition(Camera camera, PointerEvent eventData, out Vector3 position, out int display)
    {
        ArgumentNullException.ThrowIfNull(camera);
        ArgumentNullException.ThrowIfNull(eventData);
        position = RelativeMouseAtScaled(eventData.Position);
        display = (int)position.Z;
        return display == camera.TargetDisplay;
    }

    /// <summary>A pointer's place as the display under it sees it, whose number is z.</summary>
    public static Vector3 RelativeMouseAtScaled(Vector2 position) => Display.Locate(position);

    protected static T? GetOrFallback<T>(T? target, T? fallback) where T : EngineObject => target != null ? target : fallback;
}

/// <summary>Meets the end of what the camera sees, unless something stands before it.</summary>
public sealed class FarClipPlaneRaycaster : EventSystemRaycaster
{
    /// <summary>What can stand before it.</summary>
    [Authored] private LayerMask _layerMask = LayerMask.None;
    [Authored] private TriggerMode _queryTriggerInteraction = TriggerMode.Global;

    protected override bool TryMeet(Camera camera, Ray ray, out RayResult hit)
    {
        hit = default;
        if (!TryRaycastFarClipPlane(camera, ray, _layerMask, _queryTriggerInteraction, out var met)) return false;
        hit = new() { Distance = met.Distance, SortingOrder = int.MinValue, WorldPosition = met.Point, WorldNormal = met.Normal };
        return true;
    }

    public static bool TryRaycastFarClipPlane(Camera camera, Ray ray, int layerMask, TriggerMode triggers, out (Vector3 Point, Vector3 Normal, float Distance) hit)
    {
        ArgumentNullException.ThrowIfNull(camera);
        hit = default;
        var plane = CalculateFarClipPlane(camera);
        if (Physics.Raycast(ray, out _, camera.Far, layerMask, triggers) || !ray.Meets(plane, out float distance)) return false;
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

/// <summary>Meets the place on the ground where one can walk, so that the receiver learns where the child wants to go.</summary>
public sealed class NavMeshRaycaster : EventSystemRaycaster
{
    /// <summary>So many metres beside the walkable ground still count.</summary>
    [Authored] private float _sampleDistance = 1;
    [Authored] private int _sortingLayer = 0;
    /// <summary>Behind everything else that is met.</summary>
    [Authored] private int _sortingOrder = -int.MaxValue;

    protected override bool TryMeet(Camera camera, Ray ray, out RayResult hit)
    {
        hit = default;
        if (!TryRaycastSamplePosition(ray, _sampleDistance, Navigation.AllAreas, out var met)) return false;
        hit = new() { Distance = met.Distance, SortingLayer = _sortingLayer, SortingOrder = _sortingOrder, WorldPosition = met.Point, WorldNormal = met.Normal };
        return true;
    }

    /// <summary>The ground lies at height 0.</summary>
    public static bool TryRaycastSamplePosition(Ray ray, float maxDistance, int areaMask, out NavigationHit hit)
    {
        hit = default;
        return ray.Meets(new Plane(Vector3.UnitY, 0), out float distance) && Navigation.Nearest(ray.At(distance), maxDistance, areaMask, out hit);
    }
}
