using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Dollhouse;

namespace Kestry.Vellox.Props;

// This file determines where the prop can be placed.
public partial class EditModeProp
{
    // Metres
    private const float SupportRadius = 0.06f;              // around the lowest point, which needs support
    /// <summary>How far a prop moves aside, at most, if it was released where it doesn't fit.</summary>
    /// <remarks>A prop that comes from a tray or is held against a wall may move further.</remarks>
    private const float MaxStepAside = 0.6f;

    // Fractions
    /// <summary>How much of an automatically placed prop may be hidden behind other props.</summary>
    private const float MaxHiddenFraction = 0.3f;
    private const float FingerRadius = 0.03f;               // of the screen height

    /// <summary>
    /// Points of a bounding box at which visibility is checked, relative to the centre of the box and as fractions of
    /// its size.
    /// </summary>
    private static readonly Vector3[] s_samplePoints =
    [
        .. from x in (float[])[-0.35f, 0, 0.35f]
           from y in (float[])[-0.35f, 0, 0.4f]
           select new Vector3(x, y, 0)
    ];
    private static readonly Hit[] s_supportHits = new Hit[16];

    /// <summary>True for props that can stand on furniture, like a lamp on a table.</summary>
    [Authored] private bool _canPlaceOnStackingSurfaces = false;

    /// <summary>All props that were in the room when this one was picked up.</summary>
    private EditModeProp[] _others = [];
    private (Box Shape, bool IsCharacter)[] _otherShapes = [];
    /// <summary>Maximum fraction of another prop that this one may hide if it is placed automatically.</summary>
    private float _maxHidingFraction;
    /// <summary>True while the prop looks for a new position because a character has sat down.</summary>
    private bool _isMakingSpace;
    /// <summary>The current position of the camera, and the closer one to which it moves when edit mode ends.</summary>
    private Vector3[] _cameraPositions = [];

    public bool CanPlaceOnStackingSurfaces => _canPlaceOnStackingSurfaces;
    /// <summary>
    /// True if the player has not chosen a position for the prop, for example after a tap on its tile in a tray.
    /// </summary>
    /// <remarks>
    /// Such a prop is placed where it is visible and hides no character. If there is no such position, it is placed at
    /// the nearest free one.
    /// </remarks>
    public bool IsAutoPlaced
    {
        get;
        set
        {
            field = value;
            _maxHidingFraction = MaxHiddenFraction;
            _otherShapes = [];
            _cameraPositions = [];
            if (!value) return;
            var others = Objects.FindActive<EditModeProp>().Where(other => other != this);
            _otherShapes = [.. others.Select(static other => (other.Shape, other.Get<ICharacter>() is not null))];
            if (Camera.Main is not { } camera) return;
            var closer = Objects.FindActive<DollhouseCameraDistance>().Select(static cameras => cameras.ClosePosition);
            _cameraPositions = [camera.Transform.Position, .. closer];
        }
    }

    protected virtual bool CheckForValidPlacement(bool isOnGround) =>
        (isOnGround || IsOverFloor || IsOverTop) && IsFree(Lower(Transform.Position));

    /// <summary>
    /// True if the floor is directly below the prop. This includes the front edge of the floor, where props can't
    /// stand: a prop that is released there moves a little further into the room.
    /// </summary>
    private bool IsOverFloor => LastMovedRayHit.Collider is { } below && s_terrainMask.Has(below.Object.Layer);

    /// <remarks>
    /// Searches for the wall at the screen position of the prop, not of the touch: the finger may hold the prop at its
    /// top.
    /// </remarks>
    protected override Vector3 Confine(Vector3 position)
    {
        if (CoreServices.Get<IDollhousePropConfineService>() is not { } room) return position;
        if (DraggableComponent.AssignedCamera is not { } camera) return position;
        position = room.ConfinePoint(position, camera.WorldToScreen(position).XY(), camera);
        return position + room.GetOffsetInside(BodyAt(position));
    }

