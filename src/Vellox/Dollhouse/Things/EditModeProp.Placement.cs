using Kestry.Characters;
using Kestry.Core;

namespace Kestry.Vellox.Props;

// Where it may stand.
public partial class EditModeProp
{
    private const float Foot = 0.06f;                        // metres around its lowest point, where something has to bear it
    /// <summary>Of what is put anywhere, behind something else.</summary>
    private const float MostHidden = 0.3f;
    private const float Fingertip = 0.03f;                   // half its width, in heights of the screen
    private const int SpotsInMetre = 3, SpotsAcross = 12 * SpotsInMetre;                       // from one end of the room to the other

    private static readonly Vector2[] spots =
    [
        .. from x in Enumerable.Range(-SpotsAcross, 2 * SpotsAcross + 1) from z in Enumerable.Range(-SpotsAcross, 2 * SpotsAcross + 1)
           orderby x * x + z * z select new Vector2(x, z) / SpotsInMetre
    ];
    /// <summary>Of the height and width, from the middle: where one looks whether something is before it.</summary>
    private static readonly Vector3[] looks = [.. from x in (float[])[-0.35f, 0, 0.35f] from y in (float[])[-0.35f, 0, 0.4f] select new Vector3(x, y, 0)];
    private static readonly Hit[] _below = new Hit[16];

    /// <summary>A lamp may stand on a table.</summary>
    [Authored] private bool _canPlaceOnStackingSurfaces = false;

    private (Box Shape, bool IsFriend)[] _others = [];

    public bool CanPlaceOnStackingSurfaces => _canPlaceOnStackingSurfaces;
    /// <summary>No finger says where it belongs, so it hides no friend, and is seen itself, if there is room for that.</summary>
    public bool IsAutoPlaced
    {
        get;
        set
        {
            field = value;
            _others = value ? [.. Objects.FindActive<EditModeProp>().Where(other => other != this).Select(static other => (other.Shape, other.Get<ICharacter>() is not null))] : [];
        }
    }

    protected virtual bool CheckForValidPlacement(bool isOnGround) => (isOnGround || IsOverFloor || IsOverStackingSurface) && IsFree(Lower(Transform.Position));

    /// <summary>Also at its front edge, where nothing can stay: it is not refused there, but put down a little further in.</summary>
    private bool IsOverFloor => LastMovedRayHit.Collider is { } below && _terrain.Has(below.Object.Layer);

    private bool IsOverStackingSurface => _canPlaceOnStackingSurfaces && StackableNavMeshProp.IsOverStackingSurface(LastMovedRayHit);

    /// <remarks>What counts is where it is seen itself: the finger may have it by its top.</remarks>
    protected override Vector3 Confine(Vector3 place)
    {
        if (CoreServices.Get<IDollhousePropConfineService>() is not { } room || DraggableComponent.AssignedCamera is not { } camera) return place;
        place = room.ConfinePoint(place, camera.WorldToScreen(place).XY(), camera);
        return place + room.GetOffsetInside(BodyAt(place));
    }

    protected override bool IsPlacementException() => IsOverStackingSurface && IsFree(Transform.Position);

    protected override void UpdatePlacement()
    {
        // Only what was red goes back, unless it has come out of a tray or stands against a wall. All else stays as near as it can.
        CheckForNearestPlacement = HasValidPlacement || _isFromTray || DraggableComponent.AssignedCamera is { } camera && CoreServices.Get<IDollhousePropConfineService>()?.IsTouchingWall(Transform.Position, camera.WorldToScreen(Transform.Position).XY(), camera) == true;
        base.UpdatePlacement();
    }

    public override void ReturnToCachedPosition()
    {
        base.ReturnToCachedPosition();
        DropToSupport();
    }

    /// <summary>What bore it may be gone, by another finger or in an old game: nothing stays in the air.</summary>
    public void DropToSupport()
    {
        if (!IsSupported && FindValidPlacementInRadius(Transform.Position, MaxPlacementCheckRadius)) ApplyLocalToProxy();
    }

    /// <summary>By the floor, or by something that stays.</summary>
    protected virtual bool IsSupported
    {
        get
        {
            int count = Physics.BoxSweepAll(Body.Center with { Y = Body.Min.Y }, new(Foot), Quaternion.Identity, default, 0, RaycastLayerMask, _below);
            bool isBorne = false;
            for (int i = 0; i < count; i++) isBorne |= !_below[i].Collider.IsTrigger && !_below[i].Transform.IsChildOf(Transform);
            Array.Clear(_below, 0, count);                   // they would keep a room that is gone
            return isBorne;
        }
    }

    /// <summary>A room is small: all of it is looked at, the nearest spots first.</summary>
    protected override bool FindValidPlacementInRadius(Vector3 start, float maxRadius)
    {
        if (!Navigation.Nearest(start, maxRadius, NavMeshAreaMask, out var ground)) return false;
        var on = ground.Point + new Vector3(0, GetBottomOffset(), 0);
        foreach (var way in spots)
        {
            var place = on + new Vector3(way.X, 0, way.Y);
            if (!CanPlaceObjectAt(place)) continue;
            Transform.Position = place;
            return true;
        }
        if (!IsAutoPlaced) return false;
        IsAutoPlaced = false;                               // there is room in the second row only
        return FindValidPlacementInRadius(start, maxRadius);
    }

    /// <summary>The trays come back once it has been put down, and must not cover it: the child may want to take it again.</summary>
    protected override bool IsInSight(Vector3 position) =>
        !IsDragging || Camera.Main is not { } camera || BodyAt(position) is var body && looks.Count(look => IsInReach(camera, body.Center + look * body.Size)) > looks.Length / 3;

    /// <summary>No finger fits between the rim of the screen and the first card.</summary>
    private bool IsInReach(Camera camera, Vector3 part)
    {
        var (point, rim) = (camera.WorldToScreen(part).XY(), new Vector2(Fingertip * Display.Main.RenderingSize.Y, 0));
        return IsFree(point - rim) && IsFree(point + rim);

        bool IsFree(Vector2 at) => camera.PixelRect.Contains(at) && _editModeService?.Trays?.WillCover(at) != true;
    }

    public override bool CanPlaceObjectAt(Vector3 position) => base.CanPlaceObjectAt(position) && (!IsAutoPlaced || LooksGoodAt(position));

    private bool LooksGoodAt(Vector3 position)
    {
        if (Camera.Main is not { } camera) return true;
        var eye = camera.Transform.Position;
        var shape = Shape with { Center = Shape.Center + position - Transform.Position };
        return !Array.Exists(_others, other => other.IsFriend && HiddenPart(other.Shape, shape, eye) > 0 || HiddenPart(shape, other.Shape, eye) > MostHidden);
    }

    private static float HiddenPart(Box seen, Box before, Vector3 eye) =>
        (float)looks.Count(look => seen.Center + look * seen.Size is var point && before.Intersects(new(eye, point - eye), out float distance) && distance < Vector3.Distance(eye, point)) / looks.Length;

    /// <summary>In the world.</summary>
    private Box Shape
    {
        get
        {
            Box? all = null;
            foreach (var part in _meshRenderers)
                if (part != null && part.IsActiveAndEnabled) all = all?.Including(part.WorldBounds) ?? part.WorldBounds;
            return all ?? new(Transform.Position, Vector3.Zero);
        }
    }
}
