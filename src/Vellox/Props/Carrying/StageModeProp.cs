using Kestry.Core;
using Kestry.Proxies;
using Kestry.Proxies.GameObjects;
using Kestry.TouchInput;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Props;

/// <summary>
/// Rests only where it stands free on the ground. Let go elsewhere, it lands on the nearest such spot, or is back where it was taken. A mark under
/// it shows while it is held whether it could be put down there.
/// </summary>
public abstract class StageModeProp : NavMeshDraggableProp
{
    /// <summary>What a search may cost, in looks at the ground; a look at what stands there costs some more.</summary>
    private const int MaxPlacementCastChecks = 5000, CostOfSweep = 9;
    private const float MaxStartingPositionRadius = 250;
    private const float LeastStep = 0.4f;
    private const float MarkHeight = 0.03f, Step = 0.2f;
    private const float WalkerHeight = 1.2f;
    private const float Tolerance = 0.02f;                   // things that touch do not stand in each other

    private static readonly Hit[] _met = new Hit[32];

    [Authored] private NavigationObstacle? _navMeshObstacle = null;
    /// <summary>Otherwise it goes back at once.</summary>
    [Authored] public bool CheckForNearestPlacement { get; set; }
    [Authored] private Renderer? _indicatorRenderer = null;
    [Authored] private Material? _validPlacementMaterial = null, _invalidPlacementMaterial = null;
    [Authored] private Transform? _placementIndicator = null;
    [Authored] private float _placementRadius = MaxPlacementCheckRadius;

    private bool _hasSettled;
    private int _lastVersion;                                // of its transform
    private LayerMask _ground;                               // layers on which it may stand

    /// <summary>Where it goes back to.</summary>
    public Vector3 CachedStartingPosition { get; private set; }
    /// <summary>That is a better place than the one from which it will be taken next.</summary>
    public bool IsStartingPositionCached { get; private set; }
    /// <summary>It could not be put down where it was let go, nor near there.</summary>
    public bool HasReturnedToStartingPosition { get; private set; }