    /// <summary>
    /// Moves the released prop to the nearest free position. If there is none within a certain distance, the prop
    /// returns to its starting position.
    /// </summary>
    protected override void UpdatePlacement()
    {
        var room = CoreServices.Get<IDollhousePropConfineService>();
        bool isTouchingWall = DraggableComponent.AssignedCamera is { } camera
            && room?.IsTouchingWall(Transform.Position, camera.WorldToScreen(Transform.Position).XY(), camera) == true;
        CheckForNearestPlacement = true;
        // Small hands often miss by a little. So a prop that was tinted red when it was released may still move aside,
        // but not far. A prop that comes from a tray or is held against a wall may move further.
        PlacementRadius = HasValidPlacement || _isFromTray || isTouchingWall ? MaxPlacementCheckRadius : MaxStepAside;
        base.UpdatePlacement();
    }

    public override void ReturnToCachedPosition()
    {
        base.ReturnToCachedPosition();
        DropToSupport();
    }

    /// <summary>
    /// Moves the prop to the nearest free position if nothing supports it. The object below may have been taken away by
    /// another touch, or be missing in an old save.
    /// </summary>
    public void DropToSupport()
    {
        if (!IsSupported && FindValidPlacementInRadius(Transform.Position, MaxPlacementCheckRadius))
            ApplyLocalToProxy();
    }

    /// <summary>True if the prop stands on the floor, or on an object that is not being dragged.</summary>
    protected virtual bool IsSupported
    {
        get
        {
            int count = Physics.BoxSweepAll(
                Body.Center with { Y = Body.Min.Y },
                new(SupportRadius),
                Quaternion.Identity,
                default,
                0,
                RaycastLayerMask,
                s_supportHits);
            bool isSupported = false;
            for (int i = 0; i < count; i++)
                isSupported |= !s_supportHits[i].Collider.IsTrigger && !s_supportHits[i].Transform.IsChildOf(Transform);
            Array.Clear(s_supportHits, 0, count);                  // don't keep references to an unloaded room
            return isSupported;
        }
    }

    /// <summary>
    /// Moves the prop to the nearest free position, or returns false if there is none.
    /// Searches the whole room, which is small, unless the radius is <see cref="MaxStepAside"/>.
    /// </summary>
    protected override bool FindValidPlacementInRadius(Vector3 start, float maxRadius)
    {
        if (!Navigation.Nearest(start, maxRadius, NavMeshAreaMask, out var ground)) return false;
        var on = ground.Point + new Vector3(0, GetBottomOffset(), 0);
        bool isNearby = maxRadius <= MaxStepAside;
        foreach (var spot in Spots)
        {
            var position = on + spot * (isNearby ? FineSearchScale : 1);
            if (isNearby && Vector3.Distance(position, start) > maxRadius) return false;
            if (!CanPlaceObjectAt(position)) continue;
            Transform.Position = position;
            return true;
        }
        if (!IsAutoPlaced) return false;
        // The room is crowded. Accept a position where this prop hides others.
        // If there is none, accept any free position.
        if (_maxHidingFraction < 1) _maxHidingFraction = 1;
        else IsAutoPlaced = false;
        return FindValidPlacementInRadius(start, maxRadius);
    }

    private bool MustBeInSight => IsDragging || _isMakingSpace;

    /// <summary>Rejects positions where furniture or characters hide most of the prop.</summary>
    protected override bool IsInSight(Vector3 position)
    {
        if (IsAutoPlaced) return IsWellVisibleAt(position);
        if (!MustBeInSight || Camera.Main is not { } camera) return true;
        var body = BodyAt(position);
        int hiddenPoints = 0;
        foreach (var sample in s_samplePoints)
        {
            if (!IsHidden(new(camera.Transform.Position, body.Center + sample * body.Size))) continue;
            if (++hiddenPoints > s_samplePoints.Length / 2) return false;
        }
        return true;
    }

