using Kestry.Core;
using Kestry.Proxies;
using Kestry.Proxies.GameObjects;
using Kestry.TouchInput;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Props;

/// <summary>A prop that can only be put down on free ground.</summary>
/// <remarks>
/// If the player releases the prop where it can't stay, it moves to the nearest free position, or back to where it was
/// picked up. While the player drags the prop, an indicator below it shows whether it can be put down at its current
/// position.
/// </remarks>
public abstract partial class StageModeProp : NavMeshDraggableProp
{
    /// <summary>Limits a search for a free position.</summary>
    /// <remarks>Each ground check counts as 1, and each overlap check as <see cref="OverlapCheckCost"/>.</remarks>
    private const int MaxPlacementCastChecks = 50000, OverlapCheckCost = 9;
    private const float MaxStartingPositionRadius = 250;
    private const float MinSearchStep = 0.4f;
    /// <summary>How thoroughly a released prop searches for a free position within its own size.</summary>
    private const int NearbyRings = 5;
    /// <summary>The distance between spots for a search nearby, as a fraction of the usual one.</summary>
    protected const float FineSearchScale = 0.2f;
    private const int SpotsPerMetre = 3, SpotsPerRoomWidth = 12 * SpotsPerMetre; // the room is 12 metres wide
    private const float IndicatorHeight = 0.03f, GroundCheckOffset = 0.2f;
    private const float CharacterHeight = 1.2f;
    // Metres by which a prop is shrunk for overlap checks, so that props may touch each other.
    private const float Tolerance = 0.02f;

    /// <summary>Offsets from a wanted position, from the inside to the outside.</summary>
    protected static readonly Vector3[] Spots =
    [
        .. from x in Enumerable.Range(-SpotsPerRoomWidth, 2 * SpotsPerRoomWidth + 1)
           from z in Enumerable.Range(-SpotsPerRoomWidth, 2 * SpotsPerRoomWidth + 1)
           orderby x * x + z * z
           select new Vector3(x, 0, z) / SpotsPerMetre
    ];
    private static readonly Hit[] s_hits = new Hit[32];

    [Authored] private NavigationObstacle? _navMeshObstacle = null;
    [Authored] private Renderer? _indicatorRenderer = null;
    [Authored] private Material? _validPlacementMaterial = null, _invalidPlacementMaterial = null;
    [Authored] private Transform? _placementIndicator = null;
    [Authored] private float _placementRadius = MaxPlacementCheckRadius;

    private bool _hasSettled;
    // Transform.Version at the last check, to find out whether the prop is moving.
    private int _lastVersion;
    private LayerMask _groundLayers;                               // layers on which the prop may be put down

    /// <summary>
    /// If true, a prop that can't be put down where it was released moves to a free position nearby. If false, it goes
    /// back to where it was picked up.
    /// </summary>
    [Authored] public bool CheckForNearestPlacement { get; set; }

    /// <summary>The position to which the prop returns if it can't be put down.</summary>
    public Vector3 CachedStartingPosition { get; private set; }
    /// <summary>
    /// True if <see cref="UpdateCachedStartingPosition"/> has stored a valid position in
    /// <see cref="CachedStartingPosition"/>.
    /// </summary>
    /// <remarks>If true, the next drag does not replace <see cref="CachedStartingPosition"/>.</remarks>
    public bool IsStartingPositionCached { get; private set; }
    /// <summary>True if the prop could not be put down where it was released, nor near there.</summary>
    public bool HasReturnedToStartingPosition { get; private set; }
    /// <summary>
    /// Maximum distance in metres between the position where the prop is released and the free position to which it
    /// moves.
    /// </summary>
    /// <remarks>
    /// Only valid for the current touch. After that, it is <see cref="NavMeshDraggableProp.MaxPlacementCheckRadius"/>
    /// again.
    /// </remarks>
    protected float PlacementRadius { set => _placementRadius = value; }

