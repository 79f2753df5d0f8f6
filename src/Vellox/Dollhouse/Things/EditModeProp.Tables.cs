namespace Kestry.Vellox.Props;

// This file lets small props stand on furniture.
public partial class EditModeProp
{
    protected override bool IsStackable => _canPlaceOnStackingSurfaces;
    /// <remarks>Less than outdoors, because nothing can fall down in the room.</remarks>
    protected override float SupportedFraction => 0.5f;
    /// <remarks>Less than outdoors, because the camera is closer.</remarks>
    protected override float MaxMiss => 0.2f;

    /// <summary>True for a prop that could stand on a table, and doesn't stand on the floor.</summary>
    private bool IsOnTable
    {
        get
        {
            if (!_canPlaceOnStackingSurfaces) return false;
            var down = new Ray(Transform.Position + new Vector3(0, DragHeight, 0), -Vector3.UnitY);
            return !Physics.Raycast(down, out _, 2 * DragHeight, s_terrainMask, TriggerMode.Ignore);
        }
    }

    /// <summary>Leaves space for the characters that sit on the same furniture.</summary>
    protected override bool HasSpaceOnTopAt(Vector3 position)
    {
        if (!base.HasSpaceOnTopAt(position)) return false;
        var body = BodyAt(position);
        foreach (var other in _others)
        {
            bool isSeated = other != null && other is FurniturePlacementAnimatedProp { IsSeated: true };
            if (isSeated && other!.Shape.Overlaps(body)) return false;
        }
        return true;
    }

    /// <summary>Moves the prop aside if a character has sat down where it stands, or in front of it.</summary>
    /// <remarks>If there is no other free position on the seat, the prop moves to the floor.</remarks>
    internal void MakeSpaceOn(BoxCollider seat)
    {
        var shown = Transform.Position;
        _others = Objects.FindActive<EditModeProp>();
        _isMakingSpace = true;
        if (!CanStandOnTopAt(shown))
        {
            if (FindFreePosition(seat, shown) is { } position) Transform.Position = position;
            else FindValidPlacementInRadius(shown, MaxPlacementCheckRadius);
        }
        _isMakingSpace = false;
        if (Transform.Position == shown) return;
        _glide?.Start(shown - Transform.Position, Quaternion.Identity);
        ApplyLocalToProxy();
        SaveData();
    }

    /// <summary>Ignores the furniture below the prop.</summary>
    /// <remarks>The collider of a sofa is a box that is as high as its back.</remarks>
    protected override bool IsInTheWay(Collider other, Vector3 position)
    {
        if (!base.IsInTheWay(other, position)) return false;
        if (!_canPlaceOnStackingSurfaces || other.Object.Get<EditModeProp>() is not { } furniture) return true;
        foreach (var surface in furniture.StackingSurfaces)
            if (surface.IsBelow(position)) return false;
        return true;
    }

    /// <summary>Ignores what stands on a table. A prop that is held over a fruit bowl doesn't climb onto it.</summary>
    protected override bool CanSupport(Collider collider) =>
        base.CanSupport(collider) && collider.Object.InParents<EditModeProp>() is not { IsOnTable: true };
}