    private bool IsHidden(Sightline sight)
    {
        foreach (var other in _others)
        {
            // What stands on a dragged table has triggers as colliders.
            bool isInRoom = other != null && other != this && other.Get<Collider>() is { IsTrigger: false };
            if (isInRoom && IsHiddenBy(other!, sight)) return true;
        }
        return false;
    }

    /// <summary>Returns whether another prop hides a point of this one.</summary>
    /// <remarks>
    /// A touch anywhere on the box around a character picks up the character. So the whole box hides small props.
    /// Furniture is not hidden by characters, because they may be sitting on it.
    /// </remarks>
    private bool IsHiddenBy(EditModeProp other, Sightline sight)
    {
        if (other is not ICharacterFigure) return other.FindVisiblePoint(sight) is not null;
        return _canPlaceOnStackingSurfaces && IsBehind(other.Body, sight.Point, sight.Eye);
    }

    /// <summary>
    /// Rejects positions that are covered after the drag, by the trays or by the button that opens them: the player may
    /// want to pick up the prop again.
    /// </summary>
    public override bool CanPlaceObjectAt(Vector3 position)
    {
        if (!base.CanPlaceObjectAt(position)) return false;
        if (!MustBeInSight || Camera.Main is not { } camera) return true;
        var body = BodyAt(position);
        int pointsInReach = s_samplePoints.Count(sample => IsInReach(camera, body.Center + sample * body.Size));
        return pointsInReach > s_samplePoints.Length / 3;
    }

    /// <summary>
    /// True if a finger can touch the prop at this point without also touching a tray or that button.
    /// </summary>
    /// <remarks>
    /// False if the point is in a gap that is narrower than a finger, for example between the edge of the screen and
    /// the first tile of a tray.
    /// </remarks>
    private bool IsInReach(Camera camera, Vector3 worldPoint)
    {
        var point = camera.WorldToScreen(worldPoint).XY();
        var radius = new Vector2(FingerRadius * Display.Main.RenderingSize.Y, 0);
        var panel = _editModeService is { IsEnabled: true } ? _editModeService.Trays : _editModeService?.EditButton;
        return IsUncovered(point - radius) && IsUncovered(point + radius);

        bool IsUncovered(Vector2 screenPoint) =>
            camera.PixelRect.Contains(screenPoint) && panel?.CoversWhenShown(screenPoint) != true;
    }

    private bool IsWellVisibleAt(Vector3 position)
    {
        var shape = Shape with { Center = Shape.Center + position - Transform.Position };
        return Array.TrueForAll(_cameraPositions, camera => !Array.Exists(_otherShapes, other =>
            GetHiddenFraction(other.Shape, shape, camera) > (other.IsCharacter ? 0 : _maxHidingFraction)
            || GetHiddenFraction(shape, other.Shape, camera) > MaxHiddenFraction));
    }

    private static float GetHiddenFraction(Box target, Box occluder, Vector3 cameraPosition) =>
        (float)s_samplePoints.Count(sample => IsBehind(occluder, target.Center + sample * target.Size, cameraPosition))
            / s_samplePoints.Length;

    private static bool IsBehind(Box occluder, Vector3 point, Vector3 cameraPosition) =>
        occluder.Intersects(new(cameraPosition, point - cameraPosition), out float distance)
        && distance < Vector3.Distance(cameraPosition, point);

    /// <summary>
    /// The bounding box of the visible renderers, in world space. Unlike <see cref="NavMeshDraggableProp.Body"/>, it
    /// does not depend on the colliders.
    /// </summary>
    /// <remarks>If the prop is gliding, this is where the glide ends.</remarks>
    private Box Shape
    {
        get
        {
            Box? all = null;
            foreach (var part in _meshRenderers)
                if (part != null && part.IsActiveAndEnabled) all = all?.Including(part.WorldBounds) ?? part.WorldBounds;
            if (all is not { } shape) return new(Transform.Position, Vector3.Zero);
            return shape with { Center = shape.Center - (_glide?.Offset ?? default) };
        }
    }
}