    protected override void OnWake()
    {
        base.OnWake();
        _ground = Layers.Mask("Terrain") | (PlaceOnCharacterOnlyAreas ? Layers.Mask("NonCharacterBlocking") : 0);
    }

    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (!IsStartingPositionCached) CachedStartingPosition = Transform.Position;
        SetPlacementVisualActive(true);
        if (_navMeshObstacle != null) _navMeshObstacle.Enabled = false;
        return base.OnTouchBegan(touch);
    }

    public override void OnTouchMoved(TouchEvent touch)
    {
        if (!IsDragging && Stage.CurrentStageType == EStageType.Adventure) CoreServices.Get<TelemetryService>()?.IncrementIntValue(TelemetryService.TOTAL_NB_SB_PROP_INTERACTIONS);
        base.OnTouchMoved(touch);
    }

    public override void OnTouchEnded(TouchEvent touch)
    {
        base.OnTouchEnded(touch);
        IsStartingPositionCached = false;
        SetPlacementVisualActive(false);
        _placementRadius = MaxPlacementCheckRadius;
    }

    protected override void LateUpdate()
    {
        base.LateUpdate();
        if (!IsHeld && _navMeshObstacle != null) UpdateObstacle(_navMeshObstacle);
        if (!IsDragging) return;
        if (HasValidPlacement) SetValidPlacementVisual();
        else SetInvalidPlacementVisual();
        if (_placementIndicator != null && LastMovedRayHit.Distance > 0) _placementIndicator.Position = LastMovedRayHit.Point + new Vector3(0, MarkHeight, 0);
    }

    /// <summary>Walkers go around it where it has come to rest, also on others, beyond which it may jut out; not if it lies above their heads.</summary>
    private void UpdateObstacle(NavigationObstacle obstacle)
    {
        bool isMoving = _lastVersion != Transform.Version;
        _lastVersion = Transform.Version;
        if (isMoving) obstacle.Enabled = false;
        else if (!_hasSettled) obstacle.Enabled = Physics.Raycast(new Ray(Transform.Position - new Vector3(0, GetBottomOffset() - Step, 0), -Vector3.UnitY), out _, Step + WalkerHeight, _ground, TriggerMode.Ignore);
        _hasSettled = !isMoving;
    }

    // ---- The mark ----

    public void SetPlacementVisualActive(bool isActive)
    {
        if (_placementIndicator != null) _placementIndicator.Object.SetActive(isActive);
    }

    public void SetValidPlacementVisual() => Paint(_validPlacementMaterial);
    public void SetInvalidPlacementVisual() => Paint(_invalidPlacementMaterial);

    private void Paint(Material? material)
    {
        if (_indicatorRenderer != null && material != null && _indicatorRenderer.SharedMaterial != material) _indicatorRenderer.SharedMaterial = material;
    }

    // ---- Where it is put down ----

    /// <summary>It may stay where it is let go although it does not stand on free ground there.</summary>
    protected virtual bool IsPlacementException() => false;

    protected override void UpdatePlacement()
    {
        HasReturnedToStartingPosition = false;
        if (!IsDragging)                                     // only tapped
        {
            ReturnToCachedPosition();
            return;
        }
        base.UpdatePlacement();
        if (CanPlaceObjectAt(Transform.Position) || IsPlacementException()) return;
        if (IsOverFallZone) FallZone.Splash(Transform.Position);
        HasReturnedToStartingPosition = !CheckForNearestPlacement || !FindValidPlacementInRadius(Transform.Position, _placementRadius);
        if (HasReturnedToStartingPosition) ReturnToCachedPosition();
        // Another finger may have put something there meanwhile.
        if (!IsFree(Transform.Position) && !CanPlaceObjectAt(Transform.Position)) FindValidPlacementInRadius(Transform.Position, _placementRadius);
    }

    /// <summary>What lies where it cannot stay moves to the nearest spot where it can, and goes back there if it is put down badly.</summary>
    public void UpdateCachedStartingPosition()
    {
        var here = Transform.Position;
        if (IsStartingPositionCached || CanPlaceObjectAt(here) || !FindValidPlacementInRadius(here, MaxStartingPositionRadius)) return;
        (CachedStartingPosition, IsStartingPositionCached) = (Transform.Position, true);
    }

    public virtual void ReturnToCachedPosition() => Transform.Position = CachedStartingPosition;

    /// <summary>There is ground under its foot, and nothing that stands there already.</summary>
    public virtual bool CanPlaceObjectAt(Vector3 position) =>
        Colliders.Length > 0 && IsOnGround(position - new Vector3(0, GetBottomOffset(), 0)) && IsFree(position) && IsInSight(position);

    /// <summary>Nobody loses it there.</summary>
    protected virtual bool IsInSight(Vector3 position) => true;

    /// <summary>Whoever is longer than what one bumps into has a tail there, too.</summary>
    protected bool IsFree(Vector3 position) => IsFree(position, Quaternion.Identity) && !Navigation.IsOccupied(position, Math.Max(Body.Extents.X, Body.Extents.Z));

    /// <param name="turn">By which it would be turned there.</param>
    protected bool IsFree(Vector3 position, Quaternion turn)
    {
        var here = Transform.Position;
        foreach (var collider in Colliders)
        {
            if (collider == null || !collider.IsActiveAndEnabled) continue;
            var (center, extents, rotation) = collider is BoxCollider box
                ? (Transform.ToWorld(box.Center), box.Size * Vector3.Abs(Transform.WorldScale) / 2, turn * Transform.Rotation)
                : (collider.Bounds.Center, collider.Bounds.Extents, turn);
            int count = Physics.BoxSweepAll(position + Vector3.Transform(center - here, turn) + new Vector3(0, Tolerance, 0), Vector3.Max(extents - new Vector3(Tolerance), new(0.01f)), rotation, -Vector3.UnitY, Tolerance / 2,
                RaycastLayerMask, _met);
            bool isFree = true;
            for (int i = 0; i < count; i++) isFree &= !IsInTheWay(_met[i].Collider);
            Array.Clear(_met, 0, count);                     // they would keep a place that is gone
            if (!isFree) return false;
        }
        return true;
    }

    private bool IsInTheWay(Collider met) => !met.IsTrigger && !met.Transform.IsChildOf(Transform) && Array.IndexOf(Colliders, met) < 0 && !_ground.Has(met.Object.Layer);

    /// <summary>Moves it to the nearest free spot; false when there is none.</summary>
    protected virtual bool FindValidPlacementInRadius(Vector3 start, float maxRadius)
    {
        float bottom = GetBottomOffset(), step = LeastStep;
        foreach (var collider in Colliders)
            if (collider != null && collider.IsActiveAndEnabled) step = Math.Max(step, Math.Max(collider.Bounds.Size.X, collider.Bounds.Size.Z));
        var spots = new Spiral(step, maxRadius);
        for (int left = MaxPlacementCastChecks; left > 0 && spots.Next(out var offset); left--)
        {
            var foot = start + new Vector3(offset.X, -bottom, offset.Y);
            // Whoever drops a thing from a roof or into the sea finds it on the ground beside.
            if (!Navigation.Nearest(foot, MaxPlacementCheckRadius, NavMeshAreaMask, out var ground) || (ground.Point - foot).WithY(0).Length() > MaxPlacementError) continue;
            left -= CostOfSweep;
            var place = ground.Point + new Vector3(0, bottom, 0);
            if (!IsFree(place) || !IsInSight(place)) continue;
            Transform.Position = place;
            return true;
        }
        return false;
    }
}

/// <summary>Stands for a thing that can be carried.</summary>
public abstract class StageModePropProxy<TData> : GameObjectProxy<TData> where TData : ObjectProxyData, new();

public sealed class StageModePropProxy : GameObjectProxy<ObjectProxyData>;