    protected override void OnWake()
    {
        base.OnWake();
        _groundLayers = Layers.Mask("Terrain") | (PlaceOnCharacterOnlyAreas ? Layers.Mask("NonCharacterBlocking") : 0);
    }

    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (!IsStartingPositionCached) CachedStartingPosition = Transform.Position;
        SetPlacementVisualActive(true);
        if (_navMeshObstacle != null) _navMeshObstacle.Enabled = false;
        _lastTop = null;
        if (IsStackable) _surfaces = Objects.FindActive<IStackingSurface>();
        return base.OnTouchBegan(touch);
    }

    public override void OnTouchMoved(TouchEvent touch)
    {
        if (!IsDragging && Stage.CurrentStageType == EStageType.Adventure)
            CoreServices.Get<TelemetryService>()?.IncrementIntValue(TelemetryService.TOTAL_NB_SB_PROP_INTERACTIONS);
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
        if (_indicatorRenderer != null)
        {
            if (StaysAt(Lower(Transform.Position))) SetValidPlacementVisual();
            else SetInvalidPlacementVisual();
        }
        if (_placementIndicator != null && LastMovedRayHit.Distance > 0)
            _placementIndicator.Position = LastMovedRayHit.Point + new Vector3(0, IndicatorHeight, 0);
    }

    /// <summary>Makes characters walk around the prop when it is at rest.</summary>
    /// <remarks>
    /// A prop that stands on another prop is also an obstacle, because it may stick out over the edge. A prop above the
    /// characters' heads is not.
    /// </remarks>
    private void UpdateObstacle(NavigationObstacle obstacle)
    {
        bool isMoving = _lastVersion != Transform.Version;
        _lastVersion = Transform.Version;
        if (isMoving) obstacle.Enabled = false;
        else if (!_hasSettled) obstacle.Enabled = IsBelowHeads();
        _hasSettled = !isMoving;
    }

    private bool IsBelowHeads()
    {
        var start = Transform.Position - new Vector3(0, GetBottomOffset() - GroundCheckOffset, 0);
        float maxDistance = GroundCheckOffset + CharacterHeight;
        return Physics.Raycast(new(start, -Vector3.UnitY), out _, maxDistance, _groundLayers, TriggerMode.Ignore);
    }

    // ---- Placement indicator ----

    public void SetPlacementVisualActive(bool isActive)
    {
        if (_placementIndicator != null) _placementIndicator.Object.SetActive(isActive);
    }

    public void SetValidPlacementVisual() => SetIndicatorMaterial(_validPlacementMaterial);
    public void SetInvalidPlacementVisual() => SetIndicatorMaterial(_invalidPlacementMaterial);

    private void SetIndicatorMaterial(Material? material)
    {
        if (_indicatorRenderer != null && material != null && _indicatorRenderer.SharedMaterial != material)
            _indicatorRenderer.SharedMaterial = material;
    }

    // ---- Putting down ----

    /// <summary>True if the prop may stay where it was released, although that is not free ground.</summary>
    protected virtual bool IsPlacementException() =>
        IsOverTop && IsFree(Transform.Position, Quaternion.Identity);

    protected override void UpdatePlacement()
    {
        HasReturnedToStartingPosition = false;
        if (!IsDragging)                                     // the prop was only tapped
        {
            ReturnToCachedPosition();
            return;
        }
        base.UpdatePlacement();
        if (StaysAt(Transform.Position)) return;
        if (IsOverFallZone) FallZone.Splash(Transform.Position);
        HasReturnedToStartingPosition =
            !CheckForNearestPlacement || !FindValidPlacementInRadius(Transform.Position, _placementRadius);
        if (HasReturnedToStartingPosition) ReturnToCachedPosition();
        // Another prop may have been put at the starting position during the drag. In this case, find a free position
        // nearby.
        if (!IsFree(Transform.Position) && !CanPlaceObjectAt(Transform.Position))
            FindValidPlacementInRadius(Transform.Position, MaxPlacementCheckRadius);
    }

    /// <summary>
    /// If the prop can't stay where it is, moves it to the nearest free position, and stores this as the starting
    /// position for the next drag.
    /// </summary>
    public void UpdateCachedStartingPosition()
    {
        var currentPosition = Transform.Position;
        if (IsStartingPositionCached || CanPlaceObjectAt(currentPosition)) return;
        if (!FindValidPlacementInRadius(currentPosition, MaxStartingPositionRadius)) return;
        (CachedStartingPosition, IsStartingPositionCached) = (Transform.Position, true);
    }

    public virtual void ReturnToCachedPosition() => Transform.Position = CachedStartingPosition;

    /// <summary>True if the prop stays at this position when it is released there.</summary>
    /// <remarks>Otherwise, it moves to a free position.</remarks>
    private bool StaysAt(Vector3 position) => CanPlaceObjectAt(position) || IsPlacementException();

    /// <summary>
    /// True if there is ground below the prop at this position, no other object is there, and the player can see it.
    /// </summary>
    public virtual bool CanPlaceObjectAt(Vector3 position) =>
        Colliders.Length > 0
        && IsOnGround(position - new Vector3(0, GetBottomOffset(), 0))
        && IsFree(position)
        && IsInSight(position);

    /// <summary>False for positions where the player would lose sight of the prop.</summary>
    protected virtual bool IsInSight(Vector3 position) => true;

    /// <summary>Also checks for characters, because their bodies are longer than their colliders.</summary>
    protected bool IsFree(Vector3 position) =>
        IsFree(position, Quaternion.Identity)
        && !Navigation.IsOccupied(position, Math.Max(Body.Extents.X, Body.Extents.Z));

    /// <param name="addedRotation">The rotation to add to the current one.</param>
    protected bool IsFree(Vector3 position, Quaternion addedRotation)
    {
        var shown = Transform.VisualPosition;                // colliders are where the prop is drawn
        foreach (var collider in Colliders)
        {
            if (collider == null || !collider.IsActiveAndEnabled) continue;
            var (center, extents, rotation) = (collider.Bounds.Center, collider.Bounds.Extents, addedRotation);
            if (collider is BoxCollider box)
            {
                center = Transform.ToWorld(box.Center);
                extents = box.Size * Vector3.Abs(Transform.WorldScale) / 2;
                rotation = addedRotation * Transform.Rotation;
            }
            var moved = position + Vector3.Transform(center - shown, addedRotation);
            int count = Physics.BoxSweepAll(
                moved + new Vector3(0, Tolerance, 0),
                Vector3.Max(extents - new Vector3(Tolerance), new(0.01f)),
                rotation,
                -Vector3.UnitY,
                Tolerance / 2,
                RaycastLayerMask,
                s_hits);
            bool isFree = true;
            for (int i = 0; i < count; i++) isFree &= !IsInTheWay(s_hits[i].Collider, position);
            Array.Clear(s_hits, 0, count);                     // do not keep references to an unloaded stage
            if (!isFree) return false;
        }
        return true;
    }

    /// <summary>True for an object that takes up the space in which the prop would stand.</summary>
    protected virtual bool IsInTheWay(Collider other, Vector3 position)
    {
        if (other.IsTrigger || _groundLayers.Has(other.Object.Layer)) return false;
        return !other.Transform.IsChildOf(Transform) && Array.IndexOf(Colliders, other) < 0;
    }

    /// <summary>Moves the prop to the nearest free position. Returns false if there is none.</summary>
    protected virtual bool FindValidPlacementInRadius(Vector3 start, float maxRadius)
    {
        float size = MinSearchStep;
        foreach (var collider in Colliders)
            if (collider != null && collider.IsActiveAndEnabled)
                size = Math.Max(size, Math.Max(collider.Bounds.Size.X, collider.Bounds.Size.Z));
        // Searches thoroughly nearby: a prop that is released right beside a tower should not end up behind it.
        return MoveToFreePosition(start, new Spiral(size / NearbyRings, Math.Min(size, maxRadius)))
            || MoveToFreePosition(start, new Spiral(size, maxRadius));
    }

    private bool MoveToFreePosition(Vector3 start, Spiral offsets)
    {
        float bottom = GetBottomOffset();
        for (int budget = MaxPlacementCastChecks; budget > 0 && offsets.Next(out var offset); budget--)
        {
            var bottomPosition = start + new Vector3(offset.X, -bottom, offset.Y);
            // Only the horizontal distance counts. If a prop is dropped from a roof or into the sea, the ground beside
            // it may be far below or above.
            if (!Navigation.Nearest(bottomPosition, MaxPlacementCheckRadius, NavMeshAreaMask, out var ground)) continue;
            if ((ground.Point - bottomPosition).WithY(0).Length() > MaxPlacementError) continue;
            budget -= OverlapCheckCost;
            var position = ground.Point + new Vector3(0, bottom, 0);
            if (!IsFree(position) || !IsInSight(position)) continue;
            Transform.Position = position;
            return true;
        }
        return false;
    }
}

/// <summary>Base class for objects that represent draggable props while these are not loaded.</summary>
public abstract class StageModePropProxy<TData> : GameObjectProxy<TData> where TData : ObjectProxyData, new();

/// <summary>Not used by this app.</summary>
public sealed class StageModePropProxy : GameObjectProxy<ObjectProxyData>;
